#include "telemetry/lmu/reader.h"

#include "telemetry/frame/session_codes.h"
#include "telemetry/lmu/conversions.h"
#include "telemetry/lmu/frame.h"
#include "telemetry/lmu/log_target.h"
#include "telemetry/lmu/session.h"
#include "telemetry/lmu/standings.h"
#include "telemetry/shared/log_text.h"
#include "telemetry/shared/watched_car.h"

#include <algorithm>
#include <cmath>

namespace telemetry::lmu {

using Kind = TelemetryError::Kind;

std::unique_ptr<TelemetryReader> make_reader(const ReaderOptions& options, const Clock& clock) {
    return std::make_unique<Reader>(options, clock);
}

tl::expected<void, TelemetryError> Reader::connect() {
    if (!blocks_.motion.copy() || !blocks_.scoring.copy())
        return tl::unexpected(TelemetryError{Kind::SharedMemoryNotFound});
    const auto [first, second] = taken_twice([&] {
        blocks_.motion.copy();
        return blocks_.motion[version_end];
    });
    const bool is_live = first != second;
    target.info("Connection validation: version {} -> {} (live: {})", first, second, is_live);
    if (!is_live) {
        target.info("Shared memory found but game not running (stale data from previous session)");
        return tl::unexpected(TelemetryError{Kind::GameNotRunning});
    }
    is_connected_ = true;
    target.info("Connected to Le Mans Ultimate ({})",
                blocks_.camera.copy() ? "with spectator mode support"
                                      : "no spectator mode - Graphics buffer unavailable");
    return {};
}

tl::expected<void, Kind> Reader::copy_blocks(Instant now) {
    const auto is_whole = [](const Page& block) { return block[version_begin] == block[version_end]; };
    if (!is_connected_) return tl::unexpected(Kind::GameNotRunning);
    if (!blocks_.motion.copy_frame() || !blocks_.scoring.copy_frame())
        return tl::unexpected(Kind::SharedMemoryNotFound);
    if (!is_whole(blocks_.motion) || !is_whole(blocks_.scoring)) return tl::unexpected(Kind::NoNewData);
    const std::uint32_t motion = blocks_.motion[version_begin], scoring = blocks_.scoring[version_begin];
    memory_.is_new = std::exchange(memory_.motion_version, motion) != motion;
    const bool scores = std::exchange(memory_.scoring_version, scoring) != scoring;  // in a pause, too
    if (memory_.stale_timer.check(memory_.is_new || scores, now, std::chrono::seconds(10)))
        return tl::unexpected(Kind::ConnectionStale);
    return {};
}

std::optional<std::int32_t> Reader::watched_car(Instant now) {
    if (!blocks_.camera.copy() || blocks_.camera[version_begin] != blocks_.camera[version_end])
        return std::nullopt;
    const std::int32_t car = blocks_.camera[camera::car];
    if (car >= 0) return car;
    if (memory_.misses_camera.is_due(now))
        target.info("[LMU] Graphics buffer has invalid focused car ID: {}", car);
    return std::nullopt;
}

tl::expected<Scene, Kind> Reader::look(Instant now) {
    if (const auto copied = copy_blocks(now); !copied) return tl::unexpected(copied.error());
    auto scene = Scene::of(blocks_, watched_car(now));
    if (scene && !scene->has_player && memory_.says_whom_it_watches.is_due(now))
        target.info("[LMU] Spectator mode: focused_car_id={}, focused_idx={}", option_text(scene->watched),
                    scene->car);
    return scene;
}

tl::expected<TelemetryData, TelemetryError> Reader::read_frame() {
    const Instant now = clock_.now();
    auto scene = look(now);
    if (!scene) return tl::unexpected(TelemetryError{scene.error()});
    if (memory_.session.step(*scene)) {
        memory_.events = {};
        memory_.road = {};
    }
    if (scene->phase == before_session) {
        leave_session();
        return tl::unexpected(TelemetryError{Kind::GameInMenus});
    }
    if (!std::isfinite(kmh(scene->motion.as_published(motion::velocity))))
        return tl::unexpected(TelemetryError{Kind::NoNewData});

    memory_.road.step(*scene);
    if (memory_.is_new) rest_.follow(*scene, now);
    const LiveValues live = rest_.values(now);
    TelemetryData frame = car_frame(*scene, memory_.road, live);
    frame.signs.session = memory_.session.sign();
    if (memory_.session.is_paused()) frame.game_session_status = GameSessionStatus::Paused;
    fill_signals(frame, *scene, now);
    fill_session(frame, *scene, live, now);
    constexpr std::int8_t elsewhere = 2;  // a team-mate, in the driver's own car
    if (watches_) return frame;
    if (!scene->has_player) note_that_it_is_watched(frame);
    if (scene->standing[scoring::control] == elsewhere)
        frame.game_session_status = GameSessionStatus::MenuOrInactive;
    return frame;
}

void Reader::leave_session() {
    memory_.throttle_cut = {};
    memory_.abs.clear_window();
    memory_.events = {};
    rest_.end_session();
}

void Reader::fill_signals(TelemetryData& frame, const Scene& scene, Instant now) {
    frame.times_sectors = true;
    frame.last_sector_time =
        memory_.sectors.step(scene.standing, frame.lap_number, frame.current_lap_time_ms);
    frame.brake_temp = memory_.brakes.celsius_of(scene.motion);
    fill_aids(frame, scene, now);
}

// Older plug-ins do not pass on whether TC and ABS act: until one of them was seen at work, pedals and wheels
// have to tell.
void Reader::fill_aids(TelemetryData& frame, const Scene& scene, Instant now) {
    constexpr float least_cut = 0.05F;
    const bool tc_acts = scene.motion[motion::tc_acts] != 0, abs_acts = scene.motion[motion::abs_acts] != 0;
    memory_.tells_aids |= tc_acts || abs_acts;
    const float cut = memory_.throttle_cut.step(scene.motion, now);
    if (memory_.tells_aids) {
        frame.tc_in_action = tc_acts;
        frame.tc = tc_acts ? std::max(cut, least_cut) : 0;
        frame.abs_in_action = abs_acts;
        frame.abs = abs_acts ? 1.0F : 0.0F;
        return;
    }
    const auto values_of = [this](const std::string& car) { return rest_.garage_values(car); };
    frame.tc = cut;
    frame.abs = scene.has_player && memory_.abs.step(frame, values_of, now) ? 1.0F : 0.0F;
}

void Reader::fill_session(TelemetryData& frame, const Scene& scene, const LiveValues& live, Instant now) {
    if (memory_.says_which_session.is_due(now))
        target.info("[LMU] Raw session value: {}, game_phase: {}", scene.session[scoring::session],
                    scene.phase);
    frame.session = session_context(scene, live);
    if (memory_.yellow.is_for_driver(scene) && frame.session.flag_status != flag_status::blue)
        frame.session.flag_status = flag_status::yellow;
    Standings cars = standings(scene, memory_.road, *live.standings);
    if (cars.unmatched > 0 && memory_.misses_cars.is_due(now))
        target.info("[LMU_API] standings join: {} of {} cars unmatched ({} rows)", cars.unmatched,
                    cars.opponents.opponents.size(), live.standings->size());
    frame.opponents = std::move(cars.opponents);
    const auto& events = memory_.events.step(scene);
    frame.broadcast_events.assign(events.begin(), events.end());
}

void Reader::disconnect() {
    blocks_ = Blocks(source_);
    rest_.disconnect();
    is_connected_ = false;
    memory_ = {};
    target.info("[DISCONNECTED] Disconnected from Le Mans Ultimate");
}

}
