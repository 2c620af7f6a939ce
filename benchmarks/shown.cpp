// What do the overlays show? Drives any stand-in through its reader, the driving step and the feeds, and
// prints the Leaderboard at certain moments with the truth beside it.
//     benchmark_shown --game acc --kind race --cars 20 --laps 5 --at 30 --at 200,driver_bar,fuel ...
//     [--every 20,driver_bar]  [--watch 3, the car in the picture]  [--rain 300,3, from then on]
//     [--track spa]
// A moment may name further feeds, which are printed as a stream page gets them, and below that as their
// overlay's window does, where that differs.
#include "base/log.h"
#include "base/text.h"
#include "driving/step_in_store.h"
#include "overlays/builder_bench.h"
#include "overlays/feeds/standings.h"
#include "simulator/circuit.h"
#include "simulator/plan_arguments.h"
#include "simulator/truth.h"
#include "telemetry/stand_in/lock_step.h"

#include <fmt/format.h>

#include <cmath>

namespace {

using namespace simulator;

struct Look {
    double at = 0;  // s
    std::vector<std::string> feeds;
};
// A part that reads as a number is the time, any other is a feed: "200,driver_bar,fuel" gives 200
// s and two feeds. Of several numbers the last one counts, and without one the time stays 0.
Look look_from(const std::string& text) {
    Look look;
    for (const std::string_view part : split(text, ','))
        if (const auto at = number_from<double>(part))
            look.at = *at;
        else
            look.feeds.emplace_back(part);
    return look;
}

// Laps as one number, so that cars on different laps compare directly: 3 laps and a quarter are
// 3.25.
double progress(const CarState& car) { return car.completed_laps + car.lap_fraction; }

// How long ago the leader was where the car is now; whoever has finished keeps his time.
double behind_leader(const Drive& drive, const Moment& now, std::size_t leader, std::size_t car) {
    const CarState &own = now.cars[car], &first = now.cars[leader];
    if (own.has_finished) return own.finish_time - first.finish_time;
    // Halves the span between the start and now, relying on the leader's progress never falling.
    // `to` stays on the side where he has already reached this car's place, `from` on the side
    // where he hasn't. After 24 halvings an hour has shrunk to 0.0002 s.
    double from = 0, to = now.time;
    for (int step = 0; step < 24; ++step) {
        const double middle = (from + to) / 2;
        (progress(drive.at(middle).cars[leader]) < progress(own) ? from : to) = middle;
    }
    return now.time - to;
}

// Milliseconds to seconds with one decimal: 1,234 becomes "1.2", and a missing value "-".
std::string text_of(const std::optional<std::int32_t>& ms) {
    return ms ? fmt::format("{:.1f}", *ms / 1000.0) : "-";
}

void print_tower(const Drive& drive, const Moment& now, const overlays::TimingTowerData& tower) {
    // Gives an index and not the car, as driver_of needs the index too. Each position from 1 to
    // the number of cars has to occur, because a missing one would yield an index past the end.
    const auto at = [&](int position) {
        return static_cast<std::size_t>(std::ranges::find(now.cars, position, &CarState::position)
                                        - now.cars.begin());
    };
    double ahead = 0;
    for (int position = 1; position <= std::ssize(now.cars); ++position) {
        const std::size_t car = at(position);
        const CarState& state = now.cars[car];
        const bool is_race = now.kind == Kind::race && now.has_started;
        // Outside a running race the order doesn't come from distance, so the gaps are printed as
        // 0.
        const double behind = is_race ? behind_leader(drive, now, at(1), car) : 0;
        // Only whole laps count: 5.10 against 3.95 is 1.15 and so one lap down, while a difference
        // of 0.9 is none.
        const int laps = static_cast<int>(std::floor(progress(now.cars[at(1)]) - progress(state)));
        // The truth stands left of the bar, what the tower claims to its right. The second gap,
        // behind - ahead, is the one to the car in front.
        fmt::print("  {:2} {:10} lap {:2}+{:.2f} {:6.1f} {:6.1f} {}{}{}", position,
                   driver_of(static_cast<int>(car)).last_name, state.completed_laps, state.lap_fraction,
                   behind, behind - ahead, laps > 0 ? fmt::format("{} down ", laps) : "",
                   state.has_finished ? "home " : "", state.place == Place::track ? "" : "in pits ");
        ahead = behind;
        // The roster goes first where there is one. Rows are matched by their place in the list
        // and print their own position, so a wrong order shows. A list shorter than the field
        // leaves the right side empty.
        const auto& rows = tower.roster ? *tower.roster : tower.entries;
        if (position <= std::ssize(rows)) {
            const overlays::TimingTowerEntry& row = rows[static_cast<std::size_t>(position - 1)];
            fmt::print("| {:2} {:18} {:>6} {:>6} {} {}{}{}{}last {} best {}", row.position, row.name,
                       text_of(row.delta_to_leader_ms), text_of(row.gap_ms),
                       row.laps_behind ? fmt::format("{} laps", *row.laps_behind) : "",
                       row.pit == 1 ? "PIT " : "", row.focused ? "focused " : "",
                       row.stopped ? "STOPPED " : "", row.blue_flag ? "BLUE " : "", row.last_lap,
                       row.best_lap);
        }
        fmt::print("\n");
    }
}

// What the windows got last of each feed that is cut down for them
std::map<std::string, std::string, std::less<>> drawn_feeds(const std::vector<std::string>& sent) {
    std::map<std::string, std::string, std::less<>> feeds;
    for (const std::string& message : sent) {  // "fuel overlay-data-update {...}"
        // Only the first two spaces separate, as the JSON may contain more. In the example the
        // event starts at 5 and the JSON at 25, which makes a name of 19 characters.
        const std::size_t event = message.find(' ') + 1, json = message.find(' ', event) + 1;
        const std::string name = message.substr(event, json - 1 - event), text = message.substr(json);
        // An event that belongs to one feed carries that feed's JSON directly; any other carries a
        // map from feed names to JSON. In both cases a later message replaces an earlier one, so
        // the newest stays.
        const auto alone = std::ranges::find(overlays::feed_table(), name, &overlays::Feed::own_event);
        if (alone != overlays::feed_table().end()) {
            feeds.insert_or_assign(std::string(alone->name), text);
            continue;
        }
        const auto several = from_json<std::map<std::string, JsonText>>(text).value();
        for (const auto& [feed, value] : several) feeds.insert_or_assign(feed, value.text);
    }
    // A feed that is drawn from the same JSON as the stream's isn't cut down, so there is nothing
    // to print twice.
    for (const overlays::Feed& feed : overlays::feed_table())
        if (feed.drawn == feed.json) feeds.erase(std::string(feed.name));
    return feeds;
}

}

int main(int count, char** words) {
    Arguments arguments({words, static_cast<std::size_t>(count)});
    const std::string id = arguments.text("--game", "acc");
    // Each round has to use up one "--at", as the loop ends only when none is left.
    std::vector<Look> looks;
    while (arguments.has("--at")) looks.push_back(look_from(arguments.text("--at", "")));
    const Look every = look_from(arguments.text("--every", "0"));
    const int watched = arguments.number("--watch", -1);
    // The default of 1e9 s lies beyond any drive, so the rain stays as planned. "300,3" sets it to
    // 3 from 300 s on.
    const std::string rain = arguments.text("--rain", "1e9,0");
    const double rain_from = number_from<double>(split(rain, ',').front()).value();
    const double rain_then = number_from<double>(split(rain, ',').back()).value();
    const double tick_s = arguments.number("--tick", 0.033);
    const std::string track = arguments.text("--track", "spa");
    const Plan plan = plan_from(arguments, {.laps = 5});
    arguments.done();

    const LogCapture log;
    drive_at(track);
    LockStep game(id, plan, track);
    // "--every 20" adds looks at 20, 40, 60 s and so on, until a minute past the end of the drive,
    // so that what follows the flag is shown too.
    if (every.at > 0)
        for (double at = every.at; at < game.drive.end() + 60; at += every.at)
            looks.push_back({at, every.feeds});
    // Time only moves forward below, so an earlier look that came late in the list would print the
    // wrong moment.
    std::ranges::sort(looks, {}, &Look::at);
    game.options.spectator_mode = watched >= 0;
    // Everything that departs from the plan goes in here, because the printed truth is taken from
    // this function as well. Changing the game elsewhere would make the two disagree.
    game.moment_at = [&](double at) {
        Moment moment = game.drive.at(at);
        moment.is_watched = watched >= 0;
        if (watched >= 0) moment.player = watched;
        if (at >= rain_from) moment.choices.rain = rain_then;
        return moment;
    };
    StepInStore driving;
    driving.config->coaching.enabled = false;
    driving.config->telemetry.spectator_mode = watched >= 0;
    driving.game = game.kind;
    driving.phase.reset();
    overlays::BuilderBench bench;
    bool looks_now = false;
    bench.hooks.stream_listens = [&] { return looks_now; };
    std::vector<const overlays::Overlay*> all_overlays;
    for (const overlays::Overlay& overlay : overlays::catalogue()) all_overlays.push_back(&overlay);
    if (!game.connect()) return 1;
    for (const Look& look : looks) {
        // Stops at the first tick that reaches the look: with ticks of 0.033 s, 30 s is printed at
        // 30.03. A second look at the same time runs no tick and prints the same data again.
        while (game.time < look.at) {
            game.go_on(tick_s);
            driving.clock.advance(std::chrono::duration_cast<std::chrono::nanoseconds>(Seconds(tick_s)));
            // These two games send their telemetry as UDP packets, so a short pause leaves time
            // for them to be received before the frame is read.
            if (game.kind == names::GameKind::F1 || game.kind == names::GameKind::Forza)
                std::this_thread::sleep_for(std::chrono::microseconds(300));
            const auto frame = telemetry::telemetry_read_frame(*game.active, game.clock.now());
            // Without a frame this tick neither drives nor builds, though both clocks have moved
            // on.
            if (!frame) continue;
            telemetry::FrameTick tick = driving.next_tick(*frame);
            driving.run(tick);
            // The bench has a state of its own, so the results of the step are carried over after
            // it has run and before the overlays are built from them.
            bench.state.driving.set(*driving.coaching_state.driving.get());
            bench.state.live_track.set(*driving.coaching_state.live_track.get());
            bench.state.fuel.set(*driving.coaching_state.fuel.get());
            // The stream listens only for the last two ticks before a look, which spares building
            // its feeds all the way there.
            looks_now = game.time >= look.at - 2 * tick_s;
            constexpr double windows_hear_within = 1;  // s
            const bool are_open = !look.feeds.empty() && game.time >= look.at - windows_hear_within;
            // Windows are open for the last second only, and only if the look names feeds. Until
            // then the sent messages are cleared, so that drawn_feeds later sees nothing older
            // than that second.
            bench.visible.set(are_open ? all_overlays : std::vector<const overlays::Overlay*>());
            if (!are_open) bench.sent.clear();
            bench.builder.build_overlay_data(tick);
        }
        // Taken at the time the game has really reached, not at the one asked for, so that truth
        // and overlay belong to the same tick.
        const Moment now = game.moment_at(game.time);
        fmt::print("---- {} at {:.1f} s, {:.0f} s left{}{}\n", id, game.time, now.time_left,
                   now.has_started ? "" : ", before the start", now.is_over ? ", behind the flag" : "");
        fmt::print("  {}\n", truth_of(now));
        if (bench.streamed.empty()) {
            fmt::print("  nothing is sent\n");
            continue;
        }
        const auto feeds = from_json<std::map<std::string, JsonText>>(bench.streamed).value();
        // The tower may be null; an empty one then stands in, and the truth is printed alone.
        const auto tower =
            from_json<std::optional<overlays::TimingTowerData>>(feeds.at("timing_tower").text).value();
        print_tower(game.drive, now, tower.value_or(overlays::TimingTowerData{}));
        const auto drawn = drawn_feeds(bench.sent);
        for (const std::string& name : look.feeds)
            for (const auto& [feed, json] : feeds) {
                // "all" leaves out feeds of 2,000 bytes or more, which would bury the others. Such
                // a feed still appears when it is named itself.
                if (name == "all" ? json.text.size() >= 2000 : feed != name) continue;
                fmt::print("  {}: {}\n", feed, json.text);
                // Found only for feeds that are cut down for windows and were sent within that
                // last second.
                if (const auto in_window = drawn.find(feed); in_window != drawn.end())
                    fmt::print("  {} in its window: {}\n", feed, in_window->second);
            }
    }
}
