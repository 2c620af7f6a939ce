/*
 * Polls the game's web interface for a race that is loaded but not yet driven, fetches its garage
 * and offers it to the desk. Each cycle checks that the desk is still armed, then look asks for
 * game state, session and summary in turn, and hand_over does the fetch. The desk's generation and
 * retry flag, the time since the monitor appeared and the stand-down flag decide whether a cycle
 * goes that far. "Unavailable" means try again next time, other errors end the poll.
 */
#include "telemetry/lmu/garage/before_the_race.h"

#include "base/log.h"
#include "base/text.h"
#include "base/threads.h"
#include "telemetry/lmu/garage/fetch.h"
#include "telemetry/shared/units.h"

#include <utility>

namespace telemetry::lmu {

using namespace std::chrono_literals;

namespace {

constexpr LogTarget target{"corvex_lumora_lib::telemetry::lmu::garage_poller"};

// None without a livery or a track.
std::optional<RaceGarage> race_garage(const GarageSummary& summary, const SessionInfo& session) {
    // A missing value and one of blanks both become an empty string, which the last line turns
    // into no garage at all.
    const auto text = [](const std::optional<std::string>& value) {
        return std::string(trim(value.value_or("")));
    };
    SessionContext weather;
    weather.rain_level = session.raining;
    weather.wetness = session.averagePathWetness;
    RaceGarage garage{.livery = text(summary.livery()),
                      .track = text(session.trackName),
                      .session = session.session.value_or(""),
                      .track_temp = whole_degrees(session.trackTemp.value_or(0)),
                      .is_wet = weather.is_wet()};
    if (const auto air = whole_degrees(session.ambientTemp.value_or(0))) garage.ambient_temp = *air;
    return garage.livery.empty() || garage.track.empty() ? std::nullopt : std::optional(std::move(garage));
}

}

// The wait comes before the first question too, so a stop during the wait ends the loop without
// another request.
void RaceGaragePoller::run(const std::stop_token& stop) {
    while (sleep_unless_stopped(stop, interval) && cycle()) {}
}

bool RaceGaragePoller::cycle() {
    if (!desk_.is_armed(clock_.now())) {
        desk_.end_poll(false);
        return false;
    }
    const std::uint64_t generation = desk_.generation();
    // Exchanged in a statement of its own: inside the condition below, a pending retry would skip
    // it and generation_ would stay old. The same retry would then be followed by a second reset
    // one cycle later.
    const bool went_on = std::exchange(generation_, generation) != generation;
    if (desk_.take_retry() || went_on) {
        ready_since_.reset();
        stands_down_ = false;
    }
    const auto looked = look();
    if (looked) return true;
    // The ten seconds in the monitor must be unbroken, so an unanswered page starts them again.
    if (looked.error().code == rest_unavailable) {
        ready_since_.reset();
        return true;
    }
    target.info("[LMU_API] CVX-5829: pre-race garage poll stopped for this run: {}", looked.error().text);
    desk_.end_poll(true);
    return false;
}

// The game shows its monitor for a moment while it loads, so it must stay there.
bool RaceGaragePoller::settle(bool is_loaded, bool in_monitor) {
    // While standing down, a loaded session is the one already dealt with. Only a state without a
    // loaded car, which includes an unavailable game state, lifts this.
    if (stands_down_) {
        if (is_loaded) return false;
        stands_down_ = false;
        target.info("[LMU_API] CVX-5829: LMU is loading a session, the garage poll re-arms");
    }
    if (!is_loaded || !in_monitor) ready_since_.reset();
    if (!is_loaded || !in_monitor) return false;
    // The first good look only starts the time. Seen at 30 s, the monitor counts as settled from
    // 40 s on; a look at 38 s still gives false.
    if (!ready_since_) ready_since_ = clock_.now();
    return clock_.now() - *ready_since_ >= interval;
}

Result<> RaceGaragePoller::stand_down(const std::string& reason) {
    stands_down_ = true;
    ready_since_.reset();
    target.info("[LMU_API] CVX-5829: pre-race garage poll stands down until the next load: {}", reason);
    return {};
}

// An error that is not "unavailable" ends the poll.
Result<> RaceGaragePoller::look() {
    const auto state = ask<GameState>(client_, "sessions/GetGameState");
    if (!state && state.error().code != rest_unavailable) return tl::unexpected(state.error());
    const bool is_loaded = state && state->playerVehicleLoaded.value_or(false);
    if (!settle(is_loaded, state && state->inMonitor.value_or(false))) return {};

    // Asked again before each request, because the desk can be disarmed while the one before is
    // under way. The plain return leaves it to the next cycle to end the poll.
    if (!desk_.is_armed(clock_.now())) return {};
    const SessionInfo session = TRY(ask<SessionInfo>(client_, "watch/sessionInfo"));
    const std::string name(trim(session.session.value_or("")));
    // A prefix in any case is enough: "RACE1" passes, while "QUALIFY1" or an empty name stands
    // down.
    if (!lower_ascii(name).starts_with("race"))
        return stand_down(fmt::format("the loaded session is {}, not a race", name));

    if (!desk_.is_armed(clock_.now())) return {};
    const GarageSummary summary = TRY(ask<GarageSummary>(client_, "garage/summary"));
    auto race = race_garage(summary, session);
    if (!race) return stand_down("no livery in garage/summary or no track in watch/sessionInfo");
    if (desk_.was_offered(*race))
        return stand_down(fmt::format("{} was already exported this run", race->text()));
    if (!desk_.is_armed(clock_.now())) return {};
    return hand_over(std::move(*race), summary);
}

Result<> RaceGaragePoller::hand_over(RaceGarage race, const GarageSummary& summary) {
    // The generation read at the start of the cycle, not the desk's present one, so the race stays
    // tied to the run it was looked up for.
    race.generation = generation_;
    // note_vehicle_in begins a new visit, and the fetch stores under it. Being a complete fetch,
    // it fails if a screen is missing, and then nothing is offered.
    TRY(fetch_garage(client_, garage_, garage_.note_vehicle_in(race.livery), summary, true));
    target.info("[LMU_API] CVX-5829: race garage loaded: {}, ambient {}C, track {}C, wet {}", race.text(),
                race.ambient_temp, race.track_temp ? std::to_string(*race.track_temp) : "?", race.is_wet);
    if (desk_.offer(race, clock_.now())) return stand_down("race setup handed to the export");
    target.info(
        "[LMU_API] CVX-5829: race garage not handed to the export, shared memory went live or the poll "
        "stopped "
        "during the fetch");
    return {};
}

}
