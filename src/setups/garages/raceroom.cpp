// RaceRoom Racing Experience
#include "setups/baselines/fill.h"
#include "setups/baselines/name_match.h"
#include "setups/baselines/read_table.h"
#include "setups/formats/raceroom_file.h"
#include "setups/garages/tools.h"

namespace setups::raceroom {
namespace {

constexpr LogTarget log{"corvex_lumora_lib::setups::raceroom_baseline_setups"};

constexpr std::array<ClassWord, 5> classes{{{"gt3"}, {"gt4"}, {"gt2"}, {"tcr"}, {"dtm"}}};

Result<std::string> compose(const SetupFileOrder& order, const OwnFile& file) {
    return compose_raceroom_setup(order.setup, order.variant, TRY(read_sections_or_none(file)))
        .sections_text();
}

Result<bool> is_of_car(const fs::path& file, const ExportPlace& place, const LmuCar&) {
    if (!lower(file.filename().string()).starts_with(lower(raceroom_file_prefix(place.car)))) return false;
    return read_sectioned_template(file).map([](const auto&) { return true; });
}

std::optional<CarSetupLimits> limits_of(std::string_view, const GarageValues*) {
    CarSetupLimits limits = limits_of_any_car(names::GameKind::RaceRoom);
    limits.zero_toe = Clicks{};
    return limits;
}

const RaceRoomBaselineSetup* baseline_of(const BaselineQuestion& asked) {
    const auto& table = asked.baselines.raceroom;
    const std::string car = raceroom_car_key(asked.car.name);
    const auto track = raceroom_track_key(asked.track, table.all(&BaselineKey::track));
    if (!track) {
        log.info("[RACEROOM_BASELINE] No baseline track for {} (car {} -> {})", asked.track, asked.car.name,
                 car);
        return nullptr;
    }
    if (const auto* own = table.find(car, *track, preset_for(asked.wet))) return own;
    if (const auto* safe = table.find(car, *track, BaselinePreset::safe)) {
        log.info("[RACEROOM_BASELINE] Falling back to safe preset for {}/{}", car, *track);
        return safe;
    }
    const auto car_class = class_of(asked.car.name, classes);
    const auto* other = best_name_match(car, table, [&](const BaselineKey& key) {
        return car_class && key.preset == BaselinePreset::safe && key.track == track
               && names_word(key.car, *car_class);
    });
    if (!other) {
        log.info("[RACEROOM_BASELINE] No baseline for {} (key {}) at {}", asked.car.name, car, *track);
        return nullptr;
    }
    log.info("[RACEROOM_BASELINE] Falling back from {} to {} (same class: {})", car, other->first.car,
             *car_class);
    return table.lent(*other, asked.wet);
}

bool start_from_baseline(const BaselineQuestion& asked, FoundBaseline& found) {
    const RaceRoomBaselineSetup* b = baseline_of(asked);
    if (!b) return false;
    const auto psi = [](int, std::int32_t click) { return 20 + 0.5F * static_cast<float>(click); };
    fill_what_both_have(found.setup, *b,
                        pressures_of({b->pressure_lf, b->pressure_rf, b->pressure_lr, b->pressure_rr}, psi));
    SetupValues& values = found.setup.values;
    set_springs(values, by_axle(b->spring_front, b->spring_rear));
    set_ride_heights(values, by_axle(b->ride_height_front, b->ride_height_rear));
    values.camber = {b->camber_lf, b->camber_rf, b->camber_lr, b->camber_rr};
    values.toe = {b->toe_lf, b->toe_rf, b->toe_lr, b->toe_rr};
    return true;
}

}

constinit const Garage garage{
    .game = names::GameKind::RaceRoom,
    .label = "RaceRoom",
    .extension = "svm",
    .setups_dir =
        [](const fs::path& home) {
            return below_documents(
                home, names::GameKind::RaceRoom,
                {"My Games", "SimBin", "RaceRoom Racing Experience", "UserData", "CarSetups"});
        },
    .folders = [](const ExportPlace& place) -> std::vector<std::string> {
        return {place.track, place.layout.value_or("Grand Prix")};
    },
    .file_prefix = raceroom_file_prefix,
    .compose = compose,
    .is_of_car = is_of_car,
    .limits_of = limits_of,
    .read_baselines =
        [](std::string_view json, Baselines& into) {
            return read_baseline_table<RaceRoomBaselineSetup>(into.raceroom, json);
        },
    .start_from_baseline = start_from_baseline,
    .may_lack_baseline = true,
    .move_window =
        [](PressureTargets& targets, std::string_view, const LmuCar&) {
            targets.min_cold_psi = 20;
            targets.max_cold_psi = no_limit;
        },
};

}
