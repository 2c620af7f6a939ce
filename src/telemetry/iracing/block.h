#pragma once
#include "platform/shared_memory.h"
#include "telemetry/shared/fields.h"

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The simulator's one memory block: a header, a table of the variables that there are, rows with their values
// that take turns from tick to tick, and a text about the session.
namespace telemetry::iracing {

inline constexpr std::string_view block_name = "Local\\IRSDKMemMapFileName";
inline constexpr std::size_t smallest_block = 100'112;

namespace header {

inline constexpr std::size_t size = 112;

inline constexpr Field<std::int32_t> status{4};  // bit 0: the simulator is connected
inline constexpr Field<std::int32_t> text_update{12}, text_length{16}, text_offset{20};
inline constexpr Field<std::int32_t> variables{24}, variables_offset{28};
inline constexpr Field<std::int32_t> rows{32}, row_length{36};
inline constexpr Rows row_places{48, 16, 4};
inline constexpr Field<std::int32_t> row_tick{0}, row_offset{4};

}
namespace descriptor {

inline constexpr std::size_t size = 144;

inline constexpr Field<std::int32_t> type{0}, offset{4}, count{8};
inline constexpr Utf8Text name{16, 32};

}

enum VariableType : std::int32_t { character, boolean, whole, bits, real, wide_real };

struct Variable {
    std::int32_t type = 0, offset = 0, count = 1;
};
using Variables = std::map<std::string, Variable, std::less<>>;

struct Header {
    struct Row {
        int index;
        std::int32_t tick, offset;
    };
    Row newest;
    bool is_connected;
    std::int32_t text_update;  // another one whenever the text has changed
    std::size_t text_length, text_offset;
    std::size_t variables, variables_offset, row_length;
};
// None when it cannot be the simulator's, or no row has been written.
[[nodiscard]] std::optional<Header> header_of(Fields published);

// Those whose values lie within a row. `descriptors` may end early.
[[nodiscard]] Variables variables_of(std::span<const std::byte> descriptors, std::size_t row_length);

inline constexpr std::size_t most_cars = 72;  // 64 until the middle of 2026
template <class T>
using PerCar = std::array<T, most_cars>;

// One tick's values, by the names of their variables. What the simulator lacks, or publishes as another type,
// reads as zero; so does a number of 32 bits that is none.
class Row {
public:
    Row(const Variables& variables, std::span<const std::byte> bytes)
        : variables_(variables), bytes_(bytes) {}

    [[nodiscard]] bool has(std::string_view name) const { return variables_.contains(name); }
    [[nodiscard]] float real(std::string_view name) const;
    [[nodiscard]] double wide_real(std::string_view name) const;  // any number, as it is published
    [[nodiscard]] std::int32_t whole(std::string_view name, std::int32_t otherwise = 0) const;
    [[nodiscard]] bool flag(std::string_view name) const;
    [[nodiscard]] PerCar<float> reals(std::string_view name) const;
    [[nodiscard]] PerCar<std::int32_t> wholes(std::string_view name) const;
    [[nodiscard]] PerCar<bool> flags(std::string_view name) const;

private:
    template <class T>
    [[nodiscard]] PerCar<T> values(const Variable* variable) const;
    [[nodiscard]] const Variable* find(std::string_view name,
                                       std::initializer_list<VariableType> types) const;
    const Variables& variables_;
    Fields bytes_;
};

}
