#pragma once
#include <cstddef>
#include <string>

// That many bytes from the system's own source, as hexadecimal digits: for names that nobody may guess.
[[nodiscard]] std::string random_hex(std::size_t bytes);
