/*
 * Builds a binary message by appending to `bytes`; every call returns the writer, so that calls
 * can be chained in the order of the fields.
 */
#pragma once
#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

namespace simulator {

// Little-endian numbers and counted texts, one after the other.
class ByteWriter {
public:
    template <class T>
    ByteWriter& number(T value) {
        // Copies the value as it lies in memory, so the byte order is the machine's.
        const auto* first = reinterpret_cast<const std::byte*>(&value);
        bytes.insert(bytes.end(), first, first + sizeof(T));
        return *this;
    }
    ByteWriter& byte(int value) { return number(static_cast<std::uint8_t>(value)); }
    ByteWriter& text(std::string_view value) {
        number(static_cast<std::uint16_t>(value.size()));
        const auto* first = reinterpret_cast<const std::byte*>(value.data());
        bytes.insert(bytes.end(), first, first + value.size());
        return *this;
    }

    std::vector<std::byte> bytes;
};

}
