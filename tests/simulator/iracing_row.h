/*
 * Collects named values in one block of bytes, with a table that says where each lies. set() takes
 * type and count from the C++ type of the value, and row() makes a Row of table and bytes.
 */
#pragma once
#include "telemetry/iracing/block.h"

#include <cstring>
#include <string_view>
#include <vector>

namespace simulator {

// The writing side of telemetry::iracing::Row. A variable gets its place when it is first set.
class IracingRow {
public:
    template <class T>
    void set(std::string_view name, const T& value) {
        // A new variable begins at the old end. For a known name the first entry stays and this
        // offset goes unused, so a later value must have the same type.
        const auto offset = static_cast<std::int32_t>(bytes.size());
        const auto [variable, is_new] = variables.try_emplace(
            std::string(name), telemetry::iracing::Variable{type_of(value), offset, count_of(value)});
        // Rounding up keeps every offset a multiple of 8: a float set after a bool lies at 8, not
        // 1.
        if (is_new) bytes.resize(bytes.size() + (sizeof(T) + 7) / 8 * 8);
        std::memcpy(bytes.data() + variable->second.offset, &value, sizeof(T));
    }
    [[nodiscard]] telemetry::iracing::Row row() const { return {variables, bytes}; }

    telemetry::iracing::Variables variables;
    std::vector<std::byte> bytes;

private:
    template <class T>
    using PerCar = telemetry::iracing::PerCar<T>;

    static std::int32_t type_of(bool) { return telemetry::iracing::boolean; }
    static std::int32_t type_of(std::int32_t) { return telemetry::iracing::whole; }
    static std::int32_t type_of(float) { return telemetry::iracing::real; }
    static std::int32_t type_of(double) { return telemetry::iracing::wide_real; }
    template <class T>
    static std::int32_t type_of(const PerCar<T>& values) {
        return type_of(values[0]);
    }
    template <class T>
    static std::int32_t count_of(const T&) {
        return 1;
    }
    template <class T>
    static std::int32_t count_of(const PerCar<T>&) {
        return telemetry::iracing::most_cars;
    }
};

}
