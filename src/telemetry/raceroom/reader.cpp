/*
 * Turns the page that RaceRoom publishes into frames. connect takes two samples to tell a running
 * game from a page left behind, and read_frame refuses until it has succeeded. Each read copies
 * the page once and works on that copy: it first follows the session, then answers with a menu or
 * stale error, or builds the car and the standings. What has to last from one frame to the next
 * stands in Memory, which a new session clears in part and disconnect clears whole.
 */
#include "telemetry/raceroom/reader.h"

#include "base/slow_read.h"
#include "telemetry/raceroom/frame.h"
#include "telemetry/raceroom/log_target.h"
#include "telemetry/raceroom/standings.h"
#include "telemetry/shared/liveness.h"
#include "telemetry/shared/now_and_then.h"
#include "telemetry/shared/other_layout.h"
#include "telemetry/shared/page.h"
#include "telemetry/shared/watched_car.h"

namespace telemetry::raceroom {
namespace {

using Kind = TelemetryError::Kind;
using Outcome = tl::expected<void, TelemetryError>;

class Reader final : public TelemetryReader {
public:
    Reader(const ReaderOptions& options, const Clock& clock)
        : watches_(options.spectator_mode),
          clock_(clock),
          page_(page_name, options.block_source(), page_size) {}

    Outcome connect() override;
    tl::expected<TelemetryData, TelemetryError> read_frame() override;
    void disconnect() override;
    [[nodiscard]] std::string_view game_name() const override { return "RaceRoom Racing Experience"; }
    // The main menu has no session.
    [[nodiscard]] bool is_paused() const override {
        // read_frame stores the pause before it returns its menu error, so this holds although a
        // paused game yields no frame. A session type of -1 is below practice and counts as no
        // session.
        return memory_.is_paused && memory_.session && memory_.session->type >= practice
               && memory_.phase != chequered_flag;
    }

private:
    void check_driver_size(Instant now);
    void follow_session();
    [[nodiscard]] bool is_restarted();
    void take_names();
    [[nodiscard]] bool shows_another_car();

    struct Session {
        Whole type, iteration;
        bool operator==(const Session&) const = default;
    };
    // What one connection to the game remembers from frame to frame
    struct Memory {
        bool is_connected = false, is_paused = false;
        // Empty until the first copy after connecting, so that this one counts as the start of a
        // session.
        std::optional<Session> session;
        std::uint64_t sessions = 0;  // that have begun
        MenuContext names;           // as the session began: in its menus the game may have none
        Whole phase = 0;
        // Below 0 there is nothing to compare with, and is_restarted sees no jump.
        float time_left = -1;  // s
        double simulation_time = -1;
        StaleTimer stale_timer;
        // Kept apart, so that what is remembered of a watched car does not mix with the driver's
        // own.
        CarMemory car, another_car;
        std::optional<Whole> own_slot;  // the driver's car among all, once he has driven it
        CarsMemory cars;
        NowAndThen tells_of_driver_size{std::chrono::seconds(60)};
    };
    const bool watches_;  // the program, not only its user
    const Clock& clock_;
    Page page_;
    Memory memory_;
    // These serve until the names of the installed game have been read, and for good if that read
    // gives none.
    Names names_ = built_in_names();
    SlowRead<Names> installed_names_{"RaceRoom's names"};
    // Declared last and so destroyed first, before the installed_names_ that connect starts on it.
    BlockingPool pool_{1};
};

Outcome Reader::connect() {
    struct Sample {
        float lap_distance;
        Whole is_in_menus;
        double simulation_time;
    };
    // One copy cannot show whether somebody still writes to the page; a difference between two
    // can.
    const auto [before, after] = taken_twice([&]() -> std::optional<Sample> {
        if (!page_.copy()) return std::nullopt;
        return Sample{page_[page::lap_distance], page_[page::is_in_menus], page_[page::simulation_time]};
    });
    if (!before || !after) return failed(Kind::SharedMemoryNotFound);
    // A car in its garage does not move, but its time goes on.
    const bool is_alive = after->is_in_menus == 1 || before->simulation_time != after->simulation_time
                          || before->lap_distance != after->lap_distance
                          || before->is_in_menus != after->is_in_menus;
    // Being in the menus is enough by itself, as nothing need move there. Elsewhere one change in
    // time, distance or the menu flag will do.
    if (!is_alive) {
        target.info("[R3E] Shared memory is stale (lap_dist={}, in_menus={}) - game not running",
                    before->lap_distance, before->is_in_menus);
        return failed(Kind::GameNotRunning);
    }
    target.info("[R3E] Validation PASSED: lap_dist {} -> {}, in_menus={}", before->lap_distance,
                after->lap_distance, after->is_in_menus);
    memory_.is_connected = true;
    // The read goes on in the pool while frames already flow; read_frame picks up the result when
    // it is there.
    installed_names_.start(pool_, names_of_installed_game);
    target.info("Connected to RaceRoom Racing Experience (New API)");
    return {};
}

// Only logs: the rows are read with the size of page.h all the same. The timer is asked last, so
// that only a real mismatch uses up its turn.
void Reader::check_driver_size(Instant now) {
    const Whole size = page_[page::driver_data_size];
    if (size > 0 && size != driver_size && memory_.tells_of_driver_size.is_due(now))
        target.info(
            "[R3E] driver_data_size mismatch: expected {} bytes, game reports {}. Struct may be incompatible "
            "with this R3E API version (v{}.{}).",
            driver_size, size, page_[page::major_version], page_[page::minor_version]);
}

void Reader::follow_session() {
    const Session session{page_[page::session_type], page_[page::session_iteration]};
    const auto before = std::exchange(memory_.session, session);
    const MenuContext& names = memory_.names;
    // The game may fill in car and track some frames after the session began, so they are taken
    // again until both are there. An empty layout is no reason to repeat, as a track may have
    // none.
    if (before != session || names.car.empty() || names.track.empty()) take_names();
    // is_restarted has to run on each frame, hence its place before the &&, because it also stores
    // phase and time left. Were it skipped on a change of session from 10 s left to 900 s, the
    // next frame would still compare with 10 and count a restart as well.
    const bool is_restart = is_restarted() && before == session;
    if (before == session && !is_restart) return;
    if (before && !is_restart)
        target.info("RaceRoom session changed (iteration {} -> {})", before->iteration, session.iteration);
    // A restart raises the number too. Frames carry it, so that their users can tell one session
    // from the next.
    ++memory_.sessions;
    memory_.car.sector = 0;
    memory_.car.heading = 0;
    memory_.own_slot.reset();
    memory_.cars = {};
}

// A restart is the same session to the game: its clock jumps up, or the green light is yet to come again.
bool Reader::is_restarted() {
    // Small corrections of the clock pass: from 100 s left, 104 is no restart, 106 is one.
    constexpr float jump = 5;  // s
    const Whole phase = page_[page::session_phase];
    const float left = page_[page::session_time_left];
    const Whole phase_before = std::exchange(memory_.phase, phase);
    const float left_before = std::exchange(memory_.time_left, left);
    // Going back from green_flag (5) or chequered_flag (6) to one of 1 to 4 is a restart. A phase
    // of 0 or -1 is not, since it says nothing.
    return (phase_before >= green_flag && phase >= before_race && phase < green_flag)
           || (left_before >= 0 && left > left_before + jump);
}

void Reader::take_names() {
    memory_.names = {.car = page_[page::car], .track = page_[page::track], .extra = {}};
    if (std::string layout = page_[page::layout]; !layout.empty()) memory_.names.extra = std::move(layout);
}

// Who looks on from his garage has the page of the car in the picture.
bool Reader::shows_another_car() {
    const Whole control = page_[page::control], slot = page_[page::player_slot];
    // Remembered so that the car still counts as his own when the computer takes it over. Until he
    // has driven, no slot is known, and value_or lets a car under the computer pass as his.
    if (control == by_driver) memory_.own_slot = slot;
    return control >= by_somebody_else || (control == by_computer && slot != memory_.own_slot.value_or(slot));
}

tl::expected<TelemetryData, TelemetryError> Reader::read_frame() {
    if (!memory_.is_connected) return failed(Kind::GameNotRunning);
    const Instant now = clock_.now();
    if (!page_.copy()) return failed(Kind::SharedMemoryNotFound);
    check_driver_size(now);
    // Comes before the menu check, so that the error below carries the names of the present
    // session.
    follow_session();
    memory_.is_paused = page_[page::is_paused] > 0 || page_[page::is_in_replay] > 0;
    for (const auto& away : {page::is_paused, page::is_in_menus, page::is_in_replay})
        if (page_[away] > 0) return tl::unexpected(TelemetryError{Kind::GameInMenus, {}, memory_.names});
    const double time = page_[page::simulation_time];
    // In the menus this is not reached, so a clock that stands still there is not held against the
    // game.
    const bool changed = std::exchange(memory_.simulation_time, time) != time;
    if (memory_.stale_timer.check(changed, now, std::chrono::seconds(10)))
        return failed(Kind::ConnectionStale);

    if (auto read = installed_names_.take(); read && *read) names_ = **std::move(read);
    const Fields page = page_.fields();
    // shows_another_car stands first because it also notes the driver's slot, which must happen
    // even when watches_ is set.
    const bool is_watched = shows_another_car() && !watches_;
    TelemetryData frame = car_frame(page, names_, is_watched ? memory_.another_car : memory_.car);
    if (is_watched) note_that_it_is_watched(frame);
    frame.car = memory_.names.car;
    frame.track = memory_.names.track;
    frame.track_layout = memory_.names.extra;
    frame.track_length = length_of_other_layout(frame, page[page::layout_length]);
    frame.is_engine_running = is_engine_running(page);
    frame.signs.session = memory_.sessions;
    frame.opponents = standings(page, names_, memory_.cars);
    return frame;
}

void Reader::disconnect() {
    // Clears is_connected as well, so that read_frame fails until the next connect, after which
    // the session counts as new. The names already read stay.
    memory_ = {};
    target.info("[DISCONNECTED] Disconnected from RaceRoom");
}

}

std::unique_ptr<TelemetryReader> make_reader(const ReaderOptions& options, const Clock& clock) {
    return std::make_unique<Reader>(options, clock);
}

}
