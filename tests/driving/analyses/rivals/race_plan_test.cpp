/*
 * Sets up moments of a race by hand and compares the keys of the lines that the driver would hear
 * about his place, the gaps around him and his pace. The fixture's tests share a tick, a frame, a
 * clock and a set of analyses, and change them directly before they ask a rule. The Radio observes
 * the tick before another rule is asked, because PositionStrategy keeps silent about a place that
 * the Radio has told. That memory outlives a question, so many tests put in a new Radio between
 * cases, and a new Rivals where earlier lap times would count. The last test drives RecentLaps
 * alone, without the fixture.
 */
#include "driving/analyses/radio/position_strategy.h"
#include "driving/analyses/radio/radio.h"
#include "driving/analyses/rivals/defending.h"
#include "driving/analyses/rivals/gap_management.h"
#include "driving/analyses/rivals/overtaking_aids.h"
#include "driving/analyses/rivals/race_pace.h"
#include "driving/analyses/rivals/rivals.h"
#include "driving/analyses/rivals/track_position.h"
#include "driving/tick/race_moment.h"
#include "driving/tick_maker.h"
#include "telemetry/frame/session_codes.h"

#include <gmock/gmock.h>

#include <set>

using namespace driving;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The starting point is fifth of 20 cars on lap 5 of a race with ten laps to go. Tests that need
// another moment overwrite these values, and what they set stays until the end of the same test,
// also from one pass of a loop to the next.
struct RacePlan : testing::Test, TickMaker {
    RacePlan() {
        frame.speed = 180;
        frame.lap_number = 5;
        tick.race = true;
        tick.laps_to_go = 10;
        tick.place = {.position = 5, .field = 20};
        // With a level switched off its lines may be missing, so all start enabled. One test turns
        // off level "6" on purpose.
        for (auto& [number, level] : config.levels) level.enabled = true;
        wait(100);
    }
    // The radio follows his place, whoever speaks of it.
    template <class Rule>
    void follow_place(const Rule&) {
        // The Radio is left out when it is the rule in question, so that this helper does not show
        // it the same tick once more.
        if constexpr (!std::same_as<Rule, Radio>) analyses.get<Radio>().observe(tick);
    }
    // Asking tells what a rule would say without counting as heard: the same line may come again
    // afterwards. Tests use it for a single answer, or to play a line that got no room.
    std::vector<std::string> ask(auto& rule) {
        follow_place(rule);
        return TickMaker::ask(rule);
    }
    // Unlike asking, this counts as heard, so a rule that has had its say is not expected to
    // repeat it on the next tick.
    std::vector<std::string> hear(auto& rule) {
        follow_place(rule);
        return TickMaker::hear(rule);
    }
    // Lets time pass in steps of half a second and collects the keys in the order heard. The end
    // is fixed before the first step, so 5 seconds make ten questions, the first of them before
    // any time has passed. The clock stays where the loop leaves it.
    std::vector<std::string> drive(auto& analysis, double seconds) {
        std::vector<std::string> heard;
        for (const double end = tick.now + seconds; tick.now < end; wait(0.5))
            for (std::string& key : hear(analysis)) heard.push_back(std::move(key));
        return heard;
    }
    // Ends the lap that the frame is on and moves the frame to the next one: on lap 5 the result
    // carries number 5 and the frame then shows 6. Whatever the analysis says at the line is
    // dropped, so tests listen afterwards with drive.
    void end_lap(auto& analysis, double time, bool is_neutralized = false) {
        LapResult lap{.notes = {.was_neutralized = is_neutralized},
                      .driven = {.lap_time = time, .start_speed = 180, .lap_number = frame.lap_number++}};
        tick.lap = &lap;
        // Some analyses take a finished lap through a method of their own. The others find it in
        // the tick when they are asked, and for those the question itself is what delivers the
        // lap.
        if constexpr (requires { analysis.lap_done(tick); })
            analysis.lap_done(tick);
        else
            ask(analysis);
        // The result lives on this function's stack, so the tick must let go of it before the
        // return or the next question would read a dead object.
        tick.lap = nullptr;
    }
};

TEST_F(RacePlan, the_next_place_lost_is_no_repetition) {
    PositionStrategy strategy;
    // Five seconds in fifth give the strategy a place to compare with, so that the first step to
    // sixth counts as a loss.
    drive(strategy, 5);
    std::set<std::uint64_t> told;
    for (const std::int32_t place : {6, 7, 8}) {
        tick.place.position = place;
        // A set drops duplicates, so three losses in a row must leave three different
        // fingerprints. If the losses to seventh and to eighth shared one, the set would end with
        // two and the second loss could pass for a repetition.
        for (const double end = tick.now + 40; tick.now < end; wait(0.5))
            if (!hear(strategy).empty()) told.insert(lines.waiting().at(0).line.fingerprint);
    }
    EXPECT_EQ(told.size(), 3U);
}

TEST_F(RacePlan, a_place_that_has_settled_is_told_unless_the_radio_was_first) {
    PositionStrategy strategy;
    drive(strategy, 5);
    // Forty seconds in the new place are enough for it to settle and be told once. The moves build
    // on each other: 5 to 4 is a single gain, 2 to 6 a loss of several, and 6 to 1 the lead.
    const auto move_to = [&](std::int32_t place) {
        tick.place.position = place;
        return drive(strategy, 40);
    };
    EXPECT_THAT(move_to(4), ElementsAre("position.single_gain"));
    EXPECT_THAT(move_to(3), ElementsAre("position.podium"));
    EXPECT_THAT(move_to(2), ElementsAre("position.single_gain")) << "he was on it";
    EXPECT_THAT(move_to(6), ElementsAre("position.multi_loss"));
    EXPECT_THAT(move_to(1), ElementsAre("position.took_lead"));
    tick.in_pits = true;
    // One tick in the pits, seen by the Radio alone, is enough to keep the strategy silent about
    // the drop from first to ninth.
    analyses.get<Radio>().observe(tick);
    tick.in_pits = false;
    EXPECT_THAT(move_to(9), IsEmpty()) << "after the driver's stop";
    wait(60);
    // This is the same Radio that the helpers show each tick to, so what it tells here is known
    // when the strategy is asked about tenth place.
    Radio& radio = analyses.get<Radio>();
    tick.standings.total_cars = 20;
    tick.place.position = 10;
    ASSERT_THAT(drive(radio, 5), ElementsAre("radio.position_lost"));
    EXPECT_THAT(move_to(10), IsEmpty()) << "the radio was first";
}

TEST_F(RacePlan, he_is_never_left_with_an_old_place) {
    PositionStrategy strategy;
    Radio& radio = analyses.get<Radio>();
    tick.standings.total_cars = 20;
    bool is_refused = false;  // what the strategy says
    // Radio and strategy share each tick, the Radio first, as its word decides whether the
    // strategy still has something to tell. The place and both memories carry over from one call
    // to the next.
    const auto move_to = [&](std::int32_t place, double seconds) {
        tick.place.position = place;
        std::vector<std::string> heard;
        for (const double end = tick.now + seconds; tick.now < end; wait(0.5)) {
            for (std::string& key : hear(radio)) heard.push_back(std::move(key));
            // The fixture's own versions would show the Radio this tick again, so the base class
            // is called directly. While refused, the strategy is only asked: its line shows up in
            // the result but does not count as heard.
            for (std::string& key : is_refused ? TickMaker::ask(strategy) : TickMaker::hear(strategy))
                heard.push_back(std::move(key));
        }
        return heard;
    };
    move_to(5, 10);
    EXPECT_THAT(move_to(4, 5), ElementsAre("radio.position_gained"));
    // The Radio has told fourth place and he is back in fifth before it speaks again. For these
    // six seconds nobody corrects it; within the next three the strategy must, or he would go on
    // believing the old place.
    EXPECT_THAT(move_to(5, 6), IsEmpty()) << "to and fro";
    is_refused = true;
    // The loss is offered but not heard, so it has to stay open. The next call expects the same
    // key once more, and after that a full minute of silence.
    EXPECT_THAT(move_to(5, 3), ElementsAre("position.single_loss"));
    is_refused = false;
    EXPECT_THAT(move_to(5, 3), ElementsAre("position.single_loss")) << "now there is room for it";
    EXPECT_THAT(move_to(5, 60), IsEmpty());

    // With this level off the strategy's podium line is the only one for third place. Switching it
    // on again must not bring a second line about a place that he already knows.
    config.levels["6"].enabled = false;
    EXPECT_THAT(move_to(3, 20), ElementsAre("position.podium"));
    config.levels["6"].enabled = true;
    EXPECT_THAT(move_to(3, 60), IsEmpty()) << "he knows it from before";
    tick.laps_to_go = 0.03F;
    EXPECT_THAT(move_to(2, 20), IsEmpty()) << "the result tells it";
}

// Each row is one moment and the key that comes first, with an empty text for silence. The gap
// behind decides for third place with 2.5 laps to go: 1 second means defend, 9 means secure, and 2
// lies between the two and brings nothing.
TEST_F(RacePlan, the_place_that_he_holds_asks_for_something) {
    struct Case {
        std::int32_t position;
        float laps_to_go, ahead, behind;
        std::string_view heard;
    };
    // The "final" keys belong to the rows with 2 or 2.5 laps left. At 0.9 laps the "mid" keys are
    // back, and at 0.1 even an attack from 1 second is no longer told.
    constexpr Case cases[] = {{1, 10, 0, 1.2F, "position.leader_mid_pressure"},
                              {1, 10, 0, 3, ""},
                              {1, 0.9F, 0, 1.2F, "position.leader_mid_pressure"},
                              {1, 2, 0, 0.05F, ""},
                              {3, 2.5F, 4, 1, "position.podium_final_defend"},
                              {3, 2.5F, 4, 9, "position.podium_final_secure"},
                              {3, 2.5F, 4, 2, ""},
                              {8, 10, 1.5F, 9, "position.points_mid_attack"},
                              {8, 2, 5, 4, "position.points_final_hold"},
                              {8, 2, 5, 9, ""},
                              {8, 0.9F, 1, 9, "position.points_mid_attack"},
                              {8, 0.1F, 1, 9, ""},
                              {15, 10, 1, 1, ""},
                              {15, 2, 1, 1, "position.midfield_attack"}};
    for (const Case& now : cases) {
        SCOPED_TRACE(fmt::format("P{}, {} laps to go", now.position, now.laps_to_go));
        tick.laps_to_go = now.laps_to_go;
        tick.place = {
            .position = now.position, .ahead = Neighbour{1, now.ahead}, .behind = Neighbour{2, now.behind}};
        // A new Radio and a new strategy for each row keep an answer from being silenced by one
        // that an earlier row gave.
        analyses.get<Radio>() = {};
        PositionStrategy strategy;
        const auto heard = ask(strategy);
        EXPECT_EQ(heard.empty() ? "" : heard.front(), now.heard);
    }
}

TEST_F(RacePlan, a_lead_that_his_stop_will_cost_is_not_safe) {
    tick.place = {.position = 1, .field = 20, .behind = Neighbour{2, 9}};
    tick.standings.opponents = {{.id = 2, .pit_stops = 1}};
    // Starts from empty memories each time, so that a change in the answer comes from the stops
    // alone and not from the line having been told before.
    const auto advice = [&] {
        PositionStrategy strategy;
        analyses.get<Radio>() = {};
        return ask(strategy);
    };
    EXPECT_THAT(advice(), ElementsAre("position.leader_mid_comfortable"));
    frame.session.session_type = telemetry::session_type::race;
    // The car behind has stopped once and he has not, so a lead of 9 seconds is no comfort while a
    // stop is owed. The number stays at 1 for the last check too: there it is his own stop, making
    // them equal, that brings the line back.
    frame.session.missing_mandatory_pits = 1;
    EXPECT_THAT(advice(), IsEmpty());
    tick.own_pits.stops = 1;
    EXPECT_THAT(advice(), ElementsAre("position.leader_mid_comfortable")) << "as often as the other";
}

TEST_F(RacePlan, no_place_is_safe_from_a_quicker_car_or_held_by_who_catches_the_next) {
    // A gap is weighed against what the laps to go will do to it. In 2.9 laps a car that gains 800
    // ms a lap makes up 2.32 seconds, more than the 2 that the leader has. Over ten laps 200 ms
    // cost only 2 of 9 seconds, while 800 ms cost 8 and silence the praise.
    const struct {
        std::int32_t position;
        float laps_to_go, behind;
        std::int32_t behind_gains_ms, gains_on_ahead_ms;  // a lap; that one is 4.8 s away
        std::string_view strategy, on_place;
        std::int32_t laps = 6, lap = 0;  // that the others are on, and he when it is another
    } cases[] = {{1, 2.9F, 2, 0, 0, "position.leader_final_comfortable", ""},
                 {1, 2.9F, 2, 800, 0, "", ""},
                 {1, 10, 9, 200, 0, "position.leader_mid_comfortable", ""},
                 {1, 10, 9, 800, 0, "", ""},
                 {1, 10, 9, 800, 0, "", "", 3},
                 {1, 10, 9, 0, 0, "position.leader_mid_comfortable", "", 3},
                 {1, 10, 9, 0, 0, "", "", 2, 3},  // it has yet to end its first flying lap
                 {1, 10, 2, 800, 0, "position.leader_early_comfortable", "", 2},  // from the grid
                 {3, 2.9F, 6, 500, 0, "position.podium_final_secure", ""},
                 {3, 2.9F, 6, 2000, 0, "", "trackpos.protect_podium"},
                 {3, 2.9F, 6, 0, 500, "position.podium_final_secure", ""},
                 {3, 2.9F, 6, 0, 1500, "", "trackpos.worth_podium"},
                 {8, 2.9F, 4, 0, 500, "position.points_final_hold", "trackpos.protect_points"},
                 {8, 2.9F, 4, 0, 1500, "", "trackpos.worth_gap_chase"},
                 {8, 2.9F, 7, 2000, 0, "position.points_final_hold", "trackpos.protect_points"}};
    for (const auto& now : cases) {
        SCOPED_TRACE(fmt::format("P{}, {} and {} ms a lap, {} laps", now.position, now.behind_gains_ms,
                                 now.gains_on_ahead_ms, now.laps));
        analyses.get<Rivals>() = {};
        // Feeds the rivals one observation per lap, so the number of laps decides how much is
        // known of their pace. The lap number is added as milliseconds to all the times alike,
        // which makes each time differ from the last but leaves the differences between cars as
        // the row states them.
        for (std::int32_t lap = 1; lap <= now.laps; ++lap) {
            frame.lap_number = lap;
            frame.last_lap_time_ms = 100'000 + lap;
            telemetry::OpponentData ahead{.id = 1, .lap_number = lap, .is_active = true}, behind = ahead;
            behind.id = 2;
            // A positive number here makes the car ahead slower than he is: 1500 gives it 101.5
            // seconds against his 100. Over 2.9 laps that is 4.35 of the 4.8 seconds between them,
            // enough to chase rather than hold. At 500 ms it is only 1.45.
            ahead.last_lap_time_ms = ahead.best_lap_time_ms = 100'000 + lap + now.gains_on_ahead_ms;
            behind.last_lap_time_ms = behind.best_lap_time_ms = 100'000 + lap - now.behind_gains_ms;
            tick.standings.opponents = {ahead, behind};
            tick.standings.player_last_lap_time_ms = tick.standings.player_best_lap_time_ms = 100'000 + lap;
            analyses.get<Rivals>().observe(tick);
        }
        // Normally he is on the same lap as the others. The row with 2 and 3 puts him one further
        // on, before their third lap has been seen to end.
        frame.lap_number = now.lap > 0 ? now.lap : now.laps;
        tick.laps_to_go = now.laps_to_go;
        tick.place = {.position = now.position, .field = 20, .behind = Neighbour{2, now.behind}};
        if (now.position > 1) tick.place.ahead = Neighbour{1, 4.8F};
        // The analysis comes by value and the Radio is replaced, so the two advisers are heard
        // independently on the same moment. Only the first key within 20 seconds counts.
        const auto hears = [&](auto analysis) {
            analyses.get<Radio>() = {};
            const auto heard = drive(analysis, 20);
            return heard.empty() ? "" : heard.front();
        };
        EXPECT_EQ(hears(PositionStrategy()), now.strategy);
        // The leader has no car ahead and is not put to TrackPosition, so the last text in his
        // rows is not compared with anything.
        if (now.position > 1) {
            EXPECT_EQ(hears(TrackPosition()), now.on_place);
        }
    }
}

// Seconds owed are taken off the gap on the road. A lead of 3.4 becomes minus 1.6 when he owes 5,
// so the comfort goes; one of 9 still leaves 4 and keeps it. If the car 1 second ahead owes 5,
// third place has no need to attack near the end.
TEST_F(RacePlan, the_seconds_that_the_flag_adds_decide_what_a_gap_is_worth) {
    const struct {
        std::int32_t position;
        float laps_to_go, ahead, behind;
        std::string_view heard, when_he_owes_5_s, when_the_car_ahead_does;
    } cases[] = {
        {1, 2, 0, 3.4F, "leader_final_comfortable", "", "leader_final_comfortable"},
        {1, 2, 0, 9, "leader_final_comfortable", "leader_final_comfortable", "leader_final_comfortable"},
        {1, 2, 0, 1, "leader_final_pressure", "leader_final_pressure", "leader_final_pressure"},
        {1, 10, 0, 7, "leader_mid_comfortable", "", "leader_mid_comfortable"},
        {3, 2, 4, 6, "podium_final_secure", "", "podium_final_secure"},
        {3, 2, 1, 9, "podium_final_attack", "podium_final_attack", "podium_final_secure"},
        {3, 10, 1, 9, "podium_mid_attack", "podium_mid_attack", "podium_mid_attack"},
        {8, 2, 5, 4, "points_final_hold", "", "points_final_hold"},
        {11, 2, 1, 9, "midfield_attack", "midfield_attack", ""}};
    const auto advice = [&] {
        PositionStrategy strategy;
        analyses.get<Radio>() = {};
        const auto heard = ask(strategy);
        // The table leaves out what stands before the dot, so the key is cut just behind it.
        return heard.empty() ? "" : heard.front().substr(heard.front().find('.') + 1);
    };
    for (const auto& now : cases) {
        SCOPED_TRACE(
            fmt::format("P{}, {} laps to go, {} s behind", now.position, now.laps_to_go, now.behind));
        telemetry::OpponentData ahead{.id = 1}, behind{.id = 2};
        // Sets who owes what and rebuilds the opponents, because the list in the standings holds
        // copies and a later change to the two locals would not reach it.
        const auto set = [&](int own, int of_ahead, int of_behind) {
            frame.penalty = own > 0 ? telemetry::Penalty::added_time : telemetry::Penalty::none;
            frame.penalty_time_seconds = static_cast<float>(own);
            ahead.penalties_seconds = static_cast<std::uint8_t>(of_ahead);
            behind.penalties_seconds = static_cast<std::uint8_t>(of_behind);
            tick.standings.opponents = {ahead, behind};
        };
        tick.laps_to_go = now.laps_to_go;
        tick.place = {.position = now.position, .field = 20, .behind = Neighbour{2, now.behind}};
        if (now.position > 1) tick.place.ahead = Neighbour{1, now.ahead};
        set(0, 0, 0);
        EXPECT_EQ(advice(), now.heard);
        set(5, 0, 0);
        EXPECT_EQ(advice(), now.when_he_owes_5_s);
        // The penalty is still marked as added time but its seconds read 0. The answer must then
        // match that for 5 seconds, not that for none. Rows with 9 seconds behind are left out, as
        // their answer rests on the exact number.
        if (now.behind < 9) {
            frame.penalty_time_seconds = 0;
            EXPECT_EQ(advice(), now.when_he_owes_5_s) << "some games tell no seconds";
        }
        set(5, 5, 5);
        // When all three owe the same, the differences between them are those on the road, so the
        // answer is again the one without penalties.
        EXPECT_EQ(advice(), now.heard) << "they all do";
        set(0, 5, 0);
        EXPECT_EQ(advice(), now.when_the_car_ahead_does);
    }
}

// A known wetness decides, and rain fills in only when it is missing. Softs with unknown wetness
// and rain at 0.8 get no comfort. Wets do at no rain, since a track of unknown wetness may still
// be wet, but not when it is known to be dry.
TEST_F(RacePlan, no_place_is_safe_on_the_wrong_tyres) {
    const struct {
        const char* tyres;
        std::optional<float> wetness, rain;
        bool is_safe;
    } cases[] = {{"Soft", 0, 0, true},   {"Soft", 0.8F, 0, false}, {"Soft", {}, 0.8F, false},
                 {"Wet", 0.8F, 0, true}, {"Wet", 0, 0, false},     {"Wet", {}, 0, true}};
    for (const auto& [tyres, wetness, rain, is_safe] : cases)
        for (const std::int32_t position : {1, 3}) {
            // Wetness may be missing and prints as -1, while rain is read without a check, so a
            // new row must give it a value.
            SCOPED_TRACE(fmt::format("P{}, {}, {}, {}", position, tyres, wetness.value_or(-1), *rain));
            frame.tyre_compound_name = tyres;
            frame.session.wetness = wetness;
            frame.session.rain_level = rain;
            tick.laps_to_go = 2.5F;
            tick.place = {
                .position = position, .field = 20, .ahead = Neighbour{1, 9}, .behind = Neighbour{2, 9}};
            analyses.get<Radio>() = {};
            PositionStrategy strategy;
            EXPECT_EQ(ask(strategy).size(), is_safe);
            // At 1 second the car behind is worth a line on any tyres, which shows that the
            // silence above concerns comfort only and not the place as a whole.
            tick.place.behind->gap = 1;
            strategy = {};
            EXPECT_EQ(ask(strategy).size(), 1) << "a car right behind is told anyhow";
        }
}

// "Protect the points" and "Attack" come from two analyses.
TEST_F(RacePlan, one_engineer_has_one_opinion) {
    // Turns a key into a direction: 1 for going forward, -1 for holding, 0 for silence or the
    // leader. Emptiness has to be tested first, because the word search reads the first key.
    const auto opinion_of = [](const std::vector<std::string>& keys) {
        const auto has = [&](std::string_view word) { return keys.at(0).find(word) != std::string::npos; };
        if (keys.empty() || has("leader")) return 0;
        return has("attack") || has("worth") ? 1 : -1;
    };
    // Five places, four distances to the flag, two gaps behind and two tyre temperatures make 80
    // moments, all with a car 0.8 seconds ahead to tempt one adviser while the other may want to
    // hold.
    for (const std::int32_t position : {2, 6, 10, 11, 14})
        for (const float laps : {1.9F, 3.0F, 5.0F, 8.0F})
            for (const float behind : {0.3F, 9.0F})
                for (const float tyres : {85.0F, 110.0F}) {
                    frame.tyre_core_temp = telemetry::Wheels{tyres, tyres, tyres, tyres};
                    tick.laps_to_go = laps;
                    tick.place = {.position = position,
                                  .field = 20,
                                  .ahead = Neighbour{1, 0.8F},
                                  .behind = Neighbour{2, behind}};
                    PositionStrategy strategy;
                    TrackPosition advice;
                    analyses.get<Radio>() = {};
                    const int first = opinion_of(ask(strategy));
                    analyses.get<Radio>() = {};
                    // The product is negative only when one says attack and the other hold.
                    // Silence counts as 0 and agrees with both.
                    EXPECT_GE(first * opinion_of(ask(advice)), 0)
                        << "P" << position << ", " << laps << " laps, " << behind << ", " << tyres
                        << " degrees";
                }
}

TEST_F(RacePlan, the_laps_to_go_are_counted_once) {
    PositionStrategy strategy;
    TrackPosition advice;
    tick.laps_to_go = 2.5F;
    tick.place = {.position = 6, .field = 20, .ahead = Neighbour{1, 3.1F}, .behind = Neighbour{2, 4}};
    // Only asked and not heard, so the same advice is still due a minute and a lap later. Once the
    // strategy has been heard with it, TrackPosition must not bring the same thing in other words.
    EXPECT_THAT(ask(strategy), ElementsAre("position.points_final_hold"));
    wait(60);
    ++frame.lap_number;
    EXPECT_THAT(drive(strategy, 60), ElementsAre("position.points_final_hold")) << "nobody heard it";
    EXPECT_THAT(drive(advice, 60), IsEmpty());
    // Closing from 3.1 to 1.9 seconds changes the advice from holding to attacking, and a changed
    // advice may be told although the old one was just heard.
    tick.place.ahead->gap = 1.9F;
    EXPECT_THAT(drive(strategy, 60), ElementsAre("position.points_mid_attack")) << "that is news";
    tick.laps_to_go = 2.04F;
    EXPECT_THAT(drive(strategy, 60), IsEmpty()) << "2 to go, and so it will be behind the line";
}

TEST_F(RacePlan, nobody_holds_his_place_who_has_still_to_refuel) {
    tick.laps_to_go = 2.5F;
    tick.place = {.position = 8, .ahead = Neighbour{1, 5}, .behind = Neighbour{2, 4}};
    tick.fuel_per_lap = 3;
    // The 2.5 laps to go need 7.5 litres at 3 a lap. With 6 he must stop again and there is no
    // place to hold; with 9 he gets through. The 7 below merely tells the two apart.
    for (const float litres : {6.0F, 9.0F}) {
        frame.fuel = litres;
        PositionStrategy strategy;
        EXPECT_EQ(ask(strategy).size(), litres > 7) << litres;
    }
    analyses.get<Radio>() = {};
    // The tank still holds the 9 litres of the last pass, so the silence here comes from the
    // missing car behind and not from the fuel.
    tick.place.behind.reset();
    PositionStrategy strategy;
    EXPECT_THAT(ask(strategy), IsEmpty()) << "nor who is last";
}

TEST_F(RacePlan, no_place_is_safe_for_who_does_not_save_enough) {
    tick.laps_to_go = 2.5F;
    tick.fuel_per_lap = 3;
    tick.saves_fuel = true;
    for (const std::int32_t position : {1, 3})
        for (const float litres : {6.5F, 8.0F}) {
            // Saving fuel does not help when the amount is too small: 6.5 litres fall short of the
            // 7.5 needed and silence the comfort of 9 seconds on both sides, while 8 litres leave
            // it standing.
            frame.fuel = litres;
            tick.place = {
                .position = position, .field = 20, .ahead = Neighbour{1, 9}, .behind = Neighbour{2, 9}};
            analyses.get<Radio>() = {};
            PositionStrategy strategy;
            EXPECT_EQ(ask(strategy).size(), litres > 7.5F) << "P" << position << ", " << litres << " l";
        }
}

TEST_F(RacePlan, no_place_is_protected_before_a_stop) {
    tick.laps_to_go = 2.5F;
    tick.place = {.position = 4, .field = 20, .ahead = Neighbour{3, 4}, .behind = Neighbour{5, 1}};
    // A penalty that has to be served will cost the place whatever he does now, so the advice to
    // protect it must be missing for the whole minute. Without one it is told exactly once.
    for (const auto penalty : {telemetry::Penalty::none, telemetry::Penalty::to_serve}) {
        frame.penalty = penalty;
        TrackPosition advice;
        const auto heard = drive(advice, 60);
        EXPECT_EQ(std::ranges::count(heard, "trackpos.protect_points"), penalty == telemetry::Penalty::none);
    }
}

TEST_F(RacePlan, who_saves_fuel_hears_of_no_safe_place_that_seconds_may_cost) {
    tick.laps_to_go = 8;
    tick.saves_fuel = true;
    frame.penalty_time_seconds = 5;
    // The 5 seconds stand in the frame throughout but count only when the penalty is of added
    // time. Gaps of 3.4 and 5.5 then shrink to minus 1.6 and 0.5 and earn no praise; 9.5 leaves
    // 4.5 and does.
    for (const auto& [behind, owes, is_safe] :
         {std::tuple(3.4F, false, true), {3.4F, true, false}, {5.5F, true, false}, {9.5F, true, true}}) {
        frame.penalty = owes ? telemetry::Penalty::added_time : telemetry::Penalty::none;
        tick.place = {.position = 5, .field = 20, .behind = Neighbour{2, behind}};
        analyses.get<Radio>() = {};
        TrackPosition advice;
        EXPECT_EQ(std::ranges::count(drive(advice, 60), "trackpos.protect_gap_comfortable"), is_safe)
            << behind;
    }
}

TEST_F(RacePlan, he_hears_his_new_place_before_that_of_the_car_behind) {
    Defending defending;
    Radio& radio = analyses.get<Radio>();
    tick.standings.total_cars = 20;
    // Brings a car half a second behind into each place, so that the defending rule has something
    // to say at the same moment as the Radio. The Radio is heard first on each tick and the keys
    // are kept in that order.
    const auto drive_at = [&](std::int32_t place, double seconds) {
        tick.place = {.position = place, .field = 20, .behind = Neighbour{place + 1, 0.5F}};
        std::vector<std::string> heard;
        for (const double end = tick.now + seconds; tick.now < end; wait(0.5)) {
            for (std::string& key : hear(radio)) heard.push_back(std::move(key));
            for (std::string& key : TickMaker::hear(defending)) heard.push_back(std::move(key));
        }
        return heard;
    };
    drive_at(5, 1);
    wait(60);
    // The place is marked as just taken. The matcher checks the order too: first the new place,
    // then the car that threatens it.
    tick.place_held_s = 0;
    EXPECT_THAT(drive_at(4, 10), ElementsAre("radio.position_gained", "def.trans_critical"));
}

TEST_F(RacePlan, the_gaps_set_the_aim_and_the_lap_time_that_it_takes) {
    GapManagement management;
    EXPECT_THAT(drive(management, 10), IsEmpty()) << "nobody knows where the others are";
    management = {};
    // Without neighbours the gaps may simply be unknown. Only this flag tells that there is really
    // nobody near, and then he may cruise.
    tick.place.is_alone = true;
    EXPECT_THAT(drive(management, 10), ElementsAre("gapmgmt.cruise"));
    tick.place.behind = Neighbour{6, 1.6F};
    EXPECT_THAT(drive(management, 10), IsEmpty()) << "the driver has just heard something";
    // Three laps with the gap at 1.6, 1.3 and 1 second show a loss of 0.3 a lap. The laps must end
    // through this helper, as the gap is compared from line to line.
    end_lap(management, 100);
    tick.place.behind->gap = 1.3F;
    end_lap(management, 100);
    tick.place.behind->gap = 1;
    end_lap(management, 100);
    EXPECT_THAT(drive(management, 30), ElementsAre("gapmgmt.target_losing"));
    tick.place.behind.reset();
    tick.place.ahead = Neighbour{4, 1.5F};
    EXPECT_THAT(drive(management, 30), ElementsAre("gapmgmt.close_push"));
    tick.place.ahead->gap = 4;
    EXPECT_THAT(drive(management, 30), ElementsAre("gapmgmt.maintain_ahead"));
    // With 4 seconds behind him, a penalty of 3 leaves 1 second and a line is due. One of 5 leaves
    // him a second short, and nothing may be said.
    for (const bool is_enough : {false, true}) {
        management = {};
        tick.place = {.position = 5, .field = 20, .behind = Neighbour{6, 4}};
        frame.penalty = telemetry::Penalty::added_time;
        frame.penalty_time_seconds = is_enough ? 3 : 5;
        end_lap(management, 100);
        EXPECT_EQ(drive(management, 30).size(), is_enough) << "the flag adds seconds to his time";
    }
}

TEST_F(RacePlan, a_gap_is_enough_when_it_lasts_to_the_flag) {
    for (const auto& [laps_to_go, heard] :
         {std::pair(10.0F, "gapmgmt.target_losing"), {1.5F, "gapmgmt.target_already_enough"}}) {
        GapManagement management;
        tick.laps_to_go = laps_to_go;
        tick.place = {.position = 5, .field = 20, .behind = Neighbour{6, 1.9F}};
        drive(management, 10);
        end_lap(management, 99);
        // The gap shrinks by 0.25 a lap down to 1.9. Ten more laps would cost 2.5 seconds and lose
        // the place; 1.5 laps cost about 0.4, so the gap he has is already enough.
        for (const float gap : {2.4F, 2.15F, 1.9F}) {
            tick.place.behind->gap = gap;
            end_lap(management, 100);
        }
        EXPECT_THAT(drive(management, 30), ElementsAre(heard)) << laps_to_go;
    }
    tick.laps_to_go = 10;
    // At 800 ms a lap the car 7 seconds behind would make up 8 seconds in the ten laps left, so he
    // may not cruise although he is alone for now. At equal pace he may.
    for (const std::int32_t gains_ms : {0, 800}) {
        GapManagement management;
        tick.place = {.position = 5, .field = 20, .behind = Neighbour{6, 7}, .is_alone = true};
        tick.standings.player_last_lap_time_ms = tick.standings.player_best_lap_time_ms = 100'000;
        tick.standings.opponents = {{.id = 6,
                                     .lap_number = frame.lap_number,
                                     .last_lap_time_ms = 100'000 - gains_ms,
                                     .best_lap_time_ms = 100'000 - gains_ms}};
        EXPECT_EQ(drive(management, 10).size(), gains_ms == 0) << "nobody is near, yet";
    }
}

TEST_F(RacePlan, a_lap_time_to_aim_for_comes_of_three_clean_laps) {
    struct Case {
        std::string_view what;
        std::vector<double> laps;  // below 0: under yellow
        bool has_target;
    };
    // A target needs at least three laps to rest on and a last lap that fits them. A last lap of
    // 108 after three of 100 takes the target away and one more normal lap gives it back. Laps
    // under yellow do not count, so the safety car case is left with two.
    const std::array cases{Case{"two laps", {100, 100}, false},
                           Case{"three laps", {100, 100, 100}, true},
                           Case{"a spin on the last", {100, 100, 100, 108}, false},
                           Case{"... and a lap later", {100, 100, 100, 108, 100}, true},
                           Case{"a safety car", {100, -160, -160, 100}, false},
                           Case{"rain", {100, 100, 100, 100, 112}, false}};
    for (const Case& now : cases) {
        SCOPED_TRACE(now.what);
        GapManagement management;
        float gap = 2;
        for (const double lap : now.laps) {
            // The gap shrinks by a quarter second before each line, so that there is a loss for
            // the target to answer.
            tick.place.behind = Neighbour{6, gap -= 0.25F};
            end_lap(management, std::fabs(lap), lap < 0);
        }
        const auto heard = drive(management, 60);
        // This key carries no lap time, so hearing it does not count as having been given a
        // target.
        const auto tells_time = [](const std::string& key) { return key != "gapmgmt.build_stable"; };
        EXPECT_EQ(std::ranges::any_of(heard, tells_time), now.has_target) << testing::PrintToString(heard);
    }
}

TEST_F(RacePlan, nobody_fights_under_yellow) {
    tick.place = {.position = 6, .field = 20, .ahead = Neighbour{5, 0.8F}, .behind = Neighbour{7, 1.2F}};
    frame.lap_number = 7;
    frame.current_lap_time_ms = 50'000;
    frame.session.session_type = telemetry::session_type::race;
    frame.session.session_phase = telemetry::session_phase::running;
    // One yes out of three is enough here. The expectations of false are therefore the strict
    // ones: no fighting, no word from the strategy within 30 seconds and no overtaking aids.
    const auto is_any_heard = [&] {
        PositionStrategy strategy;
        return may_fight(tick) || !drive(strategy, 30).empty() || OvertakingAids::matter(tick);
    };
    ASSERT_TRUE(is_any_heard());
    frame.session.flag_status = telemetry::flag_status::yellow;
    EXPECT_FALSE(is_any_heard());
    frame.session.flag_status = telemetry::flag_status::green;
    frame.session.global_yellow = true;
    EXPECT_TRUE(is_any_heard()) << "it may be out in another sector";
    // The flag that he sees is still green, so the safety car has to be enough to stop the
    // fighting.
    frame.session.safety_car_status = telemetry::safety_car::full;
    EXPECT_FALSE(is_any_heard());
}

TEST_F(RacePlan, a_car_on_his_bumper_is_no_good_gap) {
    // Both gaps are met in the last lap with one finished lap behind him. At 1.5 seconds he hears
    // a line, at 0.1 none, as the car is about to pass.
    for (const float gap : {0.1F, 1.5F}) {
        GapManagement management;
        end_lap(management, 100);
        tick.laps_to_go = 0.9F;
        tick.place.behind = Neighbour{6, gap};
        EXPECT_EQ(drive(management, 10).size(), gap > 1) << gap;
    }
    tick.laps_to_go = 0.03F;
    EXPECT_FALSE(GapManagement::matters(tick)) << "he sees the flag";
    tick.laps_to_go = 1.02F;
    EXPECT_FALSE(GapManagement::matters(tick)) << "he is about to hear of the last lap";
}

TEST_F(RacePlan, who_is_being_caught_has_no_good_pace) {
    struct Case {
        double last_lap;
        float gap_at_line, gap;
        bool is_praised;
    };
    // The first row is the only one with steady laps and a steady gap. A last lap of 106 spoils
    // the second; in the third the gap has fallen from 2.4 at the line to 1.8 since, so the car is
    // catching him.
    for (const auto& [last_lap, gap_at_line, gap, is_praised] :
         {Case{100, 1.8F, 1.8F, true}, {106, 1.8F, 1.8F, false}, {100, 2.4F, 1.8F, false}}) {
        GapManagement management;
        for (const double lap : {100.0, 100.0, last_lap}) {
            tick.place.behind = Neighbour{6, gap_at_line};
            end_lap(management, lap);
        }
        tick.laps_to_go = 0.9F;  // no lap time to aim for any more
        tick.place.behind->gap = gap;
        EXPECT_EQ(drive(management, 10).size(), is_praised) << last_lap << " " << gap;
    }
}

TEST_F(RacePlan, whoever_is_faster_gets_there) {
    struct Case {
        float behind, behind_lap, ahead, ahead_lap;
        std::string_view heard;
        float laps_to_go = 60;
    };
    // What counts is the number of laps until the cars meet, against his own lap of 100. From 10
    // seconds at 0.3 a lap that takes about 33 laps: a threat with 60 to go, none with 30. From 5
    // seconds at 2 a lap it takes 2.5, just within the 2.99 left. A lap of 60 seconds is too odd
    // to be believed.
    constexpr Case cases[] = {
        {1.9F, 99, 20, 100, "racepace.threat_critical"}, {4, 99, 20, 100, "racepace.threat_high"},
        {10, 99.7F, 20, 100, "racepace.threat_medium"},  {20, 99.7F, 2, 101, "racepace.attack_near"},
        {20, 100, 10, 101, "racepace.attack_far"},       {20, 100, 10, 100, "racepace.trend_stable"},
        {5, 60, 10, 100, "racepace.trend_stable"},       {10, 99.7F, 20, 100, "racepace.trend_stable", 30},
        {5, 98, 20, 100, "racepace.threat_high", 2.99F}};  // on the last lap
    for (const Case& now : cases) {
        SCOPED_TRACE(now.heard);
        tick.laps_to_go = now.laps_to_go;
        RacePace pace;
        analyses.get<Rivals>() = {};
        telemetry::OpponentData ahead{.id = 4, .name = "Ada Quick", .is_active = true}, behind = ahead;
        behind.id = 6;
        tick.place.ahead = Neighbour{4, now.ahead};
        tick.place.behind = Neighbour{6, now.behind};
        std::vector<std::string> heard;
        for (int lap = 1; lap <= 5; ++lap) {
            ahead.lap_number = lap + 1;
            behind.lap_number = lap;  // it has yet to cross the line
            ahead.last_lap_time_ms = static_cast<std::int32_t>(now.ahead_lap * 1000) + lap;
            behind.last_lap_time_ms = static_cast<std::int32_t>(now.behind_lap * 1000) + lap;
            tick.standings.opponents = {ahead, behind};
            analyses.get<Rivals>().observe(tick);
            // The first observation only gives the rivals a start to compare with, so the pace is
            // asked from the second lap on.
            if (lap == 1) continue;
            LapResult result{.driven = {.lap_time = 100, .lap_number = lap}};
            tick.lap = &result;
            // A lap may pass without news, so the latest answer that said something is kept for
            // the comparison.
            if (auto news = ask(pace); !news.empty()) heard = std::move(news);
            tick.lap = nullptr;
            wait(100);
        }
        EXPECT_THAT(heard, ElementsAre(now.heard));
    }
}

// "You can have that place. #28, ahead of you, is 0.5 seconds a lap faster."
TEST_F(RacePlan, nobody_is_sent_after_a_car_that_is_quicker_on_every_lap) {
    // He laps at 100 seconds, so the car ahead is quicker by 500, 280 and 50 ms. Only the last is
    // close enough for an attack to make sense; for the other two both advisers have to keep quiet
    // despite a gap of 0.7 seconds.
    for (const auto& [lap_of_other_ms, is_sent] :
         {std::pair(99'500, false), {99'720, false}, {99'950, true}}) {
        SCOPED_TRACE(lap_of_other_ms);
        analyses.get<Rivals>() = {};
        tick.place = {.position = 6, .field = 20, .ahead = Neighbour{4, 0.7F}, .behind = Neighbour{7, 9}};
        telemetry::OpponentData ahead{.id = 4, .name = "Ada Quick", .is_active = true};
        for (std::int32_t lap = 1; lap <= 5; ++lap, wait(100)) {
            frame.lap_number = ahead.lap_number = lap;
            frame.last_lap_time_ms = 100'000 + lap;
            ahead.last_lap_time_ms = lap_of_other_ms + lap;
            tick.standings.opponents = {ahead};
            analyses.get<Rivals>().observe(tick);
        }
        analyses.get<Radio>() = {};
        PositionStrategy strategy;
        EXPECT_EQ(ask(strategy).empty(), !is_sent);
        analyses.get<Radio>() = {};
        TrackPosition advice;
        EXPECT_EQ(ask(advice).empty(), !is_sent);
    }
}

// Both lose two tenths with each lap on their tires, and both change them at the end of lap 6.
TEST_F(RacePlan, laps_are_held_against_those_on_equal_tires) {
    // Lap 1 gives 100, lap 6 gives 101, and lap 7 starts again at 100. Lap 0 is also asked for, as
    // the time before the other's first lap, and comes out as 101.
    const auto lap_time = [](int lap) { return 100 + 0.2 * ((lap + 5) % 6); };
    for (const double gain : {0.0, 0.4}) {
        RacePace pace;
        Rivals& rivals = analyses.get<Rivals>() = {};
        tick.own_pits.stops = 0;
        tick.place.ahead.reset();
        tick.place.behind = Neighbour{6, 4};
        tick.standings.opponents = {{.id = 6, .name = "Ada Quick", .is_active = true}};
        telemetry::OpponentData& behind = tick.standings.opponents.front();
        // The rivals learn of a stop only from what they observe, so each change of location gets
        // an observation of its own and some time before the next.
        const auto see_at = [&](telemetry::CarLocation place) {
            behind.pit_status = place;
            rivals.observe(tick);
            wait(20);
        };
        std::vector<int> warned;
        for (int lap = 1; lap <= 12; ++lap) {
            if (lap == 7) see_at(telemetry::CarLocation::InPitLane);
            see_at(telemetry::CarLocation::OnTrack);
            behind.lap_number = lap;  // it has yet to cross the line
            // The other is still on this lap, so his latest time is from the one before, on tires
            // a lap fresher. At lap 5 that reads 100.6 against 100.8 and looks like a gain of 0.2,
            // although both are equally fast.
            behind.last_lap_time_ms = static_cast<std::int32_t>((lap_time(lap - 1) - gain) * 1000);
            see_at(telemetry::CarLocation::OnTrack);
            tick.own_pits.stops = lap < 6 ? 0 : 1;
            LapResult result{
                .driven = {.lap_time = lap_time(lap), .lap_number = lap, .visited_pit_lane = lap == 6}};
            tick.lap = &result;
            for (const std::string& key : ask(pace))
                if (key.starts_with("racepace.threat")) warned.push_back(lap);
            tick.lap = nullptr;
            wait(60);
        }
        // Equal cars must bring no warning at all, neither from the lap of difference nor from the
        // stops. A real gain of 0.4 is told on lap 5, stays silent around the stops, and returns
        // from lap 10 when there are enough laps on the new tires.
        EXPECT_EQ(warned, gain > 0 ? (std::vector{5, 10, 11, 12}) : std::vector<int>());
    }
}

TEST_F(RacePlan, one_slow_lap_makes_no_trend) {
    using Laps = std::array<double, 3>;
    // The first row has one slow lap between two good ones and ends where it began, so it is
    // stable. The others move the same way twice, by 0.3 and then 0.2, and that makes a trend.
    for (const auto& [laps, heard] : {std::pair(Laps{100, 100.7, 99.99}, "racepace.trend_stable"),
                                      {{100, 100.3, 100.5}, "racepace.trend_declining"},
                                      {{100, 99.7, 99.5}, "racepace.trend_improving"}}) {
        RacePace pace;
        std::vector<std::string> last;
        for (std::int32_t lap = 2; const double seconds : laps) {
            LapResult result{.driven = {.lap_time = seconds, .lap_number = lap++}};
            tick.lap = &result;
            // Overwritten on each lap, so only the answer after the third one is compared.
            last = ask(pace);
            tick.lap = nullptr;
        }
        EXPECT_THAT(last, ElementsAre(heard));
    }
}

TEST(RecentLaps, wait_for_a_game_that_shows_the_time_late) {
    RecentLaps laps;
    // Puts the pit flag last so that it can be left out. The answer is true when a lap has been
    // counted, which needs its time and not just a new lap number.
    const auto follow = [&](std::int32_t lap, std::int32_t ms, double now, bool in_pits = false) {
        return laps.follow(lap, ms, in_pits, now);
    };
    EXPECT_FALSE(follow(3, 100'000, 0));
    // The lap number has moved on but the time is still that of the lap before. Counting now would
    // take the old time twice; the right one follows a second later.
    EXPECT_FALSE(follow(4, 100'000, 1));
    EXPECT_TRUE(follow(4, 101'000, 2));
    EXPECT_FALSE(follow(4, 101'000, 20));
    EXPECT_FALSE(follow(5, 101'000, 100));
    // A time that is still unchanged ten seconds into the lap is taken as a real one: the new lap
    // was just as long as the last.
    EXPECT_TRUE(follow(5, 101'000, 110)) << "just as long";
    // Two laps have been counted so far, which is too few for a pace. The time of 100 seconds was
    // there at the first look and is not among them.
    EXPECT_FALSE(laps.pace());
    EXPECT_TRUE(follow(6, 150'000, 200));
    // The counted laps are 101, 101 and 150 seconds. Their mean would be about 117, so the slow
    // one must not pull the pace away from 101.
    EXPECT_FLOAT_EQ(laps.pace().value(), 101) << "without the spin";
    // Being seen in the pits on lap 6 also marks the laps around the stop: neither the one that
    // ends there nor the one that leads out is counted, and the next full lap is.
    follow(6, 150'000, 290, true);
    EXPECT_FALSE(follow(7, 108'000, 300, true)) << "into the pits";
    EXPECT_FALSE(follow(8, 109'000, 400)) << "and out of them";
    EXPECT_TRUE(follow(9, 102'000, 500));
}

}
