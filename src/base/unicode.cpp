#include "base/unicode.h"

#include <utf8proc.h>

#include <cstdlib>
#include <memory>

namespace {

const utf8proc_uint8_t* bytes_of(std::string_view text) {
    return reinterpret_cast<const utf8proc_uint8_t*>(text.data());
}

// Takes the first character off a text that is not empty.
char32_t take_character(std::string_view& text) {
    utf8proc_int32_t character = 0;
    const auto length = utf8proc_iterate(bytes_of(text), std::ssize(text), &character);
    text.remove_prefix(length > 0 ? static_cast<std::size_t>(length) : 1);
    return length > 0 ? static_cast<char32_t>(character) : U'\uFFFD';
}

utf8proc_category_t category_of(char32_t character) {
    return utf8proc_category(static_cast<utf8proc_int32_t>(character));
}

}

std::u32string code_points(std::string_view text) {
    std::u32string characters;
    while (!text.empty()) characters += take_character(text);
    return characters;
}

char32_t first_code_point(std::string_view text) { return text.empty() ? 0 : take_character(text); }

char32_t last_code_point(std::string_view text) {
    return first_code_point(text.substr(without_last_character(text).size()));
}

std::string_view without_last_character(std::string_view text) {
    while (!text.empty() && (text.back() & 0xC0) == 0x80) text.remove_suffix(1);
    return text.substr(0, text.empty() ? 0 : text.size() - 1);
}

bool is_unicode_letter(char32_t character) {
    const auto category = category_of(character);
    const bool combining_accent = character >= 0x300 && character <= 0x36F;
    return category >= UTF8PROC_CATEGORY_LU && category <= UTF8PROC_CATEGORY_MC && !combining_accent;
}

bool is_unicode_digit(char32_t character) { return category_of(character) == UTF8PROC_CATEGORY_ND; }

bool is_unicode_space(char32_t character) {
    const auto category = category_of(character);
    return (character >= '\t' && character <= '\r') || character == 0x85
           || (category >= UTF8PROC_CATEGORY_ZS && category <= UTF8PROC_CATEGORY_ZP);
}

std::string_view leading_letters(std::string_view text) {
    std::string_view rest = text;
    while (is_unicode_letter(first_code_point(rest))) take_character(rest);
    return text.substr(0, text.size() - rest.size());
}

std::string nfkd(std::string_view text) {
    utf8proc_uint8_t* mapped = nullptr;
    const auto length =
        utf8proc_map(bytes_of(text), std::ssize(text), &mapped,
                     static_cast<utf8proc_option_t>(UTF8PROC_STABLE | UTF8PROC_DECOMPOSE | UTF8PROC_COMPAT));
    const std::unique_ptr<void, void (*)(void*)> owned(mapped, std::free);
    return length < 0 ? std::string(text) : std::string(mapped, mapped + length);
}
