#pragma once
#include "base/record/describe.h"

#include <compare>
#include <set>

namespace setups {

enum class BaselinePreset : std::uint8_t { safe, aggressive, wet };
constexpr auto description(Of<BaselinePreset>) {
    return enumeration("BaselinePreset", "Safe", "Aggressive", "Wet");
}
[[nodiscard]] constexpr BaselinePreset preset_for(bool wet) {
    return wet ? BaselinePreset::wet : BaselinePreset::safe;
}

// Where an entry comes from. For people: the program does not go by it.
struct CorvexMeta {
    std::string confidence, source;
    std::uint32_t analyzed_setups = 0;
};
constexpr auto description(Of<CorvexMeta>) {
    return record("CorvexMeta", field<&CorvexMeta::confidence>(), field<&CorvexMeta::source>(),
                  field<&CorvexMeta::analyzed_setups>("analyzedSetups"));
}

struct BaselineKey {
    std::string car, track;  // AC's hold for every track, and name none
    BaselinePreset preset;

    auto operator<=>(const BaselineKey&) const = default;  // NOLINT(modernize-use-nullptr): there is none
};

template <class Setup>
struct BaselineTable {
    std::map<BaselineKey, Setup> entries;

    [[nodiscard]] const Setup* find(std::string_view car, std::string_view track,
                                    BaselinePreset preset) const {
        const auto found = entries.find({std::string(car), std::string(track), preset});
        return found == entries.end() ? nullptr : &found->second;
    }

    // What a car that has none of its own borrows: the wet one of the same car and track when it rains.
    [[nodiscard]] const Setup* lent(const std::pair<const BaselineKey, Setup>& safe, bool wet) const {
        const Setup* for_rain = wet ? find(safe.first.car, safe.first.track, BaselinePreset::wet) : nullptr;
        return for_rain ? for_rain : &safe.second;
    }

    // Sorted, and each once: all(&BaselineKey::car)
    [[nodiscard]] std::set<std::string> all(std::string BaselineKey::*part) const {
        std::set<std::string> found;
        for (const auto& [key, setup] : entries) found.insert(key.*part);
        return found;
    }
};

}
