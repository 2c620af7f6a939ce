/*
 * Judges whether the pages are alive and whether they show the player's car. The check for loading
 * looks at one physics page; the classes compare each call with what they kept from earlier ones,
 * so they need the frames in order. The checks do not call each other, and Liveness answers true
 * for the bad case, the others for the good one.
 */
#include "telemetry/ac_evo/gates.h"

#include "telemetry/ac_evo/log_target.h"
#include "telemetry/ac_evo/session_phase.h"

#include <fmt/format.h>

namespace telemetry::ac_evo {
namespace {

bool stands(const Page& physics) { return physics[physics_page::speed] < 1; }

constexpr CarId nobody{};

// The second word goes first, and both are padded: {1, 2} gives 0000000000000002 followed by
// 0000000000000001.
std::string text_of(const CarId& id) { return fmt::format("{:016x}{:016x}", id[1], id[0]); }

}

bool is_in_the_car(const Page& physics) {
    const float tyre = physics[physics_page::tyre_core_temp][0];
    // A standing car at 5 degrees is still loading. A tyre at 0 does not count as cold, and a
    // moving car passes whatever its tyres say.
    return !(stands(physics) && tyre > 0.1F && tyre < 10);
}

bool Liveness::check(const Pages& pages, Instant now) {
    constexpr std::chrono::seconds driving{15}, in_the_box{120};
    const std::int32_t packet = pages.graphics[graphics::packet],
                       time_left = pages.graphics[graphics::time_left];
    const bool counts = std::exchange(packet_, packet) != packet;
    // Both exchanges stand apart from the condition below; inside it, a moving packet would skip
    // this one and leave an old time behind.
    const bool clock_runs = std::exchange(time_left_, time_left) != time_left;
    const bool parked = pages.graphics[graphics::in_pit] != 0 && stands(pages.physics);
    return timer_.check(counts || (parked && clock_runs), now, parked ? in_the_box : driving);
}

bool ShownCar::follow(const Page& graphics) {
    const CarId shown = graphics[graphics::shown_car], players = graphics[graphics::players_car];
    log_change(graphics, shown, players);
    // With either id missing the page is taken to show the player.
    const bool is_away = shown != nobody && players != nobody && shown != players;
    if (std::exchange(is_away_, is_away) != is_away)
        target.info("[AC_EVO] Page {} the player's car: focused={} player={} phase_name={} lap={} (CVX-5309)",
                    is_away ? "moved off" : "is back on", text_of(shown), text_of(players),
                    graphics[graphics::phase], graphics[graphics::completed_laps]);
    return !is_away;
}

void ShownCar::log_change(const Page& graphics, CarId shown, CarId players) {
    constexpr int most_lines = 200;
    const std::pair now(shown, players);
    // The limit holds for the life of the object, so ids that keep changing cannot fill the log.
    if (last_ == now || lines_ >= most_lines) return;
    last_ = now;
    ++lines_;
    target.info("[AC_EVO] car ids: focused={} player={} same={} phase_name={} lap={} waiting_flag={}",
                text_of(shown), text_of(players), shown == players, graphics[graphics::phase],
                graphics[graphics::completed_laps], graphics[graphics::is_waiting] != 0);
}

bool FinishLock::lets_through(const Pages& pages, std::int32_t lap) {
    if (!is_after_finish(pages)) {
        kept_.reset();
        return true;
    }
    const Page& page = pages.graphics;
    const auto& names = graphics::car_names;
    const std::string car = fmt::format("{} {}|{}", page[names[0]], page[names[1]], page[names[2]]);
    if (!kept_) kept_ = {.car = car, .lap = lap};
    if (car == kept_->car && lap == kept_->lap) return true;
    // One more lap is allowed: after a finish on lap 12, lap 13 passes and is kept, and 14 is
    // refused.
    if (car == kept_->car && lap == std::int64_t{kept_->lap} + 1 && !kept_->has_driven_on) {
        kept_->has_driven_on = true;
        kept_->lap = lap;
        return true;
    }
    // is_gone only keeps the message from repeating. Each frame is judged anew, so one that
    // matches the kept car and lap passes again.
    if (!std::exchange(kept_->is_gone, true))
        target.info(
            "[AC_EVO] Shared memory moved off the player after the finish: page now reports {} on lap {}, "
            "player finished as {} on lap {}. Dropping frames until the next session (CVX-3972)",
            car, lap, kept_->car, kept_->lap);
    return false;
}

}
