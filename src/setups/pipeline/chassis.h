#pragma once
#include "database/setups/snapshots.h"
#include "setups/levers.h"
#include "setups/managed_setup.h"

// The settings that are turned in the garage, by their slot: in a setup, and in the snapshot of one.
namespace setups {

using SetupSnapshot = database::SetupSnapshotRecord;

// One setting, or that of both wheels of an axle.
struct SlotRun {
    Slot first;
    std::size_t count = 1;

    [[nodiscard]] constexpr std::size_t wheel_of(Slot setting) const {
        return static_cast<std::size_t>(first) - static_cast<std::size_t>(setting);
    }
};
// What a garage lever moves.
[[nodiscard]] SlotRun slots_of(SetupParameter parameter);

[[nodiscard]] std::int32_t click_at(const SetupValues& values, Slot slot);
void set_click_at(SetupValues& values, Slot slot, std::int32_t click);
[[nodiscard]] float mean_click(const SetupValues& values, SlotRun slots);
// None: the snapshot is older than that column.
[[nodiscard]] std::optional<std::int32_t> click_at(const SetupSnapshot& snapshot, Slot slot);
[[nodiscard]] std::string slot_name(Slot slot);  // "rear_wing", "toe[2]"

// All that a snapshot keeps of a variant, but not whose and when it is.
[[nodiscard]] SetupSnapshot snapshot_of(const ManagedSetup& setup, VariantKey key);

// Beyond this click no spring is made stiffer.
inline constexpr std::int32_t stiffest_spring = 15;
[[nodiscard]] constexpr bool is_spring(Slot slot) {
    return slot >= Slot::wheel_rate && slot < Slot::bump_stop_rate;
}

}
