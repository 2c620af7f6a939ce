/*
 * Joins and tidies texts for speech. Capitalizing walks the text one UTF-8 character at a time and
 * carries a single flag, whether a sentence is about to start.
 */
#include "base/sentences.h"

#include "base/text.h"

#include <fmt/core.h>
#include <utf8proc.h>

namespace {

constexpr std::string_view blanks = " \t\r\n\v\f";

bool is_letter_or_digit(utf8proc_int32_t character) {
    const utf8proc_category_t category = utf8proc_category(character);
    // Relies on the order of utf8proc's categories, in which the letters and the numbers each
    // stand together.
    return (category >= UTF8PROC_CATEGORY_LU && category <= UTF8PROC_CATEGORY_LO)
           || (category >= UTF8PROC_CATEGORY_ND && category <= UTF8PROC_CATEGORY_NO);
}

// A point between two digits, as in "0.4", ends nothing.
bool ends_sentence(char mark, std::string_view rest) {
    return mark == '!'
           || ((mark == '.' || mark == '?') && !rest.empty()
               && blanks.find(rest.front()) != std::string_view::npos);
}

}

void append_sentence(std::string& text, std::string_view sentence) {
    // If the text is all blanks, npos + 1 is 0 and everything is erased, so no separator is added
    // below.
    text.erase(text.find_last_not_of(blanks) + 1);
    constexpr std::string_view hindi_stop = "।";
    if (!text.empty()) {
        // The Hindi stop takes several bytes, so looking at the last char cannot find it.
        const bool has_ended =
            std::string_view(".!?").find(text.back()) != std::string_view::npos || text.ends_with(hindi_stop);
        text += has_ended ? " " : ". ";
    }
    text += trim(sentence);
}

std::string capitalize_sentences(std::string_view text) {
    std::string result;
    result.reserve(text.size());
    bool starting = true;
    while (!text.empty()) {
        utf8proc_int32_t character = 0;
        const utf8proc_ssize_t read =
            utf8proc_iterate(reinterpret_cast<const utf8proc_uint8_t*>(text.data()),
                             static_cast<utf8proc_ssize_t>(text.size()), &character);
        // A byte that is not valid UTF-8 is copied as it is, and the loop still moves on.
        const std::size_t length = read > 0 ? static_cast<std::size_t>(read) : 1;
        // Blanks and quotes leave the flag set. A digit uses it up: "3 laps" keeps its small "l".
        if (starting && read > 0 && is_letter_or_digit(character)) {
            utf8proc_uint8_t bytes[4];
            const auto written = utf8proc_encode_char(utf8proc_toupper(character), bytes);
            result.append(reinterpret_cast<const char*>(bytes), static_cast<std::size_t>(written));
            starting = false;
        } else {
            result.append(text.substr(0, length));
        }
        const char mark = text.front();
        text.remove_prefix(length);
        starting = starting || ends_sentence(mark, text);
    }
    return result;
}

std::string lap_time_text(std::int64_t ms) {
    // 65432 / 60000 is 1, 65 % 60 is 5, and 432 remains. Minutes do not roll over into hours:
    // 3600000 gives "60:00.000".
    return fmt::format("{}:{:02}.{:03}", ms / 60'000, ms / 1000 % 60, ms % 1000);
}
