#pragma once
#include <string>
#include <string_view>
#include <vector>

// Both answer at least one piece, and never cut a sentence.
namespace voice {

// Paragraphs, or as many of their sentences as fit into `budget` bytes.
[[nodiscard]] std::vector<std::string> split_into_chunks(std::string_view text, std::size_t budget);
[[nodiscard]] std::vector<std::string> split_into_sentences(std::string_view text);

}
