#pragma once
#include "base/record/json.h"
#include "base/text.h"
#include "setups/baselines/baselines.h"
#include "setups/log_target.h"

// How assets/setups/*_baselines.json are read.
namespace setups {

inline constexpr LogTarget baseline_log{"corvex_lumora_lib::setups::baseline_setups"};

template <class Value>
struct SetupMapEntry {
    std::string key;
    Value value;
    std::optional<CorvexMeta> meta;
};
template <class Value>
constexpr auto description(Of<SetupMapEntry<Value>>) {
    using E = SetupMapEntry<Value>;
    const auto key = field<&E::key>("Key", required), value = field<&E::value>("Value", required);
    if constexpr (std::same_as<Value, AcEvoSetup>)
        return record("EvoBaselineEntry", key, value, field<&E::meta>("CorvexMeta"));
    else
        return record("SetupMapEntry", key, value);
}

// "spa_safe"; in AC "Safe". None for an entry that is left out.
[[nodiscard]] inline std::optional<BaselineKey> baseline_key(const std::string& car, std::string_view text,
                                                             bool names_tracks) {
    for (const BaselinePreset preset :
         {BaselinePreset::safe, BaselinePreset::aggressive, BaselinePreset::wet}) {
        const std::string word = lower_ascii(name_of(preset));
        if (!names_tracks) {
            if (lower_ascii(text) == word) return BaselineKey{car, "", preset};
        } else if (text.ends_with(word)) {
            text.remove_suffix(word.size());
            if (text.ends_with('_')) text.remove_suffix(1);
            return text.empty() ? std::nullopt : std::optional(BaselineKey{car, std::string(text), preset});
        }
    }
    return std::nullopt;
}

template <class Value, class Setup, class Convert = std::identity>
[[nodiscard]] Result<> read_baseline_table(BaselineTable<Setup>& table, std::string_view json,
                                           Convert convert = {}) {
    constexpr bool names_tracks = !std::same_as<Setup, AcBaselineSetup>;
    auto cars = from_json<std::map<std::string, std::vector<SetupMapEntry<Value>>>>(json);
    if (!cars) return tl::unexpected(cars.error());
    std::size_t car_count = 0;
    for (const auto& [car, entries] : *cars) {
        const std::size_t before = table.entries.size();
        for (const SetupMapEntry<Value>& entry : entries)
            if (auto key = baseline_key(car, entry.key, names_tracks))
                table.entries.insert_or_assign(std::move(*key), convert(entry.value));
        if (table.entries.size() == before) continue;
        ++car_count;
        write_log(LogLevel::debug, baseline_log.name,
                  fmt::format("[BASELINE] Loaded {} setups for {}", table.entries.size() - before, car));
    }
    baseline_log.info("[BASELINE] Loaded {} baseline setups for {} cars (embedded)", table.entries.size(),
                      car_count);
    return {};
}

}
