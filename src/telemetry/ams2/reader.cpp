/*
 * Reads frames from the memory page that the game shares. connect() accepts the game if its
 * version is high enough and its sequence number moves; until then read_frame() fails. A frame
 * starts with a fresh copy of the page, passes the checks of game state and session, and is then
 * built from that copy and from what Memory keeps between frames. While another car is in the
 * picture, the user's own sectors, laps and mandatory stop stand still, unless the reader is set
 * to watch. disconnect() drops all of Memory.
 */
#include "telemetry/ams2/reader.h"

#include "telemetry/ams2/frame.h"
#include "telemetry/ams2/log_target.h"
#include "telemetry/ams2/standings.h"
#include "telemetry/shared/driving_clock.h"
#include "telemetry/shared/lap_watch.h"
#include "telemetry/shared/liveness.h"
#include "telemetry/shared/now_and_then.h"
#include "telemetry/shared/page.h"
#include "telemetry/shared/watched_car.h"

namespace telemetry::ams2 {
namespace {

using Kind = TelemetryError::Kind;
using Outcome = tl::expected<void, TelemetryError>;

// The game names the lap in which it has to be made, and not whether it has been.
class MandatoryStop {
public:
    // Works out from lap and pit mode whether the stop has been made, and writes to the session
    // once that is known. With lap 5 named, a driver seen on the track on lap 3 still has a stop
    // to make; when he then stands in the pits after being on the track on lap 5 or later, it is
    // made. One who is first seen on lap 7 stays unknown until he stops.
    void tell(SessionContext& session, Fields page) {
        const std::int32_t named = page[page::mandatory_stop_lap];
        if (!session.is_race() || named <= 0 || named > 1000) return;
        const Count pit = page[page::pit_mode];
        // The lap is frozen while he is in the pits, so a count that goes up in the pit lane
        // cannot turn an early stop into one that counts.
        if (pit == no_pit) last_lap_ = page.row(page::participants, viewed_car(page))[participant::lap];
        // An empty last_lap_ compares as less than any number, so a car first seen in the pits has
        // no stop counted.
        const bool counts = last_lap_ >= static_cast<Count>(named);
        if (pit == in_pit && counts) is_made_ = true;
        // Here !is_made_ asks whether there is an answer at all, not whether the answer is no. A
        // stop once made is therefore never taken back within a session.
        if (pit == no_pit && !is_made_ && last_lap_ <= static_cast<Count>(named)) is_made_ = false;
        if (!is_made_) return;
        session.missing_mandatory_pits = *is_made_ ? 0 : 1;
        if (named > 1) session.pit_window_start_lap = named - 1;
    }

private:
    std::optional<Count> last_lap_;  // on which he was on the track
    std::optional<bool> is_made_;    // none: who is first seen on a later lap may have made it
};

class Reader final : public TelemetryReader {
public:
    Reader(const ReaderOptions& options, const Clock& clock)
        : watches_(options.spectator_mode),
          clock_(clock),
          page_(page_name, options.block_source(), page_size) {}

    Outcome connect() override;
    tl::expected<TelemetryData, TelemetryError> read_frame() override;
    void disconnect() override;
    [[nodiscard]] std::string_view game_name() const override { return "Automobilista 2"; }
    [[nodiscard]] bool is_paused() const override { return memory_.is_paused; }

private:
    bool copy_page();
    // The sequence number is odd while the game is writing and even when the page is whole.
    [[nodiscard]] bool is_being_written() const { return page_[page::sequence] % 2 != 0; }
    Outcome take_new_page(Instant now);
    void follow_session();
    [[nodiscard]] bool shows_another_car();
    void check_traction_control(TelemetryData& frame);

    // What one connection to the game remembers from frame to frame
    struct Memory {
        bool is_connected = false;
        // Empty until the first whole page, which therefore counts as new whatever its number.
        std::optional<Count> sequence;
        StaleTimer stale_timer;
        bool is_paused = false;
        Count session_state = 0, race_state = 0;
        std::string driver;  // once he has driven
        LapWatch laps{LapWatch::GoesBack::to_lap_start};
        DrivingClock clock;
        SectorTimes sectors;
        Standings standings;
        MandatoryStop mandatory_stop;
        bool tc_is_only_switched_on = false;
        NowAndThen tells_of_version{std::chrono::seconds(60)};
    };
    const bool watches_;  // the program, not only its user
    const Clock& clock_;
    Page page_;
    Memory memory_;
};

Outcome Reader::connect() {
    if (!page_.copy()) return failed(Kind::SharedMemoryNotFound);
    const Count version = page_[page::version];
    if (version < known_version) {
        target.info("Detected Project CARS 2 (version {}) instead of AMS2 (version 14+)", version);
        return failed(Kind::GameNotRunning);
    }
    // The page can outlive the game that wrote it, so finding it proves little. Two samples with
    // different sequence numbers show that somebody is still writing.
    const auto [before, after] =
        taken_twice([&] { return page_.copy() ? std::optional(page_[page::sequence]) : std::nullopt; });
    if (!before || !after) return failed(Kind::SharedMemoryNotFound);
    if (before == after) {
        target.info("AMS2 shared memory is stale (sequence={}) - game not running", *before);
        return failed(Kind::GameNotRunning);
    }
    target.info("AMS2 validation PASSED: sequence {} -> {}", *before, *after);
    memory_.is_connected = true;
    target.info("Connected to Automobilista 2 (version {})", version);
    return {};
}

// A copy from the middle of the game's writing is half old, half new.
bool Reader::copy_page() {
    constexpr int tries = 5;
    bool is_there = page_.copy();
    // The first copy counts as a try, so there are five at most. The last one may still be half
    // written; take_new_page() looks at the sequence again and does not take such a page as new.
    for (int i = 1; i < tries && is_there && is_being_written(); ++i) is_there = page_.copy();
    return is_there;
}

// Succeeds only with a whole page that has not been read before. An unchanged page gives
// GameNotRunning at first, and ConnectionStale once the timer finds that nothing has changed for
// too long.
Outcome Reader::take_new_page(Instant now) {
    if (!memory_.is_connected) return failed(Kind::GameNotRunning);
    if (!copy_page()) return failed(Kind::SharedMemoryNotFound);
    const Count version = page_[page::version];
    if (version != known_version && memory_.tells_of_version.is_due(now))
        target.info("AMS2 shared memory version mismatch: expected {}, got {}", known_version, version);
    const Count sequence = page_[page::sequence];
    // The test for writing comes first, so that an odd number is never remembered as the last one
    // seen.
    const bool changed = !is_being_written() && std::exchange(memory_.sequence, sequence) != sequence;
    if (memory_.stale_timer.check(changed, now, std::chrono::seconds(10)))
        return failed(Kind::ConnectionStale);
    return changed ? Outcome() : failed(Kind::GameNotRunning);
}

// Gaps and sectors of one session say nothing about the next.
void Reader::follow_session() {
    const Count state = page_[page::session_state];
    if (state == 0) return;  // for a moment, when a pit preset is saved
    const Count before = std::exchange(memory_.session_state, state);
    const Count race_before = std::exchange(memory_.race_state, page_[page::race_state]);
    constexpr Count race = 5;
    // A restart keeps the session state and shows only in the race state falling back to not
    // started.
    const bool is_restarted = state == race && memory_.race_state == not_started && race_before > not_started;
    if (state == before && !is_restarted) return;
    if (before != 0) target.info("[AMS2] Session transition {} -> {}, resetting gap data", before, state);
    memory_.standings.reset();
    memory_.sectors = {};
    memory_.mandatory_stop = {};
}

// Who looks on has the page of the car in the picture. No field says whose that is, but while the menus are
// open nobody drives, and a name tells the cars apart.
bool Reader::shows_another_car() {
    const Fields page = page_.fields();
    const std::string shown = page.row(page::participants, viewed_car(page))[participant::name];
    // Outside the menus the car shown is taken to be the user's own, and its name is kept for
    // comparison.
    if (page[page::game_state] != time_running_in_menu) {
        memory_.driver = shown;
        return false;
    }
    const bool moves = page[page::pit_mode] == no_pit && page[page::speed] > 1;
    // With no name to compare yet, a car that moves on the track while the menus are open must be
    // somebody else's.
    return memory_.driver.empty() ? moves : shown != memory_.driver;
}

tl::expected<TelemetryData, TelemetryError> Reader::read_frame() {
    const Instant now = clock_.now();
    if (auto taken = take_new_page(now); !taken) return tl::unexpected(std::move(taken).error());
    const Count state = page_[page::game_state];
    const bool goes_on_later = (state == paused || state == replay) && page_[page::race_state] != finished;
    // Set before the returns below, so that is_paused() is right even when no frame comes out: a
    // restart ends in GameInMenus and still counts as paused.
    memory_.is_paused = state == restarting || goes_on_later;
    if (state != playing && state != paused && state != time_running_in_menu)
        return failed(Kind::GameInMenus);
    // Has to come before the sectors and standings are touched, or the first frame of a new
    // session would be mixed with the old one.
    follow_session();
    const Fields page = page_.fields();
    if (page.row(page::participants, viewed_car(page))[participant::is_active] == 0)
        return failed(Kind::GameNotRunning);
    const bool is_watched = shows_another_car() && !watches_;
    if (!is_watched) memory_.sectors.update(sector_moment(page));
    TelemetryData frame = car_frame(page, memory_.sectors);
    // The standings take their clock from this timestamp, so it has to be set before fill().
    frame.timestamp = memory_.clock.timestamp(frame, {.is_live = state != paused, .now = now});
    frame.setup_menu_visible = state == time_running_in_menu;
    memory_.standings.fill(frame, page, now);
    check_traction_control(frame);
    if (!is_watched) memory_.mandatory_stop.tell(frame.session, page);
    if (!is_watched) memory_.laps.step(frame);
    frame.signs.has_finished = page[page::race_state] == finished;
    if (is_watched) note_that_it_is_watched(frame);
    return frame;
}

// The game's header leaves open whether its flag says "at work" or "switched on". On a car that stands no aid
// works.
void Reader::check_traction_control(TelemetryData& frame) {
    // Once seen, this holds until disconnect(): both traction control fields are then emptied in
    // every frame, also at speed, where the flag alone could not be told from real work.
    memory_.tc_is_only_switched_on |=
        frame.speed < 1 && frame.throttle < 0.05F && frame.tc_in_action.is(true);
    if (!memory_.tc_is_only_switched_on) return;
    frame.tc = {};
    frame.tc_in_action = {};
}

void Reader::disconnect() {
    // This also clears is_connected, so read_frame() fails until connect() has succeeded again.
    memory_ = {};
    target.info("[DISCONNECTED] Disconnected from Automobilista 2");
}

}

std::unique_ptr<TelemetryReader> make_reader(const ReaderOptions& options, const Clock& clock) {
    return std::make_unique<Reader>(options, clock);
}

}
