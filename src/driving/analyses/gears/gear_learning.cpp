/*
 * Asks the database for what is known of the car's gears and fills in the apex gear and speed of
 * each corner. A new corner list, a finished lap or a new best lap starts a read, and a later call
 * takes the answer, seeds the gearbox and builds a changed copy of the list. Cars are kept by game
 * and normalized name.
 */
#include "driving/analyses/gears/gear_learning.h"

#include "base/log.h"
#include "database/corners/corner_performance.h"
#include "database/driving/gear_samples.h"
#include "driving/reference/references.h"
#include "names/car_keys.h"

#include <fmt/ranges.h>

#include <utility>

namespace driving {

using database::Database;

struct GearLearning::Stored {
    std::string car;
    std::optional<Gearbox> gearbox;  // none: it was not asked for, or could not be read
    std::vector<database::ApexGear> apexes;
    std::map<std::uint8_t, std::uint8_t> usual_gears;  // by corner
};

namespace {

std::string rpm_or_none(std::optional<float> rpm) { return rpm ? fmt::format("{:.0f}", *rpm) : "none"; }

// After a failed read the car stays unseeded, so the next read tries again.
std::optional<Gearbox> read_gearbox(Database& db, const std::string& car) {
    const auto rows = get_gear_learning_samples(db, {car}, 30);
    if (!rows) {
        log_info("[GEAR] CVX-6108: gear learning samples read failed: {}", rows.error().text);
        return std::nullopt;
    }
    Gearbox gearbox = Gearbox::from(*rows);
    log_info("[GEAR] CVX-6108: seeded {} from {} stored samples: gears learned {}, lugging floor {}", car,
             rows->size(), gearbox.gears(), rpm_or_none(gearbox.pulls_from_rpm()));
    return gearbox;
}

void read_apex_gears(GearLearning::Stored& stored, const CornerList& list,
                     const std::optional<std::string>& layout, Database& db) {
    if (auto apexes = get_apex_gear_samples(db, {stored.car}, 2000))
        stored.apexes = std::move(*apexes);
    else
        log_warning("[CORNER_GEAR] CVX-5491: apex gear samples read failed: {}", apexes.error().text);
    for (const names::CornerDefinition& corner : list.corners) {
        const auto gear =
            get_preferred_apex_gear(db, {{list.track}, layout, {stored.car}, corner.corner_number});
        // A missing gear compares as less than 0, so it is left out just like a stored 0.
        if (gear && *gear > 0) stored.usual_gears[corner.corner_number] = **gear;
    }
}

}

GearLearning::Car& GearLearning::car(const Tick& tick) {
    return cars_[{tick.game, names::normalize_car_display_name(tick.frame.car)}];
}

void GearLearning::observe(const Tick& tick) {
    // Worked out on its own line so that best_lap_ is brought up to date even when the list is
    // new.
    const bool has_best_lap = std::exchange(best_lap_, tick.references.gears) == tick.references.gears;
    if (std::exchange(asked_for_, tick.corners) == tick.corners && has_best_lap) return;
    // The reader holds copies and a share of the list, not the tick, so it can run after the tick
    // is gone.
    const auto read = [list = tick.corners, layout = tick.frame.track_layout, name = tick.frame.car,
                       is_seeded = car(tick).is_seeded](Database& db) {
        auto stored = std::make_shared<Stored>(Stored{.car = name});
        if (!is_seeded) stored->gearbox = read_gearbox(db, name);
        read_apex_gears(*stored, *list, layout, db);
        return stored;
    };
    if (tick.corners->corners.empty())
        stored_.cancel();
    else
        tick.reads.start(stored_, read);
}

std::optional<CornerList> GearLearning::take_corners(const Tick& tick) {
    const auto answer = stored_.take();
    if (!answer || !*answer || (**answer)->car != tick.frame.car) return std::nullopt;
    Stored& stored = ***answer;
    Car& driven = car(tick);
    // Seeding comes before the check of the list, so an answer to an older list still gives the
    // car its gearbox. It replaces what was learned meanwhile, in place, so references to the
    // gearbox stay valid.
    if (stored.gearbox) driven = {std::move(*stored.gearbox), true};
    if (asked_for_ != tick.corners) return std::nullopt;

    const auto apex_rpm = driven.gearbox.apex_rpm(stored.apexes);
    log_info("[CORNER_GEAR] CVX-5491: learned apex RPM for {}: {}", stored.car, rpm_or_none(apex_rpm));
    CornerList list = *tick.corners;
    bool has_changed = false;
    for (names::CornerDefinition& corner : list.corners) {
        const auto usual = stored.usual_gears.find(corner.corner_number);
        const auto apex = best_lap_ ? best_lap_->apex_of(corner) : std::nullopt;
        std::optional<std::int32_t> gear;
        float speed = corner.typical_apex_speed;
        if (apex) {
            gear = apex->gear;
            speed = apex->speed;
        } else if (list.learned) {  // perhaps in another car
            gear = 0;
            speed = 0;
        } else {
            gear = driven.gearbox.gear_for_speed(speed, apex_rpm);
        }
        // The stored gear wins over the best lap's and over the computed one; the speed is left as
        // chosen above.
        if (usual != stored.usual_gears.end()) gear = usual->second;
        if (gear) has_changed |= std::exchange(corner.gear_at_apex, *gear) != *gear;
        has_changed |= std::exchange(corner.typical_apex_speed, speed) != speed;
    }
    // When the list already shows these values there is no new one, so the same answer does not
    // bring out list after list.
    return has_changed ? std::optional(std::move(list)) : std::nullopt;
}

}
