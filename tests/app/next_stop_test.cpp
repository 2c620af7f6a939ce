/*
 * Checks that the voice, the overlay, the spoken answers and the facts for the model agree on the
 * next pit stop. Each situation alters a race before drive() runs the analyses for half a minute,
 * collects what is said and keeps the last published snapshot. Overlay, answers and facts are
 * worked out from that snapshot, so they can only be asked after drive(). Sentences and feed are
 * then reduced to a lap number, which leaves the wording free but not the stop.
 */
#include "ai_coach/answers/live_facts.h"
#include "ai_coach/answers/spoken_answers.h"
#include "driving/analyses/strategy/decide_stop.h"
#include "driving/analyses/strategy/fuel_plan.h"
#include "driving/driving_snapshot.h"
#include "driving/seen_from_outside.h"
#include "driving/tick_maker.h"
#include "overlays/builder_bench.h"
#include "overlays/feeds/strategy.h"
#include "telemetry/frame/session_codes.h"

#include <regex>

namespace {

using overlays::PitStrategyData;

constexpr std::int32_t now = 14, race_laps = 30;  // of 100 s and 3 l

// The lap at whose end the sentence wants him in the pits; 0: none. Nothing: it speaks of something else.
std::optional<std::int32_t> lap_told(const std::string& text) {
    // Tried in the order of the tests below, and the first match decides: a sentence that says
    // "Box this lap" means now, whatever other laps it names.
    static const std::regex this_lap("[Bb]ox this lap|Come in|[Bb]ox now|pit this lap|pit immediately"),
        closed("[Ll]ane (is )?closed"), named("lap:? (?:\\d+ to )?(\\d+)"),
        counted(
            "open for (\\d+) more laps|closing, (\\d+) laps left|within (\\d+) laps|gone\\. (\\d+) laps "
            "left"),
        no_stop(
            "[Nn]o stop|[Nn]o pit stop|don't need to stop|lasts to the end|[Ll]ast lap|[Ss]tay out|Save |"
            "has closed|tight to the flag|Nurse it home");
    std::smatch found;
    if (std::regex_search(text, this_lap)) return now;
    if (std::regex_search(text, closed)) return now + 1;
    // Of a range the last lap counts: "lap 16 to 18" gives 18.
    if (std::regex_search(text, found, named)) return std::stoi(found[1]);
    // A count includes the current lap: "open for 4 more laps" on lap 14 gives 14 + 4 - 1 = 17.
    // Each alternative has its own group, so the loop looks for the one that took part.
    if (std::regex_search(text, found, counted))
        for (std::size_t group = 1; group < found.size(); ++group)
            if (found[group].matched) return now + std::stoi(found[group]) - 1;
    // 0 is the statement that no stop is needed; nothing means that the text is silent about it,
    // which the test lets pass.
    return std::regex_search(text, no_stop) ? std::optional(0) : std::nullopt;
}

// As the pages draw it
std::optional<std::int32_t> lap_shown(const std::optional<PitStrategyData>& feed) {
    // Kind 2 is treated like a missing feed, kind 1 carries a lap, and what remains counts as no
    // stop.
    if (!feed || feed->stop_kind == 2) return std::nullopt;
    return feed->stop_kind == 1 ? feed->stop_lap : 0;
}

// A race on lap 14 of 30, with the whole table of analyses, the overlays' feeds and the answers.
struct Race : TickMaker {
    overlays::BuilderBench overlays;
    driving::FuelTracker fuel;
    std::vector<std::string> heard;
    // Null until drive() has run; facts() and overlay() dereference it.
    std::shared_ptr<const driving::DrivingSnapshot> known;
    bool is_in_car = true;

    Race() {
        // Has to precede the next line, which derives the allowed topics from these levels.
        for (auto& [name, level] : config.levels) level.enabled = true;
        topics = coaching::AllowedTopics(config);
        fuel.set_historical_consumption(3, driving::FuelTracker::History::this_track);
        coaching_state.fuel.set(fuel);
        frame.car = "porsche_992_gt3_r";
        frame.lap_number = now;
        frame.speed = 180;
        frame.fuel = 60;
        frame.fuel_capacity = 120;
        frame.normalized_position = 0.1F;
        frame.current_lap_time_ms = 10'000;
        frame.tyre_compound_name = "dry_compound";
        frame.session.session_type = telemetry::session_type::race;
        frame.session.session_phase = telemetry::session_phase::running;
        frame.session.wetness = 0.0F;
        frame.session.total_race_laps = race_laps;
        tick.game = names::GameKind::ACC;
        tick.race = true;
        tick.pace = 100;
        tick.fuel_per_lap = 3;
        // 13 laps and a tenth of the 14th are driven, so 16.9 are to go. They take 50.7 l of the
        // 60 in the tank: unchanged, the race needs no stop.
        tick.laps_driven = now - 1 + 0.1F;
        tick.laps_to_go = race_laps - tick.laps_driven;
    }
    // Keeps both statements of the distance in step: 3.9 laps to go from lap 14 make a race of 13
    // + 4 = 17 laps.
    void has_to_go(float laps) {
        tick.laps_to_go = laps;
        frame.session.total_race_laps = now - 1 + static_cast<std::int32_t>(std::ceil(laps));
    }
    // While the window is open, the last chance is the end of the lap before until: a window until
    // 18 expects him in at the end of lap 17.
    void owes_stop(std::int32_t from, std::int32_t until) {
        frame.session.pit_window_start_lap = from;
        frame.session.pit_window_end_lap = until;
        frame.session.missing_mandatory_pits = 1;
    }
    void rains() {
        frame.session.wetness = 0.8F;
        frame.session.rain_level = 0.5F;
    }
    // With 100 l even the longest distance used here, 23 laps or 69 l, needs no fuel, so the
    // repair alone decides.
    void needs_repair(float laps) {
        has_to_go(laps);
        frame.fuel = 100;
        frame.suspension_damage = {1, 1, 0.2F, 0};  // 66 s
    }
    // Turns the race into one by time. 1690 s at 100 s a lap are the same 16.9 laps, so the tick's
    // laps to go still hold.
    void stint_ends_in(std::int32_t seconds) {
        frame.session.total_race_laps.reset();
        frame.session.time_remaining_ms = 1'690'000;
        frame.session.stint_time_remaining_ms = 1000 * seconds;
    }

    // Half a minute, in which he hears all that is found
    void drive() {
        // One round is one second: the analyses fill the lines, those are heard, and a fresh
        // snapshot is published. Lines are emptied first, so that none is heard twice.
        for (int second = 0; second < 30; ++second, wait(1)) {
            lines = {};
            for (const auto place : {driving::Place::on_track, driving::Place::after_laps}) {
                tick.number = 7;  // the strategy's turn
                analyses.run(place, tick, lines);
            }
            for (const auto& [line, then, source] : lines.waiting()) {
                heard.push_back(texts.translate(line.key, line.values));
                // Some lines bring along what their analysis has to be told once they were heard;
                // without this it would not learn that they were.
                if (then) analyses.heard(then, {.at = tick.now});
            }
            driving::DrivingSnapshot snapshot{.at = tick.at,
                                              .pace = tick.pace,
                                              .fuel_per_lap = tick.fuel_per_lap,
                                              .laps_to_go = tick.laps_to_go,
                                              .fuel_stop = fuel_stop_plan(tick)};
            analyses.publish(tick, snapshot);
            // Needs the fuel plan that was put into the snapshot above, and has to come before the
            // snapshot is moved away.
            snapshot.next_stop = decide_stop(tick, snapshot.fuel_stop);
            coaching_state.driving.set(std::move(snapshot));
        }
        if (const driving::RadioCall* call = radio_calls.next())
            heard.push_back(texts.translate(call->key, call->values));
        known = coaching_state.driving.get();
        // For a driver who is not in the car nothing that was said counts, and the snapshot is
        // reduced to what can be seen from outside.
        if (is_in_car) return;
        heard.clear();
        known = driving::seen_from_outside(*known, frame);
    }

    [[nodiscard]] ai_coach::SessionSummary facts() const {
        ai_coach::SessionSummary facts;
        add_live_facts(facts, {frame, *known, fuel, tick.game, is_in_car});
        return facts;
    }
    [[nodiscard]] std::string answer(const char* question) const {
        return answer_on_topic({.kind = ai_coach::VoiceCommand::Kind::free_form, .words = question}, facts(),
                               texts)
            .value_or("");
    }
    [[nodiscard]] std::optional<PitStrategyData> overlay() {
        overlays.state.driving.set(*known);
        overlays.state.fuel.set(fuel);
        overlays.frame = frame;
        overlays.run();
        return overlays.feed<PitStrategyData>("pit_strategy");
    }
};

struct Situation {
    const char* name;
    // A plain function pointer, so the lambdas in the table cannot capture; what they need comes
    // through the race.
    void (*begin)(Race&);
    std::optional<std::int32_t> latest;  // the lap at whose end he has to come in; 0: he need not
    std::int32_t from = now;             // ... and the first that is worth a word
};

// The rest of lap 14 takes 2.7 l. Of 15.5 l that leaves 12.8 l, four whole laps more, so he comes
// in at the end of lap 18; of 4 l it leaves 1.3 l, less than a lap, so lap 14. Stints work alike:
// 90 s finish this lap, and of 350 s the other 260 are good for two more, lap 16.
const Situation situations[] = {
    {"the fuel lasts", [](Race&) {}, 0},
    {"it lasts for five more laps", [](Race& race) { race.frame.fuel = 15.5F; }, 18},
    {"it lasts for this lap alone", [](Race& race) { race.frame.fuel = 4; }, 14},
    {"it lasts when he saves some", [](Race& race) { race.frame.fuel = 49; }, 0},
    {"... or with a short stop, which costs less",
     [](Race& race) {
         // 41.4 - 2.7 = 38.7 l last for 12 more whole laps, to lap 26. To the end 9.3 l are
         // missing, too much to save when a stop costs just 25 s.
         race.frame.fuel = 41.4F;
         race.references.pit_loss = 25;
     },
     26},
    {"his stint ends on this lap", [](Race& race) { race.stint_ends_in(150); }, 14},
    {"his stint ends in three", [](Race& race) { race.stint_ends_in(350); }, 16},
    {"the window of the mandatory stop is open", [](Race& race) { race.owes_stop(9, 18); }, 17},
    {"... and closes behind this lap", [](Race& race) { race.owes_stop(9, 15); }, 14},
    {"... or the fuel ends before",
     [](Race& race) {
         // 6.8 l are left after this lap, enough for two more, so the fuel ends at lap 16, ahead
         // of the window's lap 19.
         race.owes_stop(9, 20);
         race.frame.fuel = 9.5F;
     },
     16},
    {"it is still to open", [](Race& race) { race.owes_stop(16, 22); }, 21, 17},
    {"it has closed", [](Race& race) { race.owes_stop(3, 9); }, 0},
    {"the road is wet, and he is on slicks", [](Race& race) { race.rains(); }, 14},
    {"... and his fuel ends later",
     [](Race& race) {
         race.rains();
         race.frame.fuel = 15.5F;
     },
     14},
    {"... too late for a stop to pay",
     [](Race& race) {
         race.rains();
         race.has_to_go(3.9F);
     },
     0},
    {"... or the shower passes soon",
     [](Race& race) {
         // The rain is lighter now and the forecasts for 10 and 30 minutes are dry, so a change of
         // tyres would not last.
         race.rains();
         race.frame.session.rain_level = 0.2F;
         race.frame.session.rain_intensity = 2;
         race.frame.session.rain_in_10min = race.frame.session.rain_in_30min = 0;
     },
     0},
    {"a long repair is won back", [](Race& race) { race.needs_repair(23); }, 14},
    {"... or is not", [](Race& race) { race.needs_repair(7); }, 0},
    {"... but he has to come in anyway",
     [](Race& race) {
         // The stop is owed by lap 17 in any case; the repair only brings it forward to this lap.
         race.owes_stop(9, 18);
         race.needs_repair(16.9F);
     },
     14},
    {"the front wing is broken, with the mandatory stop to come",
     [](Race& race) {
         race.tick.game = names::GameKind::F1;
         race.owes_stop(9, 18);
         race.frame.lost_part = 1;
         race.frame.car_damage_front = race.frame.car_damage_left = 0.8F;
     },
     14},
    {"he has a drive-through to serve",
     [](Race& race) { race.frame.penalty = telemetry::Penalty::drive_through; }, 14},
    {"he has seconds to give back on the track",
     [](Race& race) { race.frame.penalty = telemetry::Penalty::slow_down; }, 0},
    {"it is the last lap, with too little fuel and a penalty",
     [](Race& race) {
         // 0.9 laps take 2.7 l, more than he has, and a penalty is open. Still no lap follows on
         // which a stop could help.
         race.has_to_go(0.9F);
         race.frame.fuel = 2.3F;
         race.frame.penalty = telemetry::Penalty::drive_through;
     },
     0},
    {"the pit lane is closed on the last lap with fuel",
     [](Race& race) {
         // The fuel asks for lap 14, as above, but the lane is shut. First and latest lap are both
         // 15, so a call for this lap fails the test.
         race.frame.fuel = 4;
         race.frame.session.pit_lane = telemetry::PitLaneRule::Closed;
     },
     15, 15},
    {"... and would stand before he comes round again",
     [](Race& race) {
         // This leaves 0.2 l at the end of the lap, against 1.3 l in the case before, and then the
         // closed lane no longer puts the stop off.
         race.frame.fuel = 2.9F;
         race.frame.session.pit_lane = telemetry::PitLaneRule::Closed;
     },
     14},
    {"a team-mate drives",
     [](Race& race) {
         // The same fuel calls for lap 18 when he drives himself; from outside the overlay has to
         // show no lap at all.
         race.frame.fuel = 15.5F;
         race.is_in_car = false;
     },
     {}},
    {"he has finished",
     [](Race& race) {
         race.tick.laps_to_go = 0;
         race.frame.outcome = telemetry::Outcome::finished;
         race.frame.signs.has_finished = true;
     },
     {}},
};

struct NextStop : testing::TestWithParam<Situation> {};

// Each has its own words, and all of them the same stop.
TEST_P(NextStop, is_the_same_for_voice_overlay_answer_and_model) {
    const Situation& now_is = GetParam();
    Race race;
    now_is.begin(race);
    race.drive();
    const auto agrees = [&](const std::string& text) {
        const auto lap = lap_told(text);
        // A latest without a value is not greater than 0, so it is handled like 0: the text may
        // only say that no stop is needed. Otherwise laps between from and latest are fine, such
        // as 17 to 21 for the window still to open.
        return !lap || (now_is.latest > 0 ? *lap >= now_is.from && *lap <= *now_is.latest : *lap == 0);
    };
    for (const std::string& line : race.heard) EXPECT_TRUE(agrees(line)) << "the voice: " << line;

    const auto feed = race.overlay();
    // Stricter than for the sentences: the overlay has to show the latest lap itself, or none
    // where none is expected.
    EXPECT_EQ(lap_shown(feed), now_is.latest) << "the overlay";
    if (race.frame.penalty == telemetry::Penalty::drive_through) {
        EXPECT_EQ(feed->litres_to_add, 0) << "who refuels has not served it";
    }

    for (const char* question : {"do i have to pit?", "when do i pit?"})
        EXPECT_TRUE(agrees(race.answer(question))) << "the answer: " << race.answer(question);
    const std::string fuel = race.answer("how is my fuel?");
    // The fuel answer may not contradict the stop: without one it must not ask for it, and
    // otherwise it must not advise saving instead.
    EXPECT_EQ(fuel.find(now_is.latest == 0 ? "need a stop" : "Save "), fuel.npos) << fuel;

    // The first part, up to the semicolon, is about the stops; without a semicolon the whole text
    // is taken.
    const std::string facts = race.facts().race_strategy, stops = facts.substr(0, facts.find(';'));
    EXPECT_TRUE(agrees(stops)) << "the model's facts: " << stops;
    // Silence passes the check above, so a stop that is due has to be looked for separately.
    if (now_is.latest > 0) {
        EXPECT_NE(lap_told(stops), std::nullopt) << stops;
    }
}

// The index serves as the name, since test names may not contain the spaces and signs of the
// sentences.
INSTANTIATE_TEST_SUITE_P(, NextStop, testing::ValuesIn(situations),
                         [](const auto& info) { return std::to_string(info.index); });

}
