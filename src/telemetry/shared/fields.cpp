#include "telemetry/shared/fields.h"

#include "base/text.h"
#include "base/utf16.h"

namespace telemetry {

std::string Fields::operator[](Utf8Text text) const {
    if (text.offset + text.bytes > bytes_.size()) return {};
    const auto* begin = reinterpret_cast<const char*>(bytes_.data() + text.offset);
    return repair_utf8({begin, strnlen(begin, text.bytes)});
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
