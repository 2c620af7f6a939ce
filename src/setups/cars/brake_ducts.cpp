/*
 * Turns the click of a brake duct into its distance from the closed end of the garage's range, and
 * back. Seeding stores max minus click in SetupValues and marks the duct as seeded; writing
 * subtracts that from max again, so the two undo each other while max stays the same. A duct that
 * the garage does not know is skipped in both directions.
 */
#include "setups/cars/brake_ducts.h"

namespace setups {
namespace {

constexpr std::string_view section = "BODYAERO";

struct Duct {
    std::string_view garage_key, file_key;
    std::int32_t SetupValues::*opening;
    bool SetupValues::*is_seeded;

    // The file outranks the garage, but its click is still clamped to the garage's range.
    [[nodiscard]] std::int32_t drivers_click(const GarageValue& range, const SectionedSetup& own_file) const {
        return clamp_param_index(own_file.click(section, file_key).value_or(range.current), range);
    }
};
constexpr std::array ducts{Duct{"VM_BRAKE_DUCTS", "BrakeDuctSetting", &SetupValues::brake_duct_front,
                                &SetupValues::front_duct_seeded},
                           Duct{"VM_BRAKE_DUCTS_REAR", "BrakeDuctRearSetting", &SetupValues::brake_duct_rear,
                                &SetupValues::rear_duct_seeded}};

}

void seed_lmu_brake_ducts(SetupValues& values, const LmuCar& car, const SectionedSetup& own_file) {
    for (const Duct& duct : ducts) {
        const auto range = car.setting(duct.garage_key);
        if (!range || values.*duct.is_seeded) continue;
        // With a max of 5 and a click of 2 the opening is 3, and writing gives 5 - 3 = 2 again.
        values.*duct.opening = saturating_difference(range->max, duct.drivers_click(*range, own_file));
        values.*duct.is_seeded = true;
    }
}

void write_lmu_brake_ducts(const SetupValues& values, const LmuCar& car, const SectionedSetup& own_file,
                           SectionedSetup& file) {
    for (const Duct& duct : ducts)
        if (const auto range = car.setting(duct.garage_key))
            file.set_click(section, duct.file_key,
                           values.*duct.is_seeded ? clamp_param_index(
                               saturating_difference(range->max, values.*duct.opening), *range)
                                                  : duct.drivers_click(*range, own_file));
}

}
