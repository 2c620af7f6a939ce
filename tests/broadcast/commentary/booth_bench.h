/*
 * Plays a race frame by frame and collects in said what the two voices make of it. tick() moves
 * the clock, runs what the script has due, builds a frame and, if that brought a call, runs the
 * whole exchange before it returns. Speaking and waiting for the model tick in their turn, so the
 * race goes on during a line, and is_busy_ keeps those inner ticks from starting a second
 * exchange. A test sets the cars and the script first, then calls run_until.
 */
#pragma once
#include "broadcast/commentary/exchange.h"
#include "broadcast/commentary/made_up_field.h"
#include "broadcast/commentary/race_calls.h"
#include "overlays/builder_bench.h"
#include "telemetry/frame/session_codes.h"

namespace commentary {

// Whether the line was made of one of the pool's; another sentence may follow.
[[nodiscard]] inline bool is_from(const Pools& pools, std::string_view pool, std::string_view line) {
    // Looks for the fixed text between the placeholders, piece by piece and in order. "Lovely move
    // from {driver}." against "Lovely move from Hope. Next." finds the first 17 characters at 0,
    // skips the placeholder, and finds "." at 21; the space behind it ends the match.
    return std::ranges::any_of(pools.lines(pool), [&](const Line& each) {
        std::string_view pattern = each.text;
        std::size_t at = 0;
        for (bool is_start = true; !pattern.empty(); is_start = false) {
            const std::string_view text = pattern.substr(0, pattern.find('{'));
            const std::size_t found = line.find(text, at);
            // Only the first piece is tied to the start of the line; the others may stand behind a
            // value of any length.
            if (found == line.npos || (is_start && found != 0)) return false;
            at = found + text.size();
            // With no placeholder left, find gives npos and adding 1 wraps to 0, so the length of
            // the text decides. The min keeps the cut within the pattern.
            pattern.remove_prefix(std::min(pattern.size(), std::max(text.size(), pattern.find('}') + 1)));
            if (pattern.empty()) return text.empty() || at == line.size() || line[at] == ' ';
        }
        return true;
    });
}

// Frames go through the real overlay builder into the real commentary: what it finds, what it chooses, and
// what the two voices make of it. Only the clock is moved by hand, and a line lasts as long as the test says.
struct BoothBench : private BoothOutput {
    // Within the bench this name hides commentary::Line, the kind that the pools hold.
    struct Line {
        double at = 0;  // s, of the session
        Speaker speaker = Speaker::lead;
        std::string text, variant;
    };

    overlays::BuilderBench race;
    Guarded<broadcast::ReplayTracker> replay_requests;
    const Pools pools = *Pools::read();
    const tracks::TrackBriefings briefings = tracks::built_in_track_briefings();
    RaceCalls calls{1, replay_requests};
    BoothMemory memory{.picker = LinePicker(pools, 1)};

    std::int32_t clock_ms = 0;  // of the session
    bool shows_clock = true;    // ACC does not, before a race
    settings::BanterLevel banter = settings::BanterLevel::medium;
    std::chrono::milliseconds line_lasts{0}, letter_lasts{0};  // as when it is only written
    // The model fails unless a test puts a line here.
    Result<std::string> models_line = fail("no model");
    std::chrono::milliseconds model_takes{0};
    std::vector<double> model_asked;  // s
    std::vector<Line> said;
    // Writes the next frame: this race only goes on.
    std::function<void()> next_frame = [this] {
        race.frame.session.session_elapsed_ms =
            shows_clock ? std::optional(static_cast<float>(clock_ms)) : std::nullopt;
    };

    BoothBench() {
        race.tick.spectator = true;
        race.frame.track = "Spa";
        race.frame.session.session_type = telemetry::session_type::race;
        race.frame.session.session_phase = telemetry::session_phase::pre_session;
        report_like_acc(true);
        race.hooks.stream_listens = [] { return false; };
        // Runs inside race.run(), so it only keeps the item for tick() to speak afterwards;
        // speaking here would enter race.run() again from within. The hook captures this, so a
        // bench has to stay where it was built.
        race.hooks.commentary = [this](const overlays::Moment& now, const overlays::Memory& known) {
            CallsStep step =
                calls.step(race_facts(now, known),
                           {.live = true, .may_start = !is_busy_, .interruptible = interruptible_});
            // Once cut, a line no longer counts as interruptible, so later frames don't cut it
            // again.
            if (step.cut != CallsStep::Cut::none) interruptible_ = false;
            if (step.item) next_ = std::move(step);
            return calls.disqualified();
        };
    }

    // Most games report no events and no final result.
    void report_like_acc(bool does) {
        race.frame.session.clocks_events = race.frame.session.tells_results = does;
    }
    [[nodiscard]] double now() const { return clock_ms / 1000.0; }
    void tick() {
        // The session clock and the builder's clock take the same step, one in milliseconds and
        // one in seconds.
        clock_ms += 33;
        race.tick.now += 0.033;
        next_frame();
        while (!script_.empty() && script_.begin()->first <= now())
            script_.extract(script_.begin()).mapped()();
        race.run();
        if (!next_.item || is_busy_) return;
        is_busy_ = true;
        // Emptied before anyone speaks, so that a call found during the line has a place to wait.
        const CallsStep turn = std::exchange(next_, {});
        const FieldLooks looks = calls.looks();
        Exchange exchange{.memory = memory,
                          .output = *this,
                          .clock = race.clock,
                          .knows = {looks, briefings},
                          .banter = banter};
        exchange.finisher_called = [&](std::uint16_t car, std::uint16_t position) {
            calls.finisher_called(turn.turn, car, position);
        };
        // The looks above are from the start of the turn; the race goes on while it lasts, so
        // later facts have to be fetched anew.
        exchange.newest_looks = [&] { return calls.looks(); };
        exchange.may_continue = [&](bool is_last_word) {
            // Only a last word may be cut short, and the exchange goes on only while no other call
            // is waiting.
            interruptible_ = is_last_word;
            return calls.queue_is_empty();
        };
        exchange.colour_line = [&](const Discussion&) {
            model_asked.push_back(now());
            interruptible_ = true;
            run_until(model_asked.back() + seconds(model_takes));
            return models_line;
        };
        const ExchangeResult result = exchange.run(*turn.item);
        interruptible_ = is_busy_ = false;
        // Reported after the flags are cleared, with the time the exchange took, so the next frame
        // may start a new turn.
        calls.turn_done(turn.turn, result.lasted(), result.was_silent());
    }
    // Stops at the first tick that reaches the time, so it can run up to 33 ms over: from 0,
    // run_until(1) ends at 1.023 s. A time already reached adds no tick.
    void run_until(double seconds) {
        while (now() < seconds) tick();
    }
    // Replaces all the cars, so references from car() and changes made through them are lost.
    void set_order(std::initializer_list<std::int32_t> cars) {
        race.frame.opponents.opponents = cars_in_order(cars).cars;
    }
    // Only for an id that is in the present order; there is no answer for others.
    [[nodiscard]] overlays::Car& car(std::int32_t id) {
        return *std::ranges::find(race.frame.opponents.opponents, id, &overlays::Car::id);
    }
    // For what happens while the booth is speaking
    void at(double seconds, std::function<void()> happens) { script_.emplace(seconds, std::move(happens)); }
    void report(telemetry::BroadcastEventType type, std::int32_t car_id) {
        race.frame.broadcast_events.push_back(
            {.event_type = type, .time_ms = clock_ms, .car_index = car_id, .driver_name = driver_of(car_id)});
    }
    void report_pass(std::int32_t car_id, std::int32_t from, std::int32_t to) {
        report(telemetry::BroadcastEventType::Overtake, car_id);
        race.frame.broadcast_events.back().places = {from, to};
        auto& cars = race.frame.opponents.opponents;
        const auto other = std::ranges::find(cars, to, &overlays::Car::race_position);
        // Swaps the places and leaves the cars where they are in the list: when car 2 goes from
        // third to second, the car that was second becomes third. If nobody holds the place,
        // nothing moves.
        if (other != cars.end()) std::swap(other->race_position, car(car_id).race_position);
    }
    void report_best_lap(std::int32_t car_id, std::int32_t lap_time_ms) {
        report(telemetry::BroadcastEventType::BestSessionLap, car_id);
        race.frame.broadcast_events.back().lap_time_ms = lap_time_ms;
    }

    [[nodiscard]] bool is_from(std::string_view pool, const Line& line) const {
        return commentary::is_from(pools, pool, line.text);
    }

private:
    Result<> speak(const BoothLine& line) override {
        said.push_back({now(), line.speaker, line.text, std::string(line.variant)});
        // With 50 ms a letter and no fixed part, a line of 40 letters lasts 2 s. When both are
        // zero the end is now, and no frame passes.
        const double end = now() + seconds(line_lasts + letter_lasts * line.text.size());
        run_until(end);
        return {};
    }
    static double seconds(std::chrono::milliseconds time) { return Seconds(time).count(); }

    // Sorted by session time in seconds, so tick() need only look at the first entry.
    std::multimap<double, std::function<void()>> script_;
    CallsStep next_;
    bool is_busy_ = false, interruptible_ = false;
};

}
