#include "base/random.h"

#include <fmt/core.h>

#include <random>

std::string random_hex(std::size_t bytes) {
    std::random_device random;
    std::string digits;
    while (digits.size() < 2 * bytes) digits += fmt::format("{:08x}", random());
    digits.resize(2 * bytes);
    return digits;
}
