#pragma once
#include "setups/cars/slot.h"
#include "setups/clicks.h"
#include "setups/variant_key.h"

#include <map>
#include <memory>
#include <set>
#include <utility>

// The working setups. Plain values without a lock: one thread owns them. They live in memory only.
namespace setups {

struct AcCarData;

// A setup in words that fit every simulator; in the clicks of its garage where no unit is named. The
// initial values fit no car: no file is written before a baseline has `filled` them.
struct SetupValues {
    Clicks camber{-3, -3, -2, -2};  // AC and AC EVO: tenths of a degree
    Clicks toe{0, 0, 2, 2};         // AC and AC EVO: hundredths of a degree
    Clicks wheel_rate{8, 8, 7, 7};
    Clicks bump_stop_rate{5, 5, 5, 5};
    Clicks bump_stop_range_mm{15, 15, 25, 25};
    Clicks bump_stop_rate_down{0, 0, 10, 10};
    Clicks ride_height_wheel{56, 56, 64, 64};
    Clicks slow_bump{5, 5, 5, 5}, fast_bump{5, 5, 5, 5};
    Clicks slow_rebound{5, 5, 5, 5}, fast_rebound{5, 5, 5, 5};
    std::int32_t rear_wing = 6, front_wing = 0;
    std::int32_t caster_lf = 12, caster_rf = 12, steer_ratio = 14;
    std::int32_t tc = 3, tc2 = 5, abs = 3, engine_map = 0;
    std::int32_t front_arb = 5, rear_arb = 4;
    std::int32_t front_spring = 8, rear_spring = 7;
    std::int32_t front_ride_height = 56, rear_ride_height = 64;
    std::int32_t brake_duct_front = 3, brake_duct_rear = 2;  // higher is more open
    float brake_bias = 57;                                   // percent on the front axle
    std::int32_t brake_pressure = 100;                       // percent; a click in LMU
    std::int32_t front_brake_pads = 0, rear_brake_pads = 0;
    std::int32_t diff_preload = 40;  // AC: the differential's lock under power

    bool front_duct_seeded = false, rear_duct_seeded = false;  // taken from LMU's garage
    bool filled = false;
    bool bias_measured = false;  // in the car

    bool operator==(const SetupValues&) const = default;
};

struct SeedBand {
    std::int32_t low, high;
    bool is_ranked = false;  // brake bias: lap times have shown where it belongs

    bool operator==(const SeedBand&) const = default;
};

// A race with stops.
struct AccStintContext {
    std::int32_t stints = 1, start_fuel_l = 0, fuel_to_add_l = 0;

    bool operator==(const AccStintContext&) const = default;
};

// What differs with session and weather. An absent setting is that of the SetupValues.
struct SetupVariant {
    std::string_view description;
    std::optional<std::int32_t> tc, tc2, abs, engine_map, rear_wing;
    std::optional<float> brake_bias;
    std::optional<float> race_length_s;
    std::optional<AccStintContext> stints;
    PerWheel<float> tyre_pressures_psi{};  // cold
    float fuel_l = 0;
    bool pressures_calibrated = false;
    PerWheel<bool> measured_wheels{};
    // Around what the driver has driven: a correction may not leave them. Brake bias in tenths of a percent
    std::map<Slot, SeedBand> seed_bands;
    std::set<std::int64_t> held_issues;  // they would leave a band, and wait until the bands are built anew

    bool operator==(const SetupVariant&) const = default;
};

struct ManagedSetup {
    std::string car, track;
    SetupValues values;
    std::array<SetupVariant, variant_keys.size()> variants;
    std::uint32_t tyre_set = 0;
    std::optional<std::int32_t> baseline_rear_wing;  // from which a trim is counted
    bool is_for_the_wet = false;                     // its chassis, which all variants share
    std::shared_ptr<const AcCarData> ac_car;  // only when it was seeded from the files of an installed car

    [[nodiscard]] SetupVariant& variant(VariantKey key) { return variants[key.index()]; }
    [[nodiscard]] const SetupVariant& variant(VariantKey key) const { return variants[key.index()]; }
    // As the car is driven in that variant: its own settings in place of the common ones.
    [[nodiscard]] SetupValues values_in(VariantKey key) const;
    // In all six variants too.
    void set_tc(std::int32_t level);
    void set_abs(std::int32_t level);

    bool operator==(const ManagedSetup&) const = default;
};

[[nodiscard]] ManagedSetup build_setup_variant_set(std::string car, std::string track);

// "Road America" and "road-america" are "road_america".
[[nodiscard]] std::string setup_track_key(std::string_view track);

// One setup for each car and track.
class SetupDatabase {
public:
    ManagedSetup& ensure_setup_variants(std::string_view car, std::string_view track);
    [[nodiscard]] const ManagedSetup* find(std::string_view car, std::string_view track) const;
    [[nodiscard]] ManagedSetup* find(std::string_view car, std::string_view track);
    void insert(ManagedSetup setup);  // in place of the one that was there

private:
    using Key = std::pair<std::string, std::string>;
    [[nodiscard]] static Key key(std::string_view car, std::string_view track);

    std::map<Key, ManagedSetup> setups_;
};

}
