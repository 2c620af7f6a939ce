#include "telemetry/iracing/block.h"

#include <algorithm>

namespace telemetry::iracing {
namespace {

constexpr std::int32_t most_variables = 10'000, farthest = 10'000'000;

// Fields that must lie within bounds
class Checked {
public:
    explicit Checked(Fields published) : published_(published) {}

    std::size_t count(Field<std::int32_t> field, std::int32_t least, std::int32_t most) {
        const std::int32_t value = published_[field];
        is_sound &= value >= least && value <= most;
        return static_cast<std::size_t>(value);
    }
    bool is_sound = true;

private:
    Fields published_;
};

}

std::optional<Header> header_of(Fields published) {
    Checked checked(published);
    Header read{.newest = {.index = -1, .tick = -1, .offset = 0},
                .is_connected = (published[header::status] & 1) != 0,
                .text_update = published[header::text_update],
                .text_length = checked.count(header::text_length, 0, farthest),
                .text_offset = checked.count(header::text_offset, 0, farthest),
                .variables = checked.count(header::variables, 0, most_variables),
                .variables_offset = checked.count(header::variables_offset, 0, farthest),
                .row_length = checked.count(header::row_length, 1, farthest)};
    const std::size_t rows = checked.count(header::rows, 1, header::row_places.count);
    if (!checked.is_sound) return std::nullopt;
    for (std::size_t i = 0; i < rows; ++i) {
        const Fields place = published.row(header::row_places, i);
        if (place[header::row_tick] > read.newest.tick)
            read.newest = {static_cast<int>(i), place[header::row_tick], place[header::row_offset]};
    }
    const bool is_written =
        read.newest.index >= 0 && read.newest.offset >= 0 && read.newest.offset <= farthest;
    return is_written ? std::optional(read) : std::nullopt;
}

Variables variables_of(std::span<const std::byte> descriptors, std::size_t row_length) {
    Variables variables;
    for (; descriptors.size() >= descriptor::size; descriptors = descriptors.subspan(descriptor::size)) {
        const Fields described(descriptors.first(descriptor::size));
        const Variable variable{.type = described[descriptor::type],
                                .offset = described[descriptor::offset],
                                .count = std::max(described[descriptor::count], 1)};
        const std::int64_t width = variable.type == wide_real ? 8 : 4;
        if (variable.offset >= 0
            && variable.offset + variable.count * width <= static_cast<std::int64_t>(row_length))
            variables.insert_or_assign(described[descriptor::name], variable);
    }
    return variables;
}

const Variable* Row::find(std::string_view name, std::initializer_list<VariableType> types) const {
    const auto found = variables_.find(name);
    if (found == variables_.end() || std::ranges::find(types, found->second.type) == types.end())
        return nullptr;
    return &found->second;
}

float Row::real(std::string_view name) const {
    const Variable* variable = find(name, {VariableType::real});
    return variable ? bytes_[Field<float>{static_cast<std::size_t>(variable->offset)}] : 0;
}

double Row::wide_real(std::string_view name) const {
    const Variable* variable = find(name, {VariableType::wide_real});
    if (variable) return bytes_.as_published(Field<double>{static_cast<std::size_t>(variable->offset)});
    if (find(name, {VariableType::real})) return real(name);
    return whole(name);
}

std::int32_t Row::whole(std::string_view name, std::int32_t otherwise) const {
    const Variable* variable = find(name, {VariableType::whole, bits});
    return variable ? bytes_[Field<std::int32_t>{static_cast<std::size_t>(variable->offset)}] : otherwise;
}

bool Row::flag(std::string_view name) const {
    const Variable* variable = find(name, {character, boolean});
    return variable && bytes_[Field<std::uint8_t>{static_cast<std::size_t>(variable->offset)}] != 0;
}

template <class T>
PerCar<T> Row::values(const Variable* variable) const {
    using Stored = std::conditional_t<std::is_same_v<T, bool>, std::uint8_t, T>;
    PerCar<T> values{};
    const std::size_t count =
        variable ? std::min<std::size_t>(static_cast<std::size_t>(variable->count), most_cars) : 0;
    for (std::size_t i = 0; i < count; ++i)
        values[i] = static_cast<T>(
            bytes_[Field<Stored>{static_cast<std::size_t>(variable->offset) + i * sizeof(Stored)}]);
    return values;
}

PerCar<float> Row::reals(std::string_view name) const {
    return values<float>(find(name, {VariableType::real}));
}
PerCar<std::int32_t> Row::wholes(std::string_view name) const {
    return values<std::int32_t>(find(name, {VariableType::whole, bits}));
}
PerCar<bool> Row::flags(std::string_view name) const {
    return values<bool>(find(name, {character, boolean}));
}

}
