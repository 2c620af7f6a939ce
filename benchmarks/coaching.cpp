// Does the corner coach tell the truth? The stand-in's driver makes mistakes that are known, the program gets
// the frames alone, and what is heard is held against what was done.
//     benchmark_coaching [--measure named|wrong] [--scatter F] [--mistakes 204] [--hours 10] [--levels 3]
//                        [--explain 1]  what he did and what the program saw, for every miss and wrong
//                        finding
//                        [--track imola]  in place of Spa; only Assetto Corsa Competizione is there
//                        [--game ams2]    in place of that
// With --laps it takes the simulator's arguments, replays that one drive and prints every line:
//     benchmark_coaching --laps 12 --scatter 0 --plant brakes_early,360,30,4-7 [--game acc] [--log CAUSE]
#include "base/log.h"
#include "base/statistics.h"
#include "base/text.h"
#include "coaching/segments/action_table.h"
#include "loop/cockpit.h"
#include "simulator/acc_track.h"
#include "simulator/circuit.h"
#include "simulator/plan_arguments.h"

#include <cmath>
#include <random>

namespace {

using namespace simulator;
using coaching::LoopAction;
using Line = Cockpit::Line;

void print_counts(std::string_view title, const std::map<std::string, int>& counts) {
    fmt::print("  {}:\n", title);
    for (const auto& [what, count] : counts) fmt::print("    {:4} {}\n", count, what);
}

void add_counts(std::map<std::string, int>& all, const std::map<std::string, int>& more) {
    for (const auto& [what, count] : more) all[what] += count;
}

// `scatter` is set anew by main before each round. `mistakes` ends the naming measure and `hours`
// the measure of wrong findings, so a change to one of them does not alter the length of the
// other.
struct Settings {
    double scatter = 1;
    std::string game = "acc";
    int mistakes = 204, hours = 10, levels = 3;
    bool explain = false;
};

// ---- are mistakes named rightly? --------------------------------------------------------------------------

constexpr int first_faulty_lap = 4, laps_to_name_it = 3;

struct KindRow {
    MistakeKind kind;
    double least, most;
    LoopAction cure;
};
// cause_of uses the value of the enumerator as an index here, so the rows have to stay in the
// order of MistakeKind. measure_naming shuffles a copy for that reason.
constexpr std::array<KindRow, 12> kinds{
    {{MistakeKind::brakes_early, 15, 40, LoopAction::brake_later},
     {MistakeKind::brakes_late, 15, 30, LoopAction::brake_earlier},
     {MistakeKind::holds_brake, 10, 25, LoopAction::release_earlier},
     {MistakeKind::too_slow, 6, 12, LoopAction::carry_speed},
     {MistakeKind::brakes_turning, 0.3, 0.6, LoopAction::brake_before_lock},
     {MistakeKind::lifts_early, 0.6, 1.2, LoopAction::throttle_to_brake},
     {MistakeKind::coasts, 0.6, 1.2, LoopAction::no_coast},
     {MistakeKind::late_throttle, 12, 30, LoopAction::throttle_earlier},
     {MistakeKind::wrong_gear, 1, 1, LoopAction::apex_gear},
     {MistakeKind::early_upshift, 1600, 2200, LoopAction::upshift_later},
     {MistakeKind::wide_apex, 1.5, 3, LoopAction::line_tighter_apex},
     {MistakeKind::off_line, 1.5, 3, LoopAction::line_further_entry}}};

// The key under which the program should report this mistake, in the form that Line::cause()
// gives. The sign of the size picks the side for a car that is off line: 2 expects the advice to
// go left, -2 the advice to go right.
std::string cause_of(const Mistake& mistake) {
    coaching::Advice advice{kinds[static_cast<std::size_t>(mistake.kind)].cure};
    if (mistake.kind == MistakeKind::off_line)
        advice.side = mistake.size > 0 ? coaching::LineSide::left : coaching::LineSide::right;
    return loop_action_key_sided(advice);
}

// Whether it costs enough to matter in that corner. An early shift has to be possible there, too: the car may
// already be faster than that in the gear of the corner.
bool is_worth_naming(const Mistake& mistake) {
    // Both trial laps write here, and each clears it first. The usual lap has to be driven first,
    // so that the passes left over for the shift test are those of the lap with the mistake.
    // Scatter 0 and the same seed make the mistake the one difference between the two times.
    std::vector<Pass> passes;
    const auto seconds = [&](std::vector<Mistake> made) {
        passes.clear();
        return Player({0, std::move(made)}, 1).drive(first_faulty_lap, passes).duration();
    };
    const double usual_s = seconds({});
    if (seconds({mistake}) - usual_s < 0.15) return false;
    constexpr double nearly = 0.95;
    // An early shift of 2000 rpm has to show up as at least 1900 rpm below `shift_rpm`. Where the
    // car left the corner too fast for that, the planted size would not be what the frames show.
    return mistake.kind != MistakeKind::early_upshift
           || shift_rpm - passes[braking_corner_near(mistake.metres)].upshift_rpm >= nearly * mistake.size;
}

// In a corner that has none yet
Mistake draw_mistake(const KindRow& row, const std::vector<Mistake>& others, std::mt19937& chance) {
    // Draws until a corner fits, without a limit: there must be a free corner in which this kind
    // costs at least 0.15 s. The size is drawn again with each corner.
    for (;;) {
        const double metres = braking_corners()[chance() % braking_corners().size()].first_apex_m;
        const double side = row.kind == MistakeKind::off_line && chance() % 2 == 0 ? -1 : 1;
        const Mistake mistake{row.kind, metres,
                              side * std::uniform_real_distribution(row.least, row.most)(chance),
                              first_faulty_lap};
        // Comparing doubles for equality works here because `metres` is copied unchanged from the
        // table of corners, for the earlier mistakes as well.
        if (std::ranges::count(others, metres, &Mistake::metres) == 0 && is_worth_naming(mistake))
            return mistake;
    }
}

// What the coverage log last said of the corner that the driver brakes for
std::string last_status(const Cockpit& cockpit, const std::string& log, std::size_t corner) {
    // Several of the program's corners may belong to one braking corner. Each label keeps its
    // latest status, since later lines overwrite earlier ones, and the label that the log
    // mentioned first is the one reported.
    std::map<std::string, std::string> by_corner;
    std::string first;
    for (const std::string_view line : split(log, '\n')) {
        const std::size_t name = line.find(" corner="), status = line.find(" status=");
        if (line.find("[LOOP] coverage") == std::string_view::npos) continue;
        // The label is all that stands between the two keys, so a name with spaces stays whole.
        // The 8 is the length of " corner=".
        const std::string label(line.substr(name + 8, status - name - 8));
        if (cockpit.braking_corner_of(label) != corner) continue;
        if (first.empty()) first = label;
        by_corner[label] = line.substr(status + 1);
    }
    return first.empty() ? "no such corner" : by_corner[first];
}

// Empty: it was named.
std::string miss_of(const Mistake& mistake, const std::vector<Line>& lines, const Cockpit& cockpit,
                    const std::string& log) {
    // Lines of laps 4 to 7 count. The right cause anywhere among them settles it, even after a
    // wrong one. Otherwise the last wrong cause is reported, and if no line about the corner had a
    // cause, the coverage status says how far the program came.
    const std::size_t corner = braking_corner_near(mistake.metres);
    std::string other;
    for (const Line& line : lines) {
        if (line.about != corner || line.driven_lap < first_faulty_lap
            || line.driven_lap > first_faulty_lap + laps_to_name_it)
            continue;
        if (line.cause() == cause_of(mistake)) return "";
        if (!line.cause().empty()) other = "named " + line.cause();
    }
    return other.empty() ? last_status(cockpit, log, corner) : other;
}

// Advice that would make the mistake worse; empty: there is none
std::string opposite_of(const Mistake& mistake) {
    switch (mistake.kind) {
        case MistakeKind::brakes_early:
            return loop_action_key_sided(coaching::Advice{LoopAction::brake_earlier});
        case MistakeKind::brakes_late:
            return loop_action_key_sided(coaching::Advice{LoopAction::brake_later});
        case MistakeKind::early_upshift:
            return loop_action_key_sided(coaching::Advice{LoopAction::upshift_sooner});
        // The other sign gives the other side: for a size of 2, whose cure is to the left, this is
        // the advice to go right.
        case MistakeKind::off_line: return cause_of({mistake.kind, mistake.metres, -mistake.size});
        default: return "";
    }
}

bool hears_the_opposite(const Mistake& mistake, const std::vector<Line>& lines) {
    return std::ranges::any_of(lines, [&](const Line& line) {
        // Lap 4 itself is left out here, although miss_of counts it, and there is no last lap. The
        // test for an empty cause matters: opposite_of returns an empty string for kinds without
        // an opposite, which would match every line that has no cause.
        return line.about == braking_corner_near(mistake.metres) && line.driven_lap > first_faulty_lap
               && !line.cause().empty() && line.cause() == opposite_of(mistake);
    });
}

void print_pass(const Pass& pass) {
    fmt::print(
        "    lap {}: brake {:.0f} m at {:.2f}, release {:.0f}, throttle {:.0f}, lowest {:.1f} km/h, gear {}, "
        "upshift {:.0f}, entry {:+.1f} m, apex {:+.1f} m, {:.3f} s\n",
        pass.lap, pass.brake_m, pass.pedal, pass.release_m, pass.throttle_m, pass.lowest_speed * 3.6,
        pass.gear, pass.upshift_rpm, pass.entry_right_m, pass.apex_wide_m, pass.seconds);
}

// His passes, what the program made of them, and what it said
void explain(std::size_t corner, const Drive& drive, const std::vector<Line>& lines, const Cockpit& cockpit,
             const std::string& log) {
    for (const Pass& pass : drive.passes())
        if (pass.corner == corner) print_pass(pass);
    for (const std::string_view line : split(log, '\n'))
        for (const std::string_view name : {"[CAUSE] ", "[LOOP] coverage "}) {
            const std::size_t from = line.find(name);
            if (from == std::string_view::npos) continue;
            // The two kinds of log line keep the corner under different keys: "[CAUSE]" between "
            // segment=" and " delta=", coverage between " corner=" and " status=". The first two
            // characters of the tag are enough to tell them apart.
            const std::string_view key = name.starts_with("[C") ? " segment=" : " corner=";
            const std::size_t label = line.find(key) + key.size();
            const std::size_t end = line.find(name.starts_with("[C") ? " delta=" : " status=");
            if (cockpit.braking_corner_of(std::string(line.substr(label, end - label))) == corner)
                fmt::print("    {}\n", line.substr(from));
        }
    for (const Line& line : lines)
        if (line.about == corner)
            fmt::print("    lap {} {:.0f} m \"{}\" {}\n", line.driven_lap, line.distance, line.text,
                       line.evidence);
}

// Plants three mistakes in each drive, replays it through the cockpit and looks for each of them
// in what was said. The kinds come round in shuffled dozens, so 204 mistakes are 68 drives with 17
// of each kind.
void measure_naming(const Settings& settings) {
    constexpr int to_a_drive = 3;
    std::mt19937 chance(1);
    std::map<std::string, int> made, named, misses, opposites, unheard;
    std::optional<Cockpit> cockpit;
    std::array order = kinds;
    // The count is rounded up to whole drives: 10 mistakes asked for give drives 0 to 3, and so 12
    // mistakes.
    for (int drive = 0; drive * to_a_drive < settings.mistakes; ++drive) {
        if (drive % 2 == 0) cockpit.emplace(settings.levels);  // every other drive finds an earlier session
        Habits habits{settings.scatter};
        for (int i = 0; i < to_a_drive; ++i) {
            const std::size_t turn = static_cast<std::size_t>(drive * to_a_drive + i) % kinds.size();
            // Twelve kinds at three to a drive make turn 0 fall on the first mistake of every
            // fourth drive. The order therefore does not change within a drive, and its three
            // mistakes are of three different kinds.
            if (turn == 0) std::ranges::shuffle(order, chance);
            habits.mistakes.push_back(draw_mistake(order[turn], habits.mistakes, chance));
        }
        // Has to exist before the replay, because miss_of and explain read the program's reasons
        // from it. A new one for each drive keeps the lines of the earlier session out.
        const LogCapture log;
        LockStep game(settings.game, practice(first_faulty_lap + laps_to_name_it,
                                              static_cast<std::uint32_t>(drive + 1), habits));
        const std::vector<Line> lines = cockpit->replay(game);
        // Emptied as it is read: the cockpit lives on into the next drive, and its counts would
        // otherwise be added twice.
        add_counts(unheard, std::exchange(cockpit->unheard, {}));
        for (const Mistake& mistake : habits.mistakes) {
            const std::string kind(name_of(mistake.kind)),
                miss = miss_of(mistake, lines, *cockpit, log.text());
            // Adding a bool also enters a 0 for groups without a hit, so the table below shows
            // them with 0 %. `made` holds counts of at least 1, so its division is never by zero.
            for (const std::string& group : {kind, std::string("all")}) {
                ++made[group];
                named[group] += miss.empty();
            }
            if (hears_the_opposite(mistake, lines)) ++opposites[kind];
            if (miss.empty()) continue;
            ++misses[fmt::format("{} at {} m: {}", kind, mistake.metres, miss)];
            if (!settings.explain) continue;
            fmt::print("drive {}: {} {:.1f} at {} m: {}\n", drive, kind, mistake.size, mistake.metres, miss);
            // The arguments with which print_drive repeats this drive alone. The sizes are rounded
            // to two places, and the repeat starts with a new cockpit, so for an odd drive number
            // it lacks the earlier session that was there in the measurement.
            fmt::print("    --laps {} --seed {} --scatter {}", first_faulty_lap + laps_to_name_it, drive + 1,
                       settings.scatter);
            for (const Mistake& each : habits.mistakes)
                fmt::print(" --plant {},{},{:.2f},{}", name_of(each.kind), each.metres, each.size,
                           each.first_lap);
            fmt::print("\n");
            explain(braking_corner_near(mistake.metres), game.drive, lines, *cockpit, log.text());
        }
    }
    fmt::print("Named rightly, scatter {}, levels 1 to {}\n", settings.scatter, settings.levels);
    for (const auto& [kind, count] : made)
        fmt::print("  {:15} {:3} of {:3}  {:3.0f} %\n", kind, named[kind], count,
                   100.0 * named[kind] / count);
    print_counts("misses", misses);
    print_counts("told to do even more of it", opposites);
    print_counts("lines that were not heard", unheard);
}

// ---- is anything found where nothing is? ------------------------------------------------------------------

struct Difference {
    double size = 0, threshold = 0;  // of the pass, the way that the advice says; and of its rule
};

// None: a fault of technique, of which this driver makes none. What only follows from the speed that he came
// with is no difference.
std::optional<Difference> difference_behind(std::string_view cause, const Pass& last, const Pass& fastest) {
    // Each size is positive when the last pass differs from the fastest in the way that the advice
    // complains of. The entry is measured to the right, so "further left" takes it as it is and
    // "further right" turns the sign.
    const double entry_m = last.entry_right_m - fastest.entry_right_m,
                 apex_m = last.apex_wide_m - fastest.apex_wide_m;
    // Where he braked against where his own speed made it due. If the last pass braked 10 m before
    // its due point and the fastest 5 m after its own, these are -10 and 5, and "brake_later" gets
    // a size of 15 m.
    const auto late_m = [](const Pass& pass) { return pass.brake_m - pass.due.brake_m; };
    const auto slow_kmh = [](const Pass& pass) { return (pass.due.lowest_speed - pass.lowest_speed) * 3.6; };
    const auto high_gears = [](const Pass& pass) { return pass.gear - pass.due.gear; };
    const std::map<std::string_view, Difference> by_cause{
        {"brake_later", {late_m(fastest) - late_m(last), 10}},
        {"brake_earlier", {late_m(last) - late_m(fastest), 10}},
        {"release_earlier", {last.release_m - fastest.release_m, 5}},
        {"throttle_earlier", {last.throttle_m - fastest.throttle_m, 5}},
        {"carry_speed", {slow_kmh(last) - slow_kmh(fastest), 3}},
        {"apex_gear", {std::fabs(high_gears(last) - high_gears(fastest)), 1}},
        {"upshift_later", {fastest.upshift_rpm - last.upshift_rpm, 1500}},
        {"line_tighter_apex", {apex_m, 1}},
        {"line_further_apex_left", {-apex_m, 1}},  // either is said only on the inside
        {"line_further_apex_right", {-apex_m, 1}},
        {"line_further_entry_left", {entry_m, 1}},
        {"line_further_entry_right", {-entry_m, 1}}};
    // The key is what follows the last dot. Without a dot, rfind gives npos, which wraps to 0 when
    // 1 is added, and the whole cause is looked up.
    const auto found = by_cause.find(cause.substr(cause.rfind('.') + 1));
    return found == by_cause.end() ? std::nullopt : std::optional(found->second);
}

// The space in front keeps "brake_m" from matching inside "reference_brake_m", so a value at the
// very start of the evidence is not found. The 2 skips that space and the equals sign; stod then
// stops at the first character that is no part of the number.
std::optional<double> value_of(std::string_view name, const Line& line) {
    const std::size_t from = line.evidence.find(fmt::format(" {}=", name));
    return from == std::string::npos ? std::nullopt
                                     : std::optional(std::stod(line.evidence.substr(from + name.size() + 2)));
}

// Where the program's lap begins in the stand-in's
double metres_behind_line() {
    return driven_track() == Track::imola ? 0 : (1 - acc_spa.line) * circuit().length();
}

// How long the pass took in the corner as the program cuts it, where the line says so. The stand-in's corners
// may hold two of them, and the best pass of both need not be the best of each.
double seconds_in_corner(const Pass& pass, const Line& line) {
    const auto start_m = value_of("start_m", line), end_m = value_of("end_m", line);
    if (!start_m || !end_m) return pass.seconds;
    // The clock is read by whole metres, rounded down, and a place beyond its end takes the last
    // entry.
    const auto time_at = [&](double metres) {
        return (*pass.clock)[std::min(static_cast<std::size_t>(metres + metres_behind_line()),
                                      pass.clock->size() - 1)];
    };
    return time_at(*end_m) - time_at(*start_m);
}

// How much sooner the best pass was on the throttle that the program held this one against
std::optional<double> sooner_on_throttle(const std::string& log, const Line& line, int lap) {
    // Takes the first cause line of that lap and corner. " throttle_pickup=12.0 (reference 7.5"
    // gives 4.5: the reference was on the throttle 4.5 m sooner. A negative result means that it
    // was later.
    constexpr std::string_view event = " throttle_pickup=", reference = "(reference ";
    for (const std::string_view told : split(log, '\n')) {
        const std::size_t from = told.find(event);
        if (from == std::string_view::npos
            || told.find(fmt::format("[CAUSE] lap={} ", lap)) == std::string_view::npos
            || told.find(fmt::format(" segment={} delta=", line.corner)) == std::string_view::npos)
            continue;
        const auto figure = [&](std::size_t at) { return std::stod(std::string(told.substr(at))); };
        return figure(from + event.size()) - figure(told.find(reference, from) + reference.size());
    }
    return std::nullopt;
}

std::optional<double> spoken_figure(const Line& line) {
    // The search starts behind as many characters as the corner's name has, since a digit in the
    // name is not the figure. This relies on the text beginning with that name.
    const std::size_t digit = line.text.find_first_of("0123456789", line.corner.size());
    return digit == std::string::npos ? std::nullopt : std::optional(std::stod(line.text.substr(digit)));
}

// A feedback line says by its words alone which way it went.
bool is_blame(const Line& line) {
    // Only the verdict, which is the text up to the first full stop, is searched. One of these
    // words anywhere in it makes the line praise; a new wording for success has to contain one of
    // them, or judge takes it for blame.
    constexpr std::array praise{"tenth", "second", "sorted", "solved", "yours now"};
    const std::string verdict = line.text.substr(0, line.text.find('.'));
    return std::ranges::none_of(praise,
                                [&](const char* word) { return verdict.find(word) != std::string::npos; });
}

// Sorts what was said into right and wrong by comparing the driver's real passes. A finding is
// right if his last pass through the corner did differ from the fastest one in the way that the
// cause names.
struct Findings {
    std::map<std::string, int> wrong, right, unheard;
    std::vector<double> errors;  // of the figures that were spoken
    bool explain = false;

    // `earlier`: the driver's passes before this drive
    void judge(const Line& line, const Drive& drive, std::vector<Pass> earlier, const std::string& log) {
        const bool is_worse = line.is("loop_feedback") && is_blame(line);
        // Advice is judged, and feedback that says it got worse. Other lines claim no fault and
        // count neither way.
        if ((!line.is("loop_action") && !is_worse) || line.cause() == "apex_gear_call") return;
        // A line without a corner gets a number that no pass has. It is left with no passes to
        // compare and counts as wrong. The test of `line.about` below also keeps that number from
        // being used as an index.
        const std::size_t corner = line.about.value_or(braking_corners().size());
        // Said beyond the apex on lap 5, a line can already be about the pass of lap 5; said
        // before it, about lap 4 at the latest. The bool adds that one lap to the limit.
        const bool is_behind = line.about && !is_ahead(line, braking_corners()[corner]);
        for (const Pass& pass : drive.passes())
            if (pass.lap >= 1 && pass.lap < line.driven_lap + is_behind) earlier.push_back(pass);
        // Earlier drives come first and this drive's passes were appended in order, and erasing
        // keeps that order. So `earlier.back()` is the last pass before the line was spoken, on
        // which the rest of this method relies.
        std::erase_if(earlier, [&](const Pass& pass) { return pass.corner != corner; });
        const auto seconds = [&](const Pass& pass) { return seconds_in_corner(pass, line); };
        Pass fastest = earlier.empty() ? Pass() : std::ranges::min(earlier, {}, seconds);
        const bool is_from_last_time = line.evidence.find("source=last session") != std::string::npos;
        // The program cannot tell some passes from the fastest. It says where the one that it took braked,
        // and how much sooner it was on the throttle.
        if (!earlier.empty()) {
            constexpr double alike_s = 0.02;
            const double slowest_s = seconds(fastest) + alike_s;
            // The throttle figure is looked up in the log of this drive, by the lap of the last
            // pass. A line from the last session has its evidence in another drive, so it does
            // without.
            const auto brake_m = value_of("reference_brake_m", line),
                       sooner_m = is_from_last_time ? std::nullopt
                                                    : sooner_on_throttle(log, line, earlier.back().lap);
            const double last_throttle_m = earlier.back().throttle_m;
            const auto off_m = [&](const Pass& pass) {
                return (brake_m ? std::fabs(pass.brake_m - *brake_m - metres_behind_line()) : 0)
                       + (sooner_m ? std::fabs(last_throttle_m - *sooner_m - pass.throttle_m) : 0);
            };
            // False sorts before true: passes within 0.02 s of the fastest come first, among them
            // the one nearest to the braking point and throttle that the program told, and then
            // the quicker one. Where the program told neither, the distance is 0 for all and time
            // alone decides.
            fastest = std::ranges::min(earlier, {}, [&](const Pass& pass) {
                return std::tuple(seconds(pass) > slowest_s, off_m(pass), seconds(pass));
            });
        }
        const auto behind =
            earlier.empty() ? std::nullopt : difference_behind(line.cause(), earlier.back(), fastest);
        const Difference difference = behind.value_or(Difference());
        // Half of the rule's threshold is enough to be right: 5 m for "brake_later", 750 rpm for
        // "upshift_later". A cause that difference_behind does not know is wrong.
        const bool is_true = behind && difference.size >= difference.threshold / 2;
        if (explain && !is_true) {
            fmt::print("lap {} {:.0f} m \"{}\" {}\n", line.driven_lap, line.distance, line.text,
                       line.evidence);
            print_pass(fastest);
            for (const Pass& pass : earlier) print_pass(pass);
            for (const std::string_view told : split(log, '\n'))
                if (told.find(fmt::format(" segment={} delta=", line.corner)) != std::string_view::npos)
                    fmt::print("    {}\n", told);
        }
        ++(is_true ? right : wrong)[line.cause() + (is_from_last_time ? " (from the last session)" : "")];
        // The error is taken from true advice alone. A figure in a wrong finding has no real
        // difference to be held against, and feedback is not measured here.
        if (const auto figure = spoken_figure(line); figure && is_true && !is_worse)
            errors.push_back(std::fabs(*figure - difference.size));
    }
    static bool is_ahead(const Line& line, const BrakingCorner& corner) {
        return line.distance < corner.first_apex_m;
    }
};

int sum_of(const std::map<std::string, int>& counts) {
    int sum = 0;
    for (const auto& [what, count] : counts) sum += count;
    return sum;
}

// Lets a driver without planted faults, but for one slow way out, drive until the hours are full,
// and judges what is said about the other corners. The last drive is finished, so the hours driven
// may exceed those asked for; the rates use the real sum.
void measure_wrong_findings(const Settings& settings) {
    constexpr int laps = 12;  // half an hour
    constexpr double late_m = 50;
    Findings findings{.explain = settings.explain};
    std::optional<Cockpit> cockpit;
    std::vector<Pass> earlier;
    double hours = 0;
    for (std::uint32_t drive = 0; hours < settings.hours; ++drive) {
        // Cockpit and passes are renewed together. They have to cover the same drives, or judge
        // would compare with passes that the program does not know, or miss the ones that it does.
        if (drive % 2 == 0) {
            cockpit.emplace(settings.levels);
            earlier.clear();
        }
        // He comes slowly out of one corner for a while. The next ones are not to blame for that.
        const std::size_t slow = drive % braking_corners().size();
        const Mistake way_out{MistakeKind::late_throttle, braking_corners()[slow].first_apex_m, late_m, 4, 9};
        const LogCapture log;
        LockStep game(settings.game, practice(laps, 1000 + drive, {settings.scatter, {way_out}}));
        for (const Line& line : cockpit->replay(game))
            if (line.about != slow) findings.judge(line, game.drive, earlier, log.text());
        add_counts(findings.unheard, std::exchange(cockpit->unheard, {}));
        // Must come after the judging: judge adds the passes of the current drive itself, and only
        // those before the line. Added earlier, they would count twice and let it see laps that
        // were still to come.
        std::ranges::copy_if(game.drive.passes(), std::back_inserter(earlier),
                             [](const Pass& pass) { return pass.lap >= 1 && pass.lap <= laps; });
        hours += game.drive.end() / 3600;
    }
    fmt::print(
        "Wrong findings, scatter {}, levels 1 to {}: {:.1f} an hour in {:.1f} hours; true ones {:.1f} an "
        "hour\n",
        settings.scatter, settings.levels, sum_of(findings.wrong) / hours, hours,
        sum_of(findings.right) / hours);
    print_counts("wrong", findings.wrong);
    print_counts("true", findings.right);
    print_counts("lines that were not heard", findings.unheard);
    // The largest error needs at least one element, so it is asked for only once the median has
    // given a value.
    if (const auto error = median(findings.errors))
        fmt::print("  error of the spoken figures: median {:.1f}, largest {:.1f}\n", *error,
                   std::ranges::max(findings.errors));
}

// ---- one drive --------------------------------------------------------------------------------------------

void print_drive(Arguments& arguments, int levels) {
    const Plan plan = plan_from(arguments, practice(1, 1, {}));
    const std::string id = arguments.text("--game", "acc"), wanted = arguments.text("--log", "");
    arguments.done();
    Cockpit cockpit(levels);
    LockStep game(id, plan);
    const LogCapture log;
    for (const Line& line : cockpit.replay(game))
        fmt::print("lap {:2} {:4.0f} m  {}\n                 [{}] {}\n", line.driven_lap, line.distance,
                   line.text, line.category, line.evidence);
    const auto foci = cockpit.store.lock()->rows<std::string>(
        "SELECT corner_name || ' ' || cause_kind || ' ' || outcome FROM coaching_focus_outcomes");
    for (const std::string& focus : foci.value()) fmt::print("focus: {}\n", focus);
    print_counts("lines that were not heard", cockpit.unheard);
    // Kept in a variable because the lines are views into it. A temporary inside the loop's header
    // could be gone before the first line is printed.
    const std::string text = log.text();
    for (const std::string_view line : split(text, '\n'))
        if (!wanted.empty() && line.find(wanted) != std::string_view::npos) fmt::print("{}\n", line);
}

}

// The track is chosen before all else, as the corners and the circuit are asked for later without
// naming one. With --laps a single drive is printed and nothing is measured.
int main(int count, char** words) {
    Arguments arguments({words, static_cast<std::size_t>(count)});
    drive_at(arguments.text("--track", "spa"));
    Settings settings;
    settings.levels = arguments.number("--levels", settings.levels);
    if (arguments.has("--laps")) {
        print_drive(arguments, settings.levels);
        return 0;
    }
    // Without --scatter both measures run twice, for a driver with scatter 1 and one with scatter
    // 2.
    const std::vector scatters =
        arguments.has("--scatter") ? std::vector{arguments.number("--scatter", 1.0)} : std::vector{1.0, 2.0};
    const std::string measure = arguments.text("--measure", "");
    settings.game = arguments.text("--game", settings.game);
    settings.mistakes = arguments.number("--mistakes", settings.mistakes);
    settings.hours = arguments.number("--hours", settings.hours);
    settings.explain = arguments.number("--explain", 0) != 0;
    arguments.done();
    for (const double scatter : scatters) {
        settings.scatter = scatter;
        // Each test excludes the other measure's name, so without --measure both of them run.
        if (measure != "wrong") measure_naming(settings);
        if (measure != "named") measure_wrong_findings(settings);
    }
}
