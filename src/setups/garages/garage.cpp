/*
 * Looks up a game's Garage in a fixed table, and gives either a null pointer or an empty Garage
 * for a game that is not listed.
 */
#include "setups/garages/garage.h"

namespace setups {

namespace {

constexpr std::array garages{&acc::garage, &ac::garage, &ac_evo::garage, &raceroom::garage, &lmu::garage};

// Its function pointers are null, so whoever uses garage_or_none must test them before calling.
constexpr Garage no_files{.game = {},
                          .label = {},
                          .extension = {},
                          .setups_dir = nullptr,
                          .folders = nullptr,
                          .compose = nullptr,
                          .limits_of = nullptr,
                          .start_from_baseline = nullptr};

}

bool Garage::files(SetupParameter parameter) const {
    // The empty label marks no_files, which would otherwise claim chassis settings, as
    // files_chassis is true by default.
    if (!label.empty()) switch (lever(parameter).part) {
            case LeverPart::any: return true;
            case LeverPart::chassis: return files_chassis;
            case LeverPart::brake_ducts: return files_brake_ducts;
            case LeverPart::bump_stops: return files_bump_stops;
        }
    return false;
}

const Garage* garage_of(names::GameKind game) {
    const auto found = std::ranges::find(garages, game, &Garage::game);
    return found == garages.end() ? nullptr : *found;
}

const Garage& garage_or_none(names::GameKind game) {
    const Garage* garage = garage_of(game);
    return garage ? *garage : no_files;
}

}
