#include "base/numbers.h"

#include <array>
#include <cmath>

namespace {

template <class T>
std::string shortest(T value) {
    if (std::isnan(value)) return "nan";
    if (std::isinf(value)) return value < 0 ? "-inf" : "inf";
    const T size = std::fabs(value);
    const bool plain = size == 0 || (size >= static_cast<T>(1e-7) && size < static_cast<T>(1e17));
    const bool whole = size < 1e6 && size == std::trunc(size) && !std::signbit(value);  // many are
    std::array<char, 64> buffer;
    char *const begin = buffer.data(), *const limit = begin + buffer.size();
    char* const end = whole ? std::to_chars(begin, limit, static_cast<int>(value)).ptr
                            : std::to_chars(begin, limit, value,
                                            plain ? std::chars_format::fixed : std::chars_format::scientific)
                                  .ptr;
    std::string text(begin, end);
    if (plain && text.find('.') == std::string::npos) text += ".0";
    return text;
}

}

std::string number_text(double value) { return shortest(value); }
std::string number_text(float value) { return shortest(value); }
