/*
 * Writes fields of the game's pages to the log, beside what the frame made of them, and changes
 * neither. The version lines need only the static page; wheel values are paced by a timer, session
 * values by comparing them with those of the last call. That memory belongs to a Diagnostics
 * object, while the flags behind the ARMED and ALIVE lines are shared by the whole process, so a
 * second object repeats the former but not the latter.
 */
#include "telemetry/ac_evo/diagnostics.h"

#include "base/numbers.h"
#include "base/text.h"
#include "telemetry/ac_evo/log_target.h"
#include "telemetry/ac_evo/session_phase.h"
#include "telemetry/shared/log_text.h"
#include "telemetry/shared/probes.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <atomic>

namespace telemetry::ac_evo {
namespace {

using Version = std::pair<unsigned, unsigned>;
// Pairs compare by the major number first, then by the minor, so 0.10 counts as newer than 0.8,
// which a comparison of text would get wrong.
constexpr Version newest_known{0, 8};

// Parts behind the second are ignored: "0.8.2" gives {0, 8}. Fewer than two parts, or a first or
// second that is no number, give nothing.
std::optional<Version> version_of(std::string_view text) {
    const auto parts = split(text, '.');
    if (parts.size() < 2) return std::nullopt;
    const auto major = number_from<unsigned>(parts[0]), minor = number_from<unsigned>(parts[1]);
    return major && minor ? std::optional(Version(*major, *minor)) : std::nullopt;
}

std::string_view index_name(const Page& statics) {
    // 0 is a session of its own in the switch, so a page not yet filled has to be told apart
    // first.
    if (!is_filled(statics)) return "no-statics";
    switch (statics[statics::session_index]) {
        case -1: return "AC_UNKNOWN";
        case 0: return "AC_TIME_ATTACK/QUALIFY";
        case 1: return "AC_RACE";
        case 2: return "AC_HOT_STINT";
        case 3: return "AC_CRUISE";
        default: return "AC_OTHER";
    }
}

// Said once in a run of the program, whatever reader sees it first.
std::atomic<bool> is_armed, road_is_alive, wear_is_alive;

void probe(const Pages& pages, const TelemetryData& frame) {
    const Page& physics = pages.physics;
    if (!is_armed.exchange(true))
        target.info("[PROBE-4945] ARMED road_temp, air_temp and tyre_wear on AC Evo");
    // The value is tested before the exchange, so a road at 0 leaves the flag free for a later
    // frame. The exchange hands back the old flag, which lets one caller alone write the line.
    if (const float road = physics[physics_page::road_temp]; road != 0 && !road_is_alive.exchange(true))
        target.info("[PROBE-4945] ALIVE road_temp on AC Evo: {:.1f}C (air_temp {:.1f}C)", road,
                    physics[physics_page::air_temp]);
    if (const Wheels wear = physics[physics_page::tyre_wear];
        wear != Wheels{} && !wear_is_alive.exchange(true))
        target.info("[PROBE-4955] ALIVE tyre_wear on AC Evo: [{:.4f}, {:.4f}, {:.4f}, {:.4f}]", wear[0],
                    wear[1], wear[2], wear[3]);
    probe_log_tyre_dirt("AC Evo", frame.tyre_dirty_level);
    probe_log_tyres_out("AC Evo", physics[physics_page::wheels_off_track]);
}

}

void log_version(const Page& statics) {
    const std::string text = statics[statics::game_version];
    target.info("[AC_EVO] Connected, sm_version='{}' ac_evo_version='{}'", statics[statics::memory_version],
                text);
    const auto version = version_of(text);
    if (!version && !text.empty())
        target.info(
            "[AC_EVO] Game version {} is not in major.minor form; version gating is inactive for this "
            "session "
            "(CVX-3977)",
            text);
    // An empty optional is less than a version, so unreadable text does not pass. "0.9" is newer
    // and is logged; "0.8.3" equals 0.8 and is not.
    if (version > newest_known)
        target.info(
            "[AC_EVO] Game version {} is newer than {}.{}, the newest this build was validated against. "
            "Field "
            "semantics may have moved (CVX-3977)",
            text, newest_known.first, newest_known.second);
}

void Diagnostics::log_wheels(const Pages& pages, Instant now) {
    namespace p = physics_page;
    if (!wheels_.is_due(now)) return;
    const Page &page = pages.graphics, &physics = pages.physics;
    std::array<Vec3, 4> tread{};
    // The wheels' blocks lie 256 bytes apart from 220 on, so the tread of wheel 2 is read at 220 +
    // 512 + 24 = 756.
    for (std::size_t i = 0; i < 4; ++i) tread[i] = page.fields().row(graphics::wheels, i)[wheel::tread];
    target.info(
        "[AC_EVO] Brake/tyre raw ({}): lap={} current_lap_ms={} pad_life={} disc_life={} tyre_wear={} "
        "tyre_core_temp={} tyre_temp_imo={}{}{} tyre_temp_lcr={}",
        std::exchange(has_logged_wheels_, true) ? "periodic" : "first-tick", page[graphics::completed_laps],
        page[graphics::lap_time], physics[p::pad_life], physics[p::disc_life], physics[p::tyre_wear],
        physics[p::tyre_core_temp], physics[p::tyre_temp_inner], physics[p::tyre_temp_middle],
        physics[p::tyre_temp_outer], tread);
}

void Diagnostics::log_session(const Pages& pages, const TelemetryData& frame) {
    const Page &page = pages.graphics, &statics = pages.statics;
    const std::string phase = page[graphics::phase];
    const std::pair waiting(page[graphics::is_waiting] != 0,
                            frame.game_session_status == GameSessionStatus::MenuOrInactive);
    // waiting_ is empty at first and so differs from either state: the first call logs too.
    if (std::exchange(waiting_, waiting) != waiting)
        target.info(
            "[AC_EVO] show_waiting_for_players={} phase_name={} pregreen={} lap={} (hiding overlays={})",
            waiting.first, phase, is_before_start(phase), page[graphics::completed_laps], waiting.second);

    std::string session =
        fmt::format("phase_name={} static_session_name={} raw_session={} ({})", phase,
                    statics[statics::session_name], statics[statics::session_index], index_name(statics));
    // Only the values in this text decide whether a line is written. Lap, position and number of
    // cars go into the line, but a change in them alone does not call for a new one.
    if (session != session_) {
        target.info(
            "[AC_EVO] Session phase: {} -> session_type={} | CVX-3648 discriminators: sm_ver={} evo_ver={} "
            "total_lap={} current_lap={} current_pos={} total_drivers={}",
            session, option_text(frame.session.session_type), statics[statics::memory_version],
            statics[statics::game_version], page[graphics::race_laps], page[graphics::completed_laps],
            page[graphics::position], page[graphics::cars]);
        session_ = std::move(session);
    }
    probe(pages, frame);
}

}
