#include "telemetry/shared/fields.h"

#include "base/text.h"
#include "base/utf16.h"

#include <algorithm>

namespace telemetry {
namespace {

// A name that is longer than its field may end within a letter.
std::string_view without_half_a_letter(std::string_view text) {
    for (std::size_t length = 1; length <= std::min<std::size_t>(text.size(), 3); ++length) {
        const auto byte = static_cast<unsigned char>(text[text.size() - length]);
        if (byte >= 0x80 && byte < 0xC0) continue;  // goes on with a letter
        const std::size_t whole = byte >= 0xF0 ? 4 : byte >= 0xE0 ? 3 : byte >= 0xC0 ? 2 : 1;
        return whole > length ? text.substr(0, text.size() - length) : text;
    }
    return text;
}

}

std::string Fields::operator[](Utf8Text text) const {
    if (text.offset + text.bytes > bytes_.size()) return {};
    const auto* begin = reinterpret_cast<const char*>(bytes_.data() + text.offset);
    const std::string_view written(begin, strnlen(begin, text.bytes));
    const bool is_full = written.size() + 1 >= text.bytes;
    return repair_utf8(is_full ? without_half_a_letter(written) : written);
}

std::string Fields::operator[](Utf16Text text) const {
    std::u16string units;
    for (std::size_t i = 0; i < text.units; ++i) {
        const char16_t unit = (*this)[Field<char16_t>{text.offset + 2 * i}];
        if (unit == 0) break;
        units += unit;
    }
    return utf8_from_utf16(units);
}

}
