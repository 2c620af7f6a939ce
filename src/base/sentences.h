#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// Makes of texts that were written apart, and of times, something that can be spoken.

// "Box now" and "Fuel is low." make "Box now. Fuel is low."
void append_sentence(std::string& text, std::string_view sentence);
// Every sentence begins with a capital letter: "tyres are hot. pit" becomes "Tyres are hot. Pit".
[[nodiscard]] std::string capitalize_sentences(std::string_view text);
// 65432 ms: "1:05.432"
[[nodiscard]] std::string lap_time_text(std::int64_t ms);
