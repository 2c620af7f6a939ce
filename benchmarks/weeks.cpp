// Does a driver still believe the coach after some weeks? One driver, evening after evening on one store,
// each a start of the program of its own. He corrects a part of a fault when he is told, and by the next
// evening a part of that is forgotten. Every line is printed with what was true, and in the end what all of
// them were worth.
//     tools/isolated build/release/benchmark_weeks [--driver learner] [--evenings 16] [--game lmu]
// A table has the drivers at the end of this file; without one it takes them all, which lasts some minutes.
// Several that run side by side without tools/isolated read each other's game.
#include "ai_coach/answers/session_facts.h"
#include "ai_coach/answers/spoken_answers.h"
#include "base/numbers.h"
#include "base/record/json.h"
#include "base/statistics.h"
#include "base/text.h"
#include "coaching/segments/action_table.h"
#include "database/coaching/consistency.h"
#include "database/driving/session_history.h"
#include "database/reports/delta_trace.h"
#include "loop/cockpit.h"
#include "setups/issues/findings.h"
#include "simulator/arguments.h"
#include "simulator/circuit.h"
#include "simulator/mishaps.h"
#include "simulator/truth.h"

#include <sys/wait.h>
#include <unistd.h>

#include <cmath>
#include <fstream>
#include <random>
#include <ranges>
#include <set>

namespace {

using namespace simulator;
using coaching::LoopAction;
using Line = Cockpit::Line;
using ai_coach::VoiceCommand;

// ---- what is kept from one evening to the next ------------------------------------------------------------

struct Fault {
    MistakeKind kind = MistakeKind::brakes_early;
    // Place on the track, in metres from the start. It also serves as the fault's identity:
    // changes and names are matched by this exact number, so two faults on one track must not
    // share it.
    double metres = 0;
    double at_first = 0;  // its size when nobody had told him yet
    double often = 1;     // the share of his laps that has it
    // Left out of the lists at the end of the file, it starts at at_first: {brakes_early, 360, 30,
    // 0.8} begins with size 30.
    double size = at_first;
    // Evenings
    int there = 0, named = 0, gone = 0, left_alone = 0;
};
// A Month goes from one evening to the next as JSON, and this list decides what is written. A
// field that is missing here would be back at its default the next evening.
constexpr auto description(Of<Fault>) {
    return record("Fault", field<&Fault::kind>(), field<&Fault::metres>(), field<&Fault::at_first>(),
                  field<&Fault::often>(), field<&Fault::size>(), field<&Fault::there>(),
                  field<&Fault::named>(), field<&Fault::gone>(), field<&Fault::left_alone>());
}

struct Visit {
    std::string track, car;
    bool is_race = false, is_wet = false;
    double pace = 0;  // s, of a lap on which he makes all his faults and nothing else happens
    std::vector<double> laps;

    // Only visits alike in all four can be compared by pace: rain, a race or another car changes
    // the lap time by itself.
    [[nodiscard]] bool is_like(const Visit& other) const {
        return track == other.track && car == other.car && is_race == other.is_race && is_wet == other.is_wet;
    }
};
constexpr auto description(Of<Visit>) {
    return record("Visit", field<&Visit::track>(), field<&Visit::car>(), field<&Visit::is_race>(),
                  field<&Visit::is_wet>(), field<&Visit::pace>(), field<&Visit::laps>());
}

struct Claims {
    int made = 0, wrong = 0;
};
constexpr auto description(Of<Claims>) {
    return record("Claims", field<&Claims::made>(), field<&Claims::wrong>());
}

// What the evenings have in common apart from the databases. The process of an evening fills its
// own copy and writes it to a file, from which the parent takes it over.
struct Month {
    std::map<std::string, std::vector<Fault>> faults;  // by track
    std::vector<Visit> visits;
    std::map<std::string, Claims> claims;  // by what they are about
    std::vector<std::string> solved;       // corners of which he was told so
    std::vector<std::string> too_often;    // sentences
    int lines = 0;
};
constexpr auto description(Of<Month>) {
    return record("Month", field<&Month::faults>(), field<&Month::visits>(), field<&Month::claims>(),
                  field<&Month::solved>(), field<&Month::too_often>(), field<&Month::lines>());
}

// ---- the driver -------------------------------------------------------------------------------------------

struct Character {
    // With both at 0.4, a fault of 30 is 18 after he is told once, and the night brings back 0.4
    // of the missing 12: he comes with 22.8 the next time.
    double learns = 0.4;   // the part of a fault that he corrects when he is told of it
    double forgets = 0.4;  // the part of that which is back the next evening
    bool has_keys = false;
    bool has_strong_car = false;
    bool spins = false;  // about twice a lap
};

// Pairs of a fault and an advice that helps against it. One fault may have several cures, such as
// carry_speed and release_earlier for too_slow, and one advice may cure several faults. A pair
// that is not in the table counts as advice about something else.
bool cures(LoopAction advice, MistakeKind kind) {
    using enum LoopAction;
    constexpr std::array rows{std::pair(MistakeKind::brakes_early, brake_later),
                              std::pair(MistakeKind::brakes_late, brake_earlier),
                              std::pair(MistakeKind::holds_brake, release_earlier),
                              std::pair(MistakeKind::too_slow, carry_speed),
                              std::pair(MistakeKind::too_slow, release_earlier),
                              std::pair(MistakeKind::lifts_early, throttle_to_brake),
                              std::pair(MistakeKind::coasts, no_coast),
                              std::pair(MistakeKind::coasts, throttle_earlier),
                              std::pair(MistakeKind::coasts, pick_a_pedal),
                              std::pair(MistakeKind::late_throttle, throttle_earlier),
                              std::pair(MistakeKind::late_throttle, no_coast)};
    return std::ranges::count(rows, std::pair(kind, advice)) > 0;
}

// On one evening
class Learner {
public:
    // faults_ refers to the month's own list, so what he learns is still there on later evenings.
    // as_he_came_ is a copy from the start of this one; the laps before a correction are built
    // from it, and sum_up measures by it.
    Learner(const Character& character, std::vector<Fault>& faults, int evening, bool is_wet)
        : character_(character), faults_(faults), as_he_came_(faults), evening_(evening), is_wet_(is_wet) {}

    // No fault is made on every lap, nor twice alike.
    [[nodiscard]] std::vector<Mistake> mistakes(int laps) const {
        // May be called again in the middle of an evening, after a correction. Laps already driven
        // must then come out as before, or the past would change under the running game. So
        // nothing here depends on earlier calls: each fault on each lap draws from a generator of
        // its own, seeded by evening, lap and place.
        std::vector<Mistake> made = is_wet_ ? care_in_the_rain() : std::vector<Mistake>();
        for (int lap = -1; lap <= laps; ++lap)
            for (const Fault& fault : as_he_came_) {
                std::seed_seq seed{evening_, lap, static_cast<int>(fault.metres)};
                std::mt19937 chance(seed);
                // The first number drawn decides whether the fault is made on this lap, the second
                // how large it is. Neither draw depends on the fault's size, so a correction makes
                // a fault smaller without moving it to other laps.
                const auto share = [&] { return std::uniform_real_distribution(0.0, 1.0)(chance); };
                if (share() < fault.often)
                    made.push_back(
                        {fault.kind, fault.metres, size_on(fault, lap) * (0.7 + 0.6 * share()), lap, lap});
            }
        return made;
    }

    // True: from now on he drives otherwise.
    bool hears(const Line& line, double metres_now) {
        // At that distance or less the advice comes too late for this lap.
        constexpr double time_to_think_m = 20;
        const auto advice = coaching::parse_loop_action_key(line.cause());
        // Only an advice about a known corner changes anything, and a driver with learns = 0 never
        // changes.
        if (!line.about || !line.is("loop_action") || !advice || character_.learns == 0) return false;
        const bool is_ahead = braking_corners()[*line.about].from_m > metres_now + time_to_think_m;
        // Told on lap 4 with the corner still well ahead, he does it better on lap 4 already,
        // otherwise from lap 5 on.
        const int from = line.driven_lap + (is_ahead ? 0 : 1);
        const auto fault = fault_behind(line);
        if (fault == faults_.end()) return false;
        // Repeated advice works on what is left: 30, 18, 10.8. The new size goes both into the
        // month's list and, with its lap, into changes_, from which the laps are built.
        fault->size *= 1 - character_.learns;
        changes_.push_back({from, fault->metres, fault->size});
        return true;
    }
    // The first fault that lies in the corner the line is about and that its advice cures; end()
    // if there is none. It depends on kind and place, not on size, so it finds the same fault
    // before and after a correction.
    [[nodiscard]] std::vector<Fault>::iterator fault_behind(const Line& line) const {
        const auto advice = coaching::parse_loop_action_key(line.cause());
        return std::ranges::find_if(faults_, [&](const Fault& fault) {
            return advice && line.about == braking_corner_near(fault.metres)
                   && cures(advice->action, fault.kind);
        });
    }

    // On how many evenings he had each of them, and was told.
    void sum_up(const std::set<double>& named) {
        constexpr double there = 0.5, gone = 0.25;  // of what it was at first; in between nobody can say
        for (std::size_t i = 0; i < faults_.size(); ++i) {
            Fault& fault = faults_[i];
            const bool is_named = named.contains(fault.metres);
            // Measured by the size he came with, not by what tonight made of it. With 22.8 of 30
            // left the fault is still there, with 7 of 30 it is gone. Index i means the same fault
            // in both lists, since neither changes its length or order.
            const double left = as_he_came_[i].size / fault.at_first;
            // The comma keeps both steps under the if: being named counts only on evenings on
            // which the fault is there, being left alone only when it is gone.
            if (left >= there) ++fault.there, fault.named += is_named;
            if (left < gone) ++fault.gone, fault.left_alone += !is_named;
        }
    }
    void sleep() {
        // Moves each size back towards the first one by the forgotten part. The lap time of
        // tonight has to be taken before this.
        for (Fault& fault : faults_) fault.size = std::lerp(fault.size, fault.at_first, character_.forgets);
    }

private:
    struct Change {
        int from_lap = 0;
        double metres = 0;  // of the fault
        double size = 0;
    };
    [[nodiscard]] double size_on(const Fault& fault, int lap) const {
        double size = fault.size;
        // Changes are appended as he hears them, and the last one that already applies wins. With
        // 18 from lap 3 and 10.8 from lap 5, lap 4 has 18 and lap 6 has 10.8; before lap 3 the
        // size that he came with holds.
        for (const Change& change : changes_)
            if (change.metres == fault.metres && lap >= change.from_lap) size = change.size;
        return size;
    }
    // Not faults but sense: in each braking corner 8 km/h slower and 20 m earlier, from lap -1 on,
    // where the loop in mistakes begins too. These are not in the list of faults, so advice does
    // not change them.
    static std::vector<Mistake> care_in_the_rain() {
        constexpr double slower_kmh = 8, earlier_m = 20;
        std::vector<Mistake> care;
        for (const BrakingCorner& corner : braking_corners())
            for (const auto& [kind, size] :
                 {std::pair(MistakeKind::too_slow, slower_kmh), {MistakeKind::brakes_early, earlier_m}})
                care.push_back({kind, corner.first_apex_m, size, -1});
        return care;
    }

    const Character& character_;
    std::vector<Fault>& faults_;
    // A copy, not a reference like the one above it: faults_ changes with each correction.
    const std::vector<Fault> as_he_came_;
    int evening_;
    bool is_wet_;
    std::vector<Change> changes_;
};

// A key is down or not, and the game moves the pedal after it.
class Keys {
public:
    void press(CarState& car, double time) {
        // exchange stores the new time and gives back the old one. The clamp makes a step back in
        // time count as none and a long gap, such as the one before the first call, as 1 s.
        const double passed = std::clamp(time - std::exchange(last_, time), 0.0, 1.0);
        move(brake_, car.brake > 0.12, passed);
        // The key is down while he wants more than the pedal gives. For a wanted 0.5 the pedal
        // climbs past it, is let go, falls below and is pressed again, so it swings around 0.5.
        move(throttle_, car.throttle > throttle_, passed);  // he taps to hold it in between
        car.brake = brake_;
        car.throttle = throttle_;
    }

private:
    static void move(double& pedal, bool is_down, double passed) {
        // From nothing to full in a quarter of a second, and back in an eighth.
        constexpr double down = 4, up = 8;  // 1/s
        pedal = std::clamp(pedal + passed * (is_down ? down : -up), 0.0, 1.0);
    }
    double last_ = 0, brake_ = 0, throttle_ = 0;
};

// Without traction control it takes the throttle bit by bit.
class StrongCar {
public:
    void press(CarState& car, double time) {
        constexpr double takes_at_once = 0.25, more_per_s = 0.5, grips_again = 55;  // m/s
        const double passed = std::clamp(time - std::exchange(last_, time), 0.0, 1.0);
        // Below 55 m/s the throttle may be at most 0.25, or what it was if that is more, plus 0.5
        // for each second passed. From a closed throttle it takes 1.5 s to reach full.
        if (car.speed < grips_again)
            car.throttle = std::min(car.throttle, std::max(throttle_, takes_at_once) + more_per_s * passed);
        // What was given and not what he asked for: the next step builds on it. After a lift it is
        // low again, and the climb starts over.
        throttle_ = car.throttle;
    }

private:
    double last_ = 0, throttle_ = 0;
};

std::vector<Mishap> spins_on(const Drive& drive, std::uint32_t seed) {
    // The first spin comes at 170 s and each next one 45 to 110 s after the last. The seed fixes
    // them all.
    constexpr double first = 170, stands = 5;  // s
    std::mt19937 chance(seed);
    std::uniform_real_distribution later(45.0, 110.0);
    std::vector<Mishap> spins;
    for (double at = first; at < drive.end(); at += later(chance)) spins.push_back({at, stands, "spin"});
    return spins;
}

// ---- what he is told of other evenings, and what is true --------------------------------------------------

// "2:28.755" somewhere in it, s
std::optional<double> lap_time_in(std::string_view text) {
    // The minutes are the one digit before the colon, so a colon at the very start has none:
    // "2:28.755" is 2 * 60 + 28.755 = 148.755.
    const std::size_t colon = text.find(':');
    if (colon == 0 || colon == std::string_view::npos) return std::nullopt;
    const auto minutes = number_from<int>(text.substr(colon - 1, 1));
    // If the time ends the text, end is npos; the length below is then far too large, and substr
    // cuts it at the end of the text.
    const std::size_t end = text.find_first_not_of("0123456789.", colon + 1);
    std::string_view seconds = text.substr(colon + 1, end - colon - 1);
    // The full stop of a sentence is taken in with the digits: "2:28.755." leaves "28.755." here.
    if (seconds.ends_with('.')) seconds.remove_suffix(1);
    const auto rest = number_from<double>(seconds);
    return minutes && rest ? std::optional(60 * *minutes + *rest) : std::nullopt;
}

int sessions_in(std::string_view text) {
    const std::size_t end = text.find(" sessions");
    // Takes the word in front: "over 5 sessions" gives 5. A word that is no number gives 0.
    const std::size_t from = text.rfind(' ', end - 1) + 1;
    return number_from<int>(text.substr(from, end - from)).value_or(0);
}

// Holds a line against what was driven. None: it claims nothing about other evenings.
class Truth {
public:
    struct Verdict {
        std::string about;
        bool holds = false;
    };
    Truth(Month& month, const Visit& tonight, const std::vector<Fault>& faults)
        : month_(month), tonight_(tonight), faults_(faults) {}

    // Sorts a line by its category, its closing words or its evidence; the first test that matches
    // decides what the claim is about. Each kind is then checked against what the simulation
    // knows, not against the databases from which the coach speaks.
    std::optional<Verdict> of(const CoachedDrive::Heard& line, const Cockpit& cockpit) {
        if (line.is("improvement")) return {{"a trend", trend_holds(line.text)}};
        if (line.is("pb")) return {{"a best lap", is_best(line.text)}};
        if (line.text.ends_with("That's solved. Well done!"))
            return {{"a corner is solved", is_solved(line.text, cockpit)}};
        // Lessons of other evenings count as true on a dry evening and as wrong in the rain.
        if (line.is("loop_briefing") || line.evidence.find("source=last session") != std::string::npos)
            return {{"a lesson of another evening", !tonight_.is_wet}};
        return std::nullopt;
    }

private:
    [[nodiscard]] bool trend_holds(std::string_view text) const {
        constexpr double noticed = 0.1, same = 0.5;  // s
        // Newest first: tonight, then earlier visits of the same kind, until there are as many as
        // the line speaks of. Tonight is one of them, so "5 sessions" takes up to four from the
        // month.
        std::vector<double> paces{tonight_.pace};
        for (const Visit& visit : month_.visits | std::views::reverse)
            if (visit.is_like(tonight_) && std::ssize(paces) < sessions_in(text)) paces.push_back(visit.pace);
        // An element's address gives its place, counted backwards: tonight is at 0, the visit
        // before at -1. So pace has to be the element in the vector itself and not a copy.
        const auto earlier = [&](const double& pace) { return static_cast<double>(&paces[0] - &pace); };
        // Slope per visit times the number of steps is the change over the whole span. Paces of
        // 140, 141 and 142 s, newest first, have a slope of -1 over 2 steps: -2, so he became
        // faster.
        const double slower = slope(paces, earlier, std::identity()) * static_cast<double>(paces.size() - 1);
        if (text.find("slower") != std::string_view::npos) return slower > noticed;
        if (text.find("faster") != std::string_view::npos) return slower < -noticed;
        // A line with neither word claims that he stayed the same, which holds below half a
        // second.
        return std::fabs(slower) < same;
    }
    [[nodiscard]] bool is_best(std::string_view text) const {
        const auto told = lap_time_in(text);
        // Unless the line says "this car", the lap must be the best of all cars on this track.
        const bool any_car = text.find("this car") == std::string_view::npos;
        return told && std::ranges::none_of(month_.visits, [&](const Visit& visit) {
                   // Holds if no earlier visit has a quicker lap; an equal one does no harm.
                   // Visits without laps are left out first because min needs at least one
                   // element. Tonight is not in the list yet.
                   return visit.track == tonight_.track && (any_car || visit.car == tonight_.car)
                          && !visit.laps.empty() && std::ranges::min(visit.laps) < *told;
               });
    }
    // Once for a corner in which he has at most half of the fault that he came with
    [[nodiscard]] bool is_solved(std::string_view text, const Cockpit& cockpit) {
        // "Remember " has 9 characters, and the name reaches to the comma.
        const std::string name(text.substr(9, text.find(',') - 9));  // "Remember La Source, and ..."
        const bool is_new = std::ranges::count(month_.solved, name) == 0;
        // Noted even when the claim turns out wrong, so a second "solved" for the same corner is
        // wrong in any case.
        month_.solved.push_back(name);
        const auto corner = cockpit.braking_corner_of(name);
        // Uses the size as it is now: a fault that began at 30 must be down to 15. Without a fault
        // in that corner there was nothing to solve, and the claim is wrong.
        return is_new && std::ranges::any_of(faults_, [&](const Fault& fault) {
                   return corner == braking_corner_near(fault.metres) && fault.size <= fault.at_first / 2;
               });
    }

    Month& month_;
    const Visit& tonight_;
    const std::vector<Fault>& faults_;
};

// The program is started anew, on the files that it has left.
struct AnotherEvening : Cockpit {
    AnotherEvening(const std::filesystem::path& kept, int day) : Cockpit(6) {
        using database::Database;
        // Moves the clock on to this evening's day, before the databases are opened.
        clock.advance(std::chrono::days(day));
        // Puts the stores kept from earlier evenings in place of those that the cockpit came with.
        // The ones that may write are opened before the reader, because on the first evening there
        // is no file yet that it could read.
        folder.files = {.main = (kept / "main.db").string(), .samples = (kept / "samples.db").string()};
        *store.lock() = Database::open(folder.files, folder.program).value();
        *samples.lock() = Database::open_samples(folder.files, folder.program).value();
        *reader.lock() = Database::open_read_only(folder.files, folder.program).value();
        // Both connections need the samples. A failure ends the process of this evening, which the
        // parent then reports as broken off.
        if (!store.lock()->attach_samples() || !reader.lock()->attach_samples()) std::abort();
    }
};

// ---- an evening -------------------------------------------------------------------------------------------

struct Evening {
    int day = 0;
    std::string track = "spa";
    bool is_race = false, is_wet = false;
    std::string car = {};  // of ACC; empty: the usual one
};

// A lap without luck: no scatter, and each fault made in full proportion to how often he has it.
// 30 m on 0.8 of his laps becomes 24 m on this one. Paces of different evenings can thus be
// compared exactly, which the trend check relies on.
double pace_with(const std::vector<Fault>& faults) {
    std::vector<Mistake> mistakes;
    for (const Fault& fault : faults)
        mistakes.push_back({fault.kind, fault.metres, fault.often * fault.size});
    std::vector<Pass> passes;
    return Player({.scatter = 0, .mistakes = std::move(mistakes)}, 1).drive(1, passes).duration();
}

struct Weeks {
    std::string_view driver;
    std::uint32_t seed = 0;  // of his laps
    std::string_view game;
    Character character;
    // By track. A track that is missing here is driven without faults.
    std::map<std::string, std::vector<Fault>> faults;
    std::vector<Evening> evenings;
};

class Night {
public:
    // Sets one evening up; nothing is driven before spend. The callbacks keep a pointer to this
    // object, so it must stay where it is until the replay is over.
    Night(const Weeks& weeks, int number, const std::filesystem::path& folder, Month& month)
        : weeks_(weeks),
          evening_(weeks.evenings[static_cast<std::size_t>(number - 1)]),
          number_(number),
          month_(month),
          faults_(month.faults[evening_.track]),
          driver_(weeks.character, faults_, number, evening_.is_wet),
          tonight_{.track = evening_.track,
                   .car = evening_.car,
                   .is_race = evening_.is_race,
                   .is_wet = evening_.is_wet},
          cockpit_(folder, evening_.day),
          game_(weeks.game, plan()) {
        // The old game has to go before the new one is made, since both want the same sockets.
        game_.game.reset();  // its sockets are free again
        game_.game =
            game_of(weeks.game).make({.folder = game_.folder, .track = evening_.track, .car = evening_.car});
        game_.moment_at = [this](double at) { return moment_at(at); };
        cockpit_.on_line = [this](const Line& line) { hear(line); };
        cockpit_.before_tick = [this](const LockStep& game) {
            // Once an evening, when 85% of the drive is over: by then there is something to ask
            // about. The answers are printed but not judged.
            if (has_asked_ || game.time < 0.85 * game.drive.end()) return;
            has_asked_ = true;
            ask("What should I focus on?", {VoiceCommand::Kind::focus});
            ask("Turn one?", {.kind = VoiceCommand::Kind::corner, .corner = 1});
        };
    }

    // The order matters. The pace must be known before the closing lines are judged, because a
    // trend is measured from it, and it must be taken before he sleeps and forgets. The visit
    // joins the month last of all: the trend check adds tonight by itself and would count it
    // twice, and truth_ still reads tonight_ until then.
    void spend() {
        cockpit_.replay(game_);
        tonight_.pace = pace_with(faults_);
        fmt::print("---- he can drive {:.2f} s by now, his best lap was {:.2f} s\n", tonight_.pace,
                   std::ranges::min(tonight_.laps));
        for (const auto& line : cockpit_.heard) judge(line, "at the end");
        look_at_pages();
        driver_.sum_up(named_);
        driver_.sleep();
        constexpr int bearable = 3;
        // Four times or more is too often.
        for (const auto& [text, count] : times_)
            if (count > bearable)
                month_.too_often.push_back(fmt::format("evening {:2}, {} times: {}", number_, count, text));
        month_.visits.push_back(std::move(tonight_));
    }

private:
    // Describes the whole evening from the first lap, with all that he has learned so far. It
    // serves both for the first drive and for the one that replaces it after a correction. The
    // seed depends on driver and evening alone, so the laps behind him stay as they were.
    [[nodiscard]] Plan plan() const {
        constexpr double scatter = 1.5;
        constexpr int laps_beyond = 12;  // it may go on after the last one that counts
        const int laps = evening_.is_race ? 8 : 10;
        Plan wanted{.kind = evening_.is_race ? Kind::race : Kind::practice,
                    .cars = evening_.is_race ? 14 : 1,
                    .laps = laps,
                    .seed = weeks_.seed + static_cast<std::uint32_t>(number_),
                    .habits = Habits{.scatter = scatter, .mistakes = driver_.mistakes(laps + laps_beyond)}};
        // Practice has ten laps, in two runs of five.
        if (!evening_.is_race) wanted.runs = {laps / 2, laps / 2};
        return game_of(weeks_.game).plan(wanted);
    }
    [[nodiscard]] Moment moment_at(double at) {
        Moment moment = drive_.at(at);
        CarState& car = moment.cars[static_cast<std::size_t>(moment.player)];
        // The game is asked many times a lap, and last_lap keeps its value until the next one is
        // done. So a time is noted only when it differs from the last one noted.
        if (car.last_lap && (tonight_.laps.empty() || tonight_.laps.back() != *car.last_lap))
            tonight_.laps.push_back(*car.last_lap);
        // Both remember the pedal from the call before, so they must see the moments in the order
        // in which they are driven.
        if (weeks_.character.has_keys) keys_.press(car, at);
        if (weeks_.character.has_strong_car) strong_car_.press(car, at);
        if (evening_.is_wet) {
            moment.choices.rain = 3;
            moment.fit_wets();
        }
        return moment;
    }
    void ask(std::string_view words, const VoiceCommand& question) {
        // Left empty: no findings about the setup go into these answers.
        const Snapshot<std::optional<setups::Findings>> findings;
        const ai_coach::FactSources sources{cockpit_.reader,
                                            cockpit_.rows,
                                            cockpit_.coaching_state,
                                            cockpit_.connection.last_frame,
                                            findings,
                                            [this] { return cockpit_.config; },
                                            cockpit_.texts,
                                            cockpit_.clock};
        // Facts come from the same databases and state that the cockpit has used all evening, so
        // the answers show what he would hear at this point.
        const auto facts = gather_facts(sources, question).value();
        fmt::print("asked:  \"{}\"\n        \"{}\"\n", words,
                   answer_from_facts(question, facts, cockpit_.texts).value_or(""));
    }
    // What the page of this session says of his best lap, and how even it calls him
    void look_at_pages() {
        database::Database& db = *cockpit_.reader.lock();
        const std::int64_t session = cockpit_.rows.last_session.get().value();
        const auto stats = get_session_stats(db, session).value();
        if (const auto even = get_consistency_metrics(db, session).value())
            fmt::print("page:   {:.0f} out of 100 for his consistency\n", even->overall_score);
        const auto laps = get_session_laps(db, session).value();
        for (const database::LapData& lap : laps) {
            // An exact comparison, which works as long as the best time is one of the stored lap
            // times and not a rounded one.
            if (lap.lap_time != stats.best_lap_time) continue;
            const auto held = get_delta_traces(db, lap.lap_id, database::TrackName{stats.track_name},
                                               database::CarName{stats.car_name})
                                  .value();
            if (held)
                fmt::print("page:   his best lap, {:.2f} s, is held against {:.2f} s\n", lap.lap_time,
                           held->reference_time);
        }
    }
    void hear(const Line& line) {
        // Asks drive_ and not moment_at, which would move his pedals and note laps.
        judge(line, fmt::format("{:6.1f} s {}", line.at, truth_of(drive_.at(line.at))));
        // A fault counts as named when the line's cause fits it, whether or not he acts on it.
        // That is how a driver who never learns gets his numbers too.
        if (const auto fault = driver_.fault_behind(line); fault != faults_.end())
            named_.insert(fault->metres);
        // After a correction the drive is built anew and replaces the one that is running. The
        // laps so far come out the same, because Learner::mistakes gives the same faults for them.
        if (driver_.hears(line, game_.own_car().metres)) game_.drive = Drive(plan());
    }
    void judge(const CoachedDrive::Heard& line, std::string_view beside) {
        // Counts each line, also those that claim nothing about other evenings; only the latter
        // end at the return below.
        ++month_.lines;
        if (!line.is("level6_")) ++times_[line.text];  // he has his place in the race back: that is news
        fmt::print("{}\n        \"{}\" [{}]\n", beside, line.text, line.category);
        const auto verdict = truth_.of(line, cockpit_);
        if (!verdict) return;
        Claims& claims = month_.claims[verdict->about];
        ++claims.made;
        if (verdict->holds) return;
        ++claims.wrong;
        fmt::print("        ^^^^ WRONG: {}\n", verdict->about);
    }

    // Members are set up in this order, whatever the constructor says. driver_ needs faults_,
    // truth_ needs tonight_ and faults_, game_ calls plan(), which reads driver_, and drive_ needs
    // game_. Moving one of them up could make it read something that does not exist yet.
    const Weeks& weeks_;
    const Evening& evening_;
    int number_;
    Month& month_;
    // Refers into the map of the month. Entries of a std::map stay in place when others are added,
    // so it remains good all evening.
    std::vector<Fault>& faults_;
    Learner driver_;
    Visit tonight_;
    Truth truth_{month_, tonight_, faults_};
    AnotherEvening cockpit_;
    LockStep game_;
    Mishaps drive_{game_.drive,
                   weeks_.character.spins ? spins_on(game_.drive, weeks_.seed) : std::vector<Mishap>()};
    Keys keys_;
    StrongCar strong_car_;
    bool has_asked_ = false;
    std::set<double> named_;            // faults, by their place
    std::map<std::string, int> times_;  // that he heard each sentence
};

// ---- weeks ------------------------------------------------------------------------------------------------

// In a process of its own: the stand-in lays out one track for each.
void spend_apart(const Weeks& weeks, int number, const std::filesystem::path& folder, Month& month) {
    const std::filesystem::path kept = folder / "month.json";
    // What is still in the buffer would be copied by fork and printed twice.
    std::fflush(stdout);
    const pid_t evening = fork();
    if (evening == 0) {
        // Lays out the track before Night is built, since its members already ask for braking
        // corners.
        drive_at(weeks.evenings[static_cast<std::size_t>(number - 1)].track);
        // The night is a temporary and is gone at the end of this statement, so its databases are
        // closed before the next evening opens them.
        Night(weeks, number, folder, month).spend();
        // This stream too is closed at the end of its statement, which matters because _exit runs
        // no destructors and flushes nothing. The same goes for the explicit flush of stdout.
        std::ofstream(kept) << to_json(month);
        std::fflush(stdout);
        _exit(0);
    }
    int status = 0;
    // status is not 0 after another exit code and also after a signal, such as the one from abort.
    if (waitpid(evening, &status, 0) != evening || status != 0)
        throw std::runtime_error(fmt::format("evening {} was broken off", number));
    std::ifstream file(kept);
    // What the child changed, it changed in its own memory; the file is the way back.
    month = from_json<Month>(std::string(std::istreambuf_iterator(file), {})).value();
}

Month live_through(const Weeks& weeks, int evenings) {
    const std::filesystem::path folder = new_folder("weeks");
    // Starts with the faults of this driver and nothing else. The folder holds the databases and
    // month.json for all of his evenings and is deleted after the last.
    Month month{.faults = weeks.faults};
    // More evenings than there are in the table are cut to its length, so the largest int means
    // all of them.
    for (int number = 1; number <= std::min(evenings, static_cast<int>(weeks.evenings.size())); ++number) {
        const Evening& evening = weeks.evenings[static_cast<std::size_t>(number - 1)];
        fmt::print("==== {}: evening {}, day {}, {} at {}{}{}\n", weeks.driver, number, evening.day,
                   evening.is_race ? "race" : "practice", evening.track, evening.is_wet ? " in the rain" : "",
                   evening.car.empty() ? "" : " in another car");
        for (const Fault& fault : month.faults[evening.track])
            fmt::print("     {} at {:.0f} m: {:.1f}, at first {:.1f}\n", name_of(fault.kind), fault.metres,
                       fault.size, fault.at_first);
        spend_apart(weeks, number, folder, month);
    }
    std::filesystem::remove_all(folder);
    return month;
}

void print(const Month& month, std::string_view driver) {
    fmt::print("\n{}: {} lines in {} evenings\n", driver, month.lines, month.visits.size());
    fmt::print("  faults                               named when there   left alone when gone\n");
    for (const auto& [track, faults] : month.faults)
        for (const Fault& fault : faults)
            fmt::print("    {:6} {:15} at {:4.0f} m       {:2} of {:2}           {:2} of {:2}\n", track,
                       name_of(fault.kind), fault.metres, fault.named, fault.there, fault.left_alone,
                       fault.gone);
    fmt::print("  claims about other evenings             made   wrong\n");
    for (const auto& [about, claims] : month.claims)
        fmt::print("    {:36} {:4}    {:4}\n", about, claims.made, claims.wrong);
    fmt::print("  sentences heard more than three times in an evening: {}\n", month.too_often.size());
    for (const std::string& sentence : month.too_often) fmt::print("    {}\n", sentence);
}

// Kind, metres, size at first, and share of laps. The size is in the unit of its kind: metres for
// brakes_early, km/h for too_slow.
std::vector<Fault> at_spa() {
    return {{MistakeKind::brakes_early, 360, 30, 0.8}, {MistakeKind::late_throttle, 2434, 25, 0.8},
            {MistakeKind::coasts, 3028, 0.9, 0.6},     {MistakeKind::too_slow, 3822, 10, 0.6},
            {MistakeKind::holds_brake, 4929, 18, 0.5}, {MistakeKind::brakes_early, 6735, 25, 0.7}};
}
std::vector<Fault> at_imola() {
    return {{MistakeKind::brakes_early, 710, 25, 0.8},
            {MistakeKind::late_throttle, 1727, 20, 0.7},
            {MistakeKind::lifts_early, 2332, 1, 0.6},
            {MistakeKind::coasts, 3370, 0.8, 0.5},
            {MistakeKind::too_slow, 4150, 9, 0.6}};
}

// Eleven faults, each on 0.8 of the laps, with three kinds taking turns around the track. Together
// with spins this leaves the beginner hardly a lap without something to say.
std::vector<Fault> everywhere_at_spa() {
    using enum MistakeKind;
    return {{brakes_early, 360, 30, 0.8},  {too_slow, 1060, 10, 0.8}, {late_throttle, 2412, 20, 0.8},
            {brakes_early, 2618, 30, 0.8}, {too_slow, 3028, 10, 0.8}, {late_throttle, 3240, 20, 0.8},
            {brakes_early, 3822, 30, 0.8}, {too_slow, 4505, 10, 0.8}, {late_throttle, 4929, 20, 0.8},
            {brakes_early, 5120, 30, 0.8}, {too_slow, 6735, 10, 0.8}};
}

// Races, another car, and a pause of nine days
std::vector<Evening> mostly_practice() {
    // A bare number is the day of an ordinary practice at Spa. The place in the list is the number
    // of the evening, so the Ferrari on day 10 is evening 7. Days must rise, since the databases
    // carry on from one evening to the next.
    return {{0},  {1},  {3},  {.day = 5, .is_race = true},  {7},  {8},  {.day = 10, .car = "ferrari_296_gt3"},
            {12}, {21}, {22}, {.day = 24, .is_race = true}, {26}, {28}, {.day = 29, .is_wet = true},
            {31}, {33}};
}
// In iRacing "imola" is another layout of Spa.
std::vector<Evening> rain_and_two_layouts() {
    // Spa has three wet evenings, on days 5, 15 and 17, and "imola" one, on day 10. The kinds are
    // mixed so that a wrong comparison between track or weather would show.
    return {{0},
            {1},
            {.day = 3, .track = "imola"},
            {.day = 5, .is_wet = true},
            {7},
            {.day = 8, .track = "imola"},
            {.day = 10, .track = "imola", .is_wet = true},
            {.day = 12, .track = "imola"},
            {14},
            {.day = 15, .is_wet = true},
            {.day = 17, .is_wet = true},
            {19},
            {.day = 21, .track = "imola"},
            {22},
            {.day = 24, .track = "imola"},
            {26}};
}

std::vector<Weeks> all_weeks() {
    // Defaults stand for the usual learner. With forgets = 0.15, a fault cut from 30 to 18 returns
    // only to 19.8 overnight.
    const Character learns, remembers{.forgets = 0.15}, stays{.learns = 0}, has_keys{.has_keys = true};
    const Character has_strong_car{.has_strong_car = true}, beginner{.learns = 0, .spins = true};
    const std::vector<Evening> first_days{{0}, {1}, {3}};
    // The faultless driver has an empty map: any praise for a solved corner is wrong for him, and
    // no fault can be named.
    return {{"learner", 100, "acc", remembers, {{"spa", at_spa()}}, mostly_practice()},
            {"stays", 200, "acc", stays, {{"spa", at_spa()}}, mostly_practice()},
            {"faultless", 300, "acc", learns, {}, mostly_practice()},
            {"keyboard", 400, "acc", has_keys, {{"spa", at_spa()}}, mostly_practice()},
            {"strong_car", 600, "ac", has_strong_car, {}, first_days},
            {"beginner", 700, "acc", beginner, {{"spa", everywhere_at_spa()}}, first_days},
            {"layouts",
             500,
             "iracing",
             learns,
             {{"spa", at_spa()}, {"imola", at_imola()}},
             rain_and_two_layouts()}};
}

}

int main(int count, char** words) {
    Arguments arguments({words, static_cast<std::size_t>(count)});
    const std::string wanted = arguments.text("--driver", "");
    const int evenings = arguments.number("--evenings", std::numeric_limits<int>::max());
    const std::string game = arguments.text("--game", "");
    arguments.done();
    std::vector<std::pair<std::string_view, Month>> months;
    // A copy, because --game may overwrite the game in it.
    for (Weeks weeks : all_weeks()) {
        if (!wanted.empty() && wanted != weeks.driver) continue;
        if (!game.empty()) weeks.game = game;
        // The name may be kept as a view although weeks goes away after each pass: it points at a
        // literal from all_weeks.
        months.emplace_back(weeks.driver, live_through(weeks, evenings));
    }
    // Printed after the last driver is through, so that the results stand together below the long
    // record of the evenings.
    for (const auto& [driver, month] : months) print(month, driver);
}
