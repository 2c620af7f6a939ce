#pragma once
#include <array>
#include <bit>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <type_traits>

// Where a simulator keeps its numbers: one line a field, so that its published layout reads as the table that
// it is.
//
//     constexpr Field<float> speed{28};
//     const float kmh = physics[speed];
//
// What lies beyond the end of the bytes reads as zero, false or an empty text; so does a number that is none,
// or infinite.
namespace telemetry {

static_assert(std::endian::native == std::endian::little, "simulators publish little-endian numbers");

template <class T>
struct Field {
    static_assert(std::is_trivially_copyable_v<T>);
    std::size_t offset;
};
struct Flag {  // a 32-bit number that is 1 for yes
    std::size_t offset;
};
struct Utf8Text {
    std::size_t offset;
    std::size_t bytes;  // ends at its first zero, or here
};
struct Utf16Text {
    std::size_t offset;
    std::size_t units;  // the same
};
// Records of one size, one behind the other: cars, wheels.
struct Rows {
    std::size_t offset, size, count;
};

template <class T>
T only_finite(T value) {
    if constexpr (std::is_floating_point_v<T>) return std::isfinite(value) ? value : T{};
    return value;
}
template <class T, std::size_t n>
std::array<T, n> only_finite(std::array<T, n> values) {
    for (T& value : values) value = only_finite(value);
    return values;
}

class Fields {
public:
    explicit Fields(std::span<const std::byte> bytes) : bytes_(bytes) {}

    template <class T>
    T operator[](Field<T> field) const {
        return only_finite(as_published(field));
    }
    bool operator[](Flag flag) const { return (*this)[Field<std::int32_t>{flag.offset}] == 1; }
    std::string operator[](Utf8Text text) const;
    std::string operator[](Utf16Text text) const;

    // For whom a number that is none says something of its own.
    template <class T>
    T as_published(Field<T> field) const {
        T value{};
        if (field.offset + sizeof(T) <= bytes_.size())
            std::memcpy(&value, bytes_.data() + field.offset, sizeof(T));
        return value;
    }
    // One record, whose fields count from its own beginning. Beyond the last one all is zero.
    [[nodiscard]] Fields row(Rows rows, std::size_t index) const {
        const std::size_t begin = rows.offset + rows.size * index;
        if (index >= rows.count || begin + rows.size > bytes_.size()) return Fields({});
        return Fields(bytes_.subspan(begin, rows.size));
    }

private:
    std::span<const std::byte> bytes_;
};

}
