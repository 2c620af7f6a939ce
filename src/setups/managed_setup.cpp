/*
 * Builds the starting setup for a car and track, with six variants, and keeps one setup for each
 * pair in a map. Settings common to the variants sit in `values`; a variant holds only what
 * differs, and `values_in` lays the two over each other. The map is keyed by the car's name as
 * given and the track's name in a normalised spelling, so lookups, creation and insertion must go
 * through `key`.
 */
#include "setups/managed_setup.h"

#include "base/text.h"

namespace setups {
namespace {

// The rear axle gets 0.5 psi less than the front, so 26.0 gives 26.0 and 25.5. An absent `abs`
// leaves the common level in force.
SetupVariant variant(std::string_view description, std::int32_t tc, std::optional<std::int32_t> abs,
                     float front_psi, float fuel_l) {
    return {.description = description,
            .tc = tc,
            .abs = abs,
            .tyre_pressures_psi = by_axle(front_psi, front_psi - 0.5F),
            .fuel_l = fuel_l};
}

}

// Works on a copy, so changing the result does not reach the setup. Pressures and fuel are not
// part of it: they are read from the variant itself.
SetupValues ManagedSetup::values_in(VariantKey key) const {
    const SetupVariant& own = variant(key);
    SetupValues driven = values;
    driven.tc = own.tc.value_or(values.tc);
    driven.tc2 = own.tc2.value_or(values.tc2);
    driven.abs = own.abs.value_or(values.abs);
    driven.engine_map = own.engine_map.value_or(values.engine_map);
    driven.rear_wing = own.rear_wing.value_or(values.rear_wing);
    driven.brake_bias = own.brake_bias.value_or(values.brake_bias);
    return driven;
}

// A variant's own level hides the common one in `values_in`, so writing `values.tc` alone would
// change nothing for a variant that has its own.
void ManagedSetup::set_tc(std::int32_t level) {
    values.tc = level;
    for (SetupVariant& each : variants) each.tc = level;
}

void ManagedSetup::set_abs(std::int32_t level) {
    values.abs = level;
    for (SetupVariant& each : variants) each.abs = level;
}

// The order of the list matters: `ManagedSetup::variant` picks by `VariantKey::index()`, so
// swapping two rows hands each key the other's settings.
ManagedSetup build_setup_variant_set(std::string car, std::string track) {
    return {.car = std::move(car),
            .track = std::move(track),
            .variants = {variant("Practice setup", 4, std::nullopt, 26.0F, 70),
                         variant("Low fuel qualifying setup", 2, std::nullopt, 26.5F, 20),
                         variant("Full fuel race setup", 4, std::nullopt, 26.0F, 70),
                         variant("Wet practice", 6, 7, 27.5F, 70),
                         variant("Wet qualifying - higher pressures", 5, 6, 28.0F, 20),
                         variant("Wet race setup", 6, 7, 27.5F, 70)}};
}

// Tracks that differ only in case, spaces or hyphens share one key, and a key put through again
// comes out unchanged.
std::string setup_track_key(std::string_view track) {
    return replace_all(replace_all(lower(track), " ", "_"), "-", "_");
}

SetupDatabase::Key SetupDatabase::key(std::string_view car, std::string_view track) {
    return {std::string(car), setup_track_key(track)};
}

ManagedSetup& SetupDatabase::ensure_setup_variants(std::string_view car, std::string_view track) {
    // An entry that exists is returned untouched. A new one is built from the key, so its `track`
    // holds the normalised spelling.
    const auto [entry, is_new] = setups_.try_emplace(key(car, track));
    if (is_new) entry->second = build_setup_variant_set(entry->first.first, entry->first.second);
    return entry->second;
}

const ManagedSetup* SetupDatabase::find(std::string_view car, std::string_view track) const {
    const auto entry = setups_.find(key(car, track));
    return entry == setups_.end() ? nullptr : &entry->second;
}

ManagedSetup* SetupDatabase::find(std::string_view car, std::string_view track) {
    return const_cast<ManagedSetup*>(std::as_const(*this).find(car, track));
}

// The key is made first, because `setup` is moved from in the next statement. The stored setup
// keeps its own spelling of the track.
void SetupDatabase::insert(ManagedSetup setup) {
    Key place = key(setup.car, setup.track);
    setups_.insert_or_assign(std::move(place), std::move(setup));
}

}
