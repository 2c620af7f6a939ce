#pragma once
#include <string>
#include <string_view>

// Joins texts that were written apart into something that can be spoken.

// "Box now" and "Fuel is low." make "Box now. Fuel is low."
void append_sentence(std::string& text, std::string_view sentence);
// Every sentence begins with a capital letter: "tyres are hot. pit" becomes "Tyres are hot. Pit".
[[nodiscard]] std::string capitalize_sentences(std::string_view text);
