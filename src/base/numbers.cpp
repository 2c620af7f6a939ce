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
    std::array<char, 64> buffer{};
    const auto [end, error] = std::to_chars(buffer.data(), buffer.data() + buffer.size(), value,
                                            plain ? std::chars_format::fixed : std::chars_format::scientific);
    std::string text(buffer.data(), end);
    if (plain && text.find('.') == std::string::npos) text += ".0";
    return text;
}

}

std::string number_text(double value) { return shortest(value); }
std::string number_text(float value) { return shortest(value); }
