#include "account/keys.h"

#include "base/text.h"

#include <algorithm>

namespace account {
namespace {

constexpr std::string_view key_letters = "ABCDEFGHJKMNPQRSTUVWXYZ23456789";  // none that looks like another
constexpr std::size_t letters_of_a_key = 6;
constexpr std::size_t excerpt_length = 500;  // characters

// Each place where `wanted` stands in any letter case, and so many bytes behind it.
void blot_out(std::string& text, std::string_view wanted, std::size_t behind) {
    const std::string haystack = lower_ascii(text), needle = lower_ascii(wanted);
    for (std::size_t at = haystack.find(needle); at != std::string::npos; at = haystack.find(needle, at + 1))
        std::fill_n(text.data() + at, std::min(needle.size() + behind, text.size() - at), '*');
}

}

std::string in_capitals(std::string_view key) {
    std::string capitals(key);
    for (char& letter : capitals)
        if (letter >= 'a' && letter <= 'z') letter = static_cast<char>(letter - 'a' + 'A');
    return capitals;
}

bool is_valid_key_format(std::string_view key, std::string_view prefix) {
    const std::string capitals = in_capitals(key), beginning = std::string(prefix) + '-';
    return capitals.starts_with(beginning) && capitals.size() == beginning.size() + letters_of_a_key
           && capitals.find_first_not_of(key_letters, beginning.size()) == std::string::npos;
}

std::string excerpt_for_log(std::string_view text, const std::vector<std::string>& secrets) {
    std::string blotted(text.substr(0, 16 * excerpt_length));  // far beyond the cut, whatever the characters
    for (const std::string& secret : secrets)
        if (!secret.empty()) blot_out(blotted, secret, 0);
    for (const char* beginning : {"CXL-", "VAL-"}) blot_out(blotted, beginning, letters_of_a_key);
    return without_control_characters(first_characters(repair_utf8(blotted), excerpt_length));
}

}
