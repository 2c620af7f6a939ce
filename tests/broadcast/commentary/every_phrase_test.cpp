/*
 * Builds every kind of call and answer from a small made-up field and checks the finished
 * sentences. A job is an event with its time, session and cars; together with recorded looks at
 * the field it becomes a Phrase, which names pools of wording, and all_lines writes out its
 * variants. The tables of jobs, answers and discussions feed several tests, so a new entry is
 * checked for its key, its wording and the pools it uses. The last test also requires that no pool
 * is left unused.
 */
#include "base/text.h"
#include "broadcast/commentary/analyst.h"
#include "broadcast/commentary/lead_calls.h"
#include "broadcast/commentary/made_up_field.h"
#include "broadcast/commentary/quiet_spells.h"
#include "broadcast/commentary/replays.h"
#include "has_pattern.h"
#include "telemetry/frame/session_codes.h"

#include <gmock/gmock.h>

#include <algorithm>

namespace commentary {
namespace {

// Ann, Bea, Cat, ... run in this order, 1.2 s apart, when the look is taken at 500 ms.
const CarList& drivers() {
    // Built once and shared by the jobs. The car id is also the index in this list, and the race
    // number is the id plus seven.
    static const auto list =
        std::make_shared<const std::vector<CarEntry>>(std::vector<CarEntry>{{"7", "Ann", 0},
                                                                            {"8", "Bea", 1},
                                                                            {"9", "Cat", 2},
                                                                            {"10", "Dan", 3},
                                                                            {"11", "Eve", 4},
                                                                            {"12", "Fay", 5}});
    return list;
}

// The position is the id plus one. Ann gets a gap of 1200 ms as well, although nobody is in front
// of her.
overlays::Field field_in_order() {
    overlays::Field field;
    for (const CarEntry& car : *drivers())
        field.cars.push_back({.id = car.car,
                              .name = car.driver,
                              .race_position = car.car + 1,
                              .pit_status = telemetry::CarLocation::OnTrack,
                              .car_number = car.car_number,
                              .gap_to_front_ms = 1200});
    return field;
}
// The age of this look decides what may be said. An overtake at 500 ms can quote a gap and one at
// 1500 ms cannot. An accident at 1500 ms still mentions who ran second, and at 20,000 ms it no
// longer does.
FieldLooks one_look() {
    FieldLooks looks;
    looks.record_field_look(500, field_in_order());
    return looks;
}
// Ann has come in, and Bea has passed her.
FieldLooks looks_behind_her_stop() {
    // Holds two looks five seconds apart: Ann leads in the first, and in the second she is in the
    // pit lane in second place behind Bea.
    overlays::Field field = field_in_order();
    FieldLooks looks = one_look();
    field.cars[0].pit_status = telemetry::CarLocation::InPitLane;
    std::swap(field.cars[0].race_position, field.cars[1].race_position);
    looks.record_field_look(5500, field);
    return looks;
}

// The tests unpack this in the order key, job, looks, so the order of the fields matters. Cases
// that need no history get the single look.
struct Case {
    std::string_view key;
    CommentaryJob job;
    FieldLooks looks = one_look();
};

// Makes a job with the shared drivers. The session is a race unless a case says otherwise.
CommentaryJob at(EventTime time, Happening what, SessionKind session = SessionKind::race) {
    return {.what = std::move(what), .event_time = time, .session = session, .cars = drivers()};
}
CommentaryJob plain(Happening what) { return at(1500, std::move(what)); }  // has no time for a fact

std::vector<Case> every_job() {
    const auto& all = *drivers();
    // Has a value in each field, so that the weather sentence has to find words for all of them,
    // including a temperature below zero.
    const WeatherRecord weather{.track_temperature = std::int16_t{-2},
                                .air_temperature = std::int16_t{22},
                                .rain = std::uint8_t{9},
                                .clouds = std::uint8_t{4},
                                .wet_track = true,
                                .rain_within_10_minutes = true,
                                .rain_within_30_minutes = true};
    std::vector<GridEntry> grid;
    grid.reserve(all.size());
    for (const CarEntry& car : all)
        grid.push_back({static_cast<std::uint16_t>(car.car + 1), car.car_number, car.driver, car.car});
    using enum PenaltyCode;
    // Cases with the same event differ in one detail that changes the key. "Nowhere" has no
    // briefing, so its key lacks "_track". In an Overtake the last two numbers are the old and the
    // new position: Fay from seventh to sixth past Eve is a pass, from eighth to sixth is a plain
    // overtake, and from fourth to sixth is a loss. A key may come twice, and a search by key then
    // finds the first.
    std::vector<Case> cases{
        {"session_start_quali_track", at(0, SessionStart{"Spa", weather}, SessionKind::qualifying)},
        {"session_start_quali", at(0, SessionStart{"Nowhere", weather}, SessionKind::qualifying)},
        {"session_start_practice_track", at(0, SessionStart{"Spa", {}}, SessionKind::practice)},
        {"session_start_practice", at(0, SessionStart{}, SessionKind::practice)},
        {"starting_grid", plain(StartingGrid{{grid[0], grid[1]}})},
        {"starting_grid", plain(StartingGrid{grid})},
        {"formation_lap", plain(FormationLap{weather})},
        {"grid_walk", plain(GridWalk{"Ann", "7", 0, 12, true})},
        {"race_start", plain(RaceStart{})},
        {"race_start", plain(RaceStart{all[0], {all[0]}})},
        {"race_start", plain(RaceStart{all[0], {all[0], all[1]}})},
        {"leader_on_camera", plain(LeaderOnCamera{"Ann", 0})},
        {"overtake_lead_pass", at(1500, Overtake{"Ann", "Bea", 0, 2, 1}, SessionKind::practice)},
        {"overtake_lead", at(1500, Overtake{"Ann", "Bea", 0, 5, 1}, SessionKind::practice)},
        {"new_leader", plain(Overtake{"Ann", "Bea", 0, 2, 1, true})},
        {"overtake_pass", plain(Overtake{"Fay", "Eve", 5, 7, 6})},
        {"overtake", plain(Overtake{"Fay", "Eve", 5, 8, 6})},
        {"overtake_loss", plain(Overtake{"Fay", {}, 5, 4, 6})},
        {"overtake_fact_ahead", at(500, Overtake{"Fay", "Eve", 5, 7, 6})},
        {"overtake_big_lead_margin", at(500, Overtake{"Ann", "Bea", 0, 2, 1})},
        {"overtake_big_lead", plain(Overtake{"Ann", {}, 0, 2, 1})},
        {"overtake_big_ahead", at(500, Overtake{"Cat", "Dan", 2, 4, 3})},
        {"overtake_big_entry", plain(Overtake{"Cat", "Dan", 2, 6, 3})},
        {"overtake_big_gain", plain(Overtake{"Cat", "Dan", 2, 4, 3})},
        {"batched_overtakes", plain(BatchedOvertakes{{{"Bea", {}, 1, 7, 5}, {"Ann", {}, 0, 5, 7}}, 4})},
        {"batched_overtakes", plain(BatchedOvertakes{{{"Bea", {}, 1, 5, 7}}, 4})},
        {"accident", plain(Accident{.driver = "Fay", .car = 5})},
        {"accident_big", plain(Accident{.driver = "Cat", .car = 2})},
        {"accident_pair_big", plain(Accident{.driver = "Fay", .other = "Bea", .car = 5})},
        {"accident_pair", at(20'000, Accident{.driver = "Fay", .other = "Bea", .car = 5})},
        {"accident_stopped", plain(Accident{.driver = "Ann", .other = "Bea", .car = 0, .stopped = true})},
        {"track_cut", plain(TrackCut{"Ann", 0})},
        {"penalty", plain(Penalty{"Ann", 0, {}})},
        {"penalty_dt", plain(Penalty{"Ann", 0, drive_through})},
        {"penalty_sg", plain(Penalty{"Ann", 0, stop_go_20})},
        {"penalty_time", plain(Penalty{"Ann", 0, PenaltyCode::time})},
        {"penalty_dq", plain(Penalty{"Ann", 0, disqualified})},
        {"penalty_withdrawn", plain(PenaltyWithdrawn{"Ann", 0})},
        {"pit_entry", plain(PitEntry{"Cat", 2, {}})},
        {"pit_entry_call_pos", at(1000, PitEntry{"Ann", 0, {}})},  // the next one may stop as well
        {"pit_entry_lead", at(5500, PitEntry{"Ann", 0, {}}), looks_behind_her_stop()},
        {"pit_entry", at(500, PitEntry{"Ann", 0, {}}, SessionKind::qualifying)},
        {"pit_entry_call_pos", at(500, PitEntry{"Cat", 2, {}})},
        {"pit_entry_penalty", at(500, PitEntry{"Ann", 0, stop_go_10})},
        {"pit_exit", plain(PitExit{"Cat", 2, {}})},
        {"pit_exit", at(500, PitExit{"Ann", 0, {}}, SessionKind::practice)},
        {"pit_exit_call_pos", at(500, PitExit{"Ann", 0, {}})},
        {"pit_exit_penalty", plain(PitExit{"Ann", 0, drive_through})},
        {"fastest_lap", plain(FastestLap{"Ann", {}, 0})},
        {"fastest_lap_time", plain(FastestLap{"Ann", "1:23.4", 0})},
        {"safety_car", plain(SafetyCar{.driver = "Ann", .is_virtual = true, .is_out = true})},
        {"safety_car_over", plain(SafetyCar{.driver = "Ann"})},
        {"safety_car_comes_in", plain(SafetyCar{.driver = "Ann", .is_out = true, .comes_in = true})},
        {"rain_begins", plain(Rain{RainChange::begins})},
        {"rain_gets_heavier", plain(Rain{RainChange::gets_heavier})},
        {"rain_ends", plain(Rain{RainChange::ends})},
        {"last_lap", plain(LastLap{"Ann", 0})},
        {"last_lap_neutralized", plain(LastLap{"Ann", 0, true})},
        {"qualifying_result", plain(QualifyingResult{{grid[0]}})},
        {"qualifying_result", plain(QualifyingResult{{grid[0], grid[1], grid[2]}})},
        {"finisher_win", plain(Finisher{"Ann", 0, 1})},
        {"finisher_provisional", plain(Finisher{"Ann", 0, 2, true})},
        {"finisher_podium", plain(Finisher{"Ann", 0, 3})},
        {"finisher_rest", plain(Finisher{"Ann", 0, 21})},
        {"race_finish", plain(RaceFinish{all, all[0], all[3]})},
        {"race_finish", plain(RaceFinish{{all[0], all[1]}, all[0], {}})},
        {"race_finish_unknown", plain(RaceFinish{all, {}, {}, {all[4], all[5]}})},
        {"finishing_order", plain(FinishingOrder{{grid[3], grid[4], grid[5]}})},
        {"finishers", plain(FinishingOrder{{grid[3], grid[4], grid[5]}, true})},
    };
    return cases;
}

// ---- what the analyst answers ----------------------------------------------------------------------------

struct Answer {
    // The number of lines is part of the expectation because it is not always 20: some answers
    // draw on more lines, and others leave out those that would be untrue.
    std::string_view key;
    std::size_t lines;
    BoothItem item;
};

std::vector<Answer> every_answer_by_kind() {
    const CarEntry& ann = drivers()->front();
    using enum PenaltyCode;
    // Ann looked at in second place has 20 answers and in first place 18, under the same key. An
    // Overtake from 1 to 1 is neither a gain nor a new lead and gets the plain answer. For a
    // batch, 5 to 4 counts as a gain that can be named, while 5 to 5 and an empty batch do not.
    return {
        {"race_start_reply", 20, plain(RaceStart{})},
        {"race_start_reply_pole", 22, plain(RaceStart{.pole = ann})},
        {"session_start_reply", 20, plain(SessionStart{})},
        {"formation_lap_reply", 20, plain(FormationLap{})},
        {"starting_grid_reply", 20, plain(StartingGrid{})},
        {"grid_walk_reply", 20, plain(GridWalk{"Ann", "7", 0, 2})},
        {"grid_walk_reply", 18, plain(GridWalk{"Ann", "7", 0, 1})},
        {"leader_on_camera_reply", 20, plain(LeaderOnCamera{"Ann", 0})},
        {"overtake_lead_reply", 20, plain(Overtake{"Ann", "Bea", 0, 2, 1})},
        {"overtake_loss_reply", 20, plain(Overtake{"Ann", "Bea", 0, 5, 8})},
        {"overtake_reply_multi", 22, plain(Overtake{"Ann", "Bea", 0, 8, 5})},
        {"overtake_reply_pass", 25, plain(Overtake{"Ann", "Bea", 0, 5, 4})},
        {"overtake_reply", 20, plain(Overtake{"Ann", {}, 0, 5, 4})},
        {"overtake_reply", 20, plain(Overtake{"Ann", "Bea", 0, 1, 1})},
        {"batched_overtakes_reply", 20, plain(BatchedOvertakes{{{"Ann", {}, 0, 5, 5}}, 4})},
        {"batched_overtakes_reply", 20, plain(BatchedOvertakes{})},
        {"batched_overtakes_reply_first", 21, plain(BatchedOvertakes{{{"Ann", {}, 0, 5, 4}}, 4})},
        {"accident_reply", 20, plain(Accident{.driver = "Ann"})},
        {"accident_pair_reply", 20, plain(Accident{.driver = "Ann", .other = "Bea"})},
        {"accident_stopped_reply", 20, plain(Accident{.driver = "Ann", .other = "Bea", .stopped = true})},
        {"track_cut_reply", 20, plain(TrackCut{"Ann", 0})},
        {"penalty_reply", 20, plain(Penalty{"Ann", 0, {}})},
        {"penalty_dt_reply", 20, plain(Penalty{"Ann", 0, drive_through})},
        {"penalty_sg_reply", 20, plain(Penalty{"Ann", 0, stop_go_30})},
        {"penalty_time_reply", 20, plain(Penalty{"Ann", 0, PenaltyCode::time})},
        {"penalty_dq_reply", 20, plain(Penalty{"Ann", 0, disqualified})},
        {"pit_entry_reply", 28, plain(PitEntry{"Ann", 0, {}})},
        {"pit_entry_penalty_reply", 20, plain(PitEntry{"Ann", 0, stop_go_30})},
        {"pit_exit_reply", 20, plain(PitExit{"Ann", 0, {}})},
        {"pit_exit_penalty_reply", 20, plain(PitExit{"Ann", 0, drive_through})},
        {"fastest_lap_reply", 20, plain(FastestLap{"Ann", {}, 0})},
        {"safety_car_reply", 20, plain(SafetyCar{.driver = "Ann", .is_out = true})},
        {"safety_car_over_reply", 20, plain(SafetyCar{.driver = "Ann"})},
        {"safety_car_comes_in_reply", 20,
         plain(SafetyCar{.driver = "Ann", .is_out = true, .comes_in = true})},
        {"rain_reply", 20, plain(Rain{RainChange::gets_heavier})},
        {"rain_ends_reply", 20, plain(Rain{RainChange::ends})},
        {"last_lap_reply", 20, plain(LastLap{"Ann", 0})},
        {"last_lap_neutralized_reply", 20, plain(LastLap{"Ann", 0, true})},
        {"qualifying_result_reply", 20, plain(QualifyingResult{{{1, "7", "Ann", 0}}})},
        {"finisher_win_reply", 20, plain(Finisher{"Ann", 0, 1})},
        {"finisher_podium_reply", 20, plain(Finisher{"Ann", 0, 3})},
        {"race_finish_reply", 20, plain(RaceFinish{.winner = ann})},
        {"race_finish_reply_unknown", 20, plain(RaceFinish{})},
        {"finishing_order_reply", 20, plain(FinishingOrder{})},
        {"replay_accident_reply", 20, Replay{plain(Accident{.driver = "Ann", .other = "Bea"})}},
        {"replay_overtake_reply", 20, Replay{plain(Overtake{"Ann", {}, 0, 5, 4})}},
    };
}

std::vector<Discussion> every_discussion() {
    const StandingsEntry ann{.name = "Ann", .race_position = 4},
        bea{.name = "Bea", .gap_ms = 1400, .race_position = 5};
    // A rundown comes in three forms, with a new leader alone, with a second car, and with one
    // more flag, because each can change the sentences.
    std::vector<Discussion> all{{PositionsGained{bea, 8}},
                                {ClosingIn{bea, ann, 2000}},
                                {ClosingIn{bea, ann, 1500}},
                                {TopFiveRundown{.cars = {ann}, .leader_is_new = true}},
                                {TopFiveRundown{{ann}, true, bea}},
                                {TopFiveRundown{{ann}, true, bea, true}},
                                {TimeToGo{"20 minutes"}}};
    // Adds a default discussion and then sets its topic, once for each number from 0 to 9, which
    // makes 17 discussions in all.
    for (std::uint8_t topic = 0; topic < 10; ++topic) all.emplace_back().pick = EvergreenTopic{topic};
    return all;
}

// Nothing was missing, and no sentence begins small.
const auto is_whole = testing::Not(HasPattern("[{}]|  |^[a-z]|[.!?] [a-z]"));

struct EveryPhrase : testing::Test {
    const Pools pools = *Pools::read();
    const tracks::TrackBriefings briefings = tracks::built_in_track_briefings();
    const FieldLooks looks = one_look();

    // Writes out the lead's lines from the fixture's own look at 500 ms. The looks that come with
    // a Case are not used here, and a test that needs them has to call commentary_lead_lines
    // itself.
    std::vector<std::string> lines(const CommentaryJob& job,
                                   settings::CarNaming naming = settings::CarNaming::names) {
        return all_lines(pools, commentary_lead_lines(job, {looks, briefings, naming}));
    }
};

TEST_F(EveryPhrase, of_a_job_has_its_lines_whole) {
    std::set<std::size_t> kinds;
    // The looks of the case are used here, since some keys depend on them.
    for (const auto& [key, job, seen] : every_job()) {
        const Phrase phrase = commentary_lead_lines(job, {seen, briefings});
        kinds.insert(job.what.index());
        EXPECT_EQ(phrase.key, key);
        const auto all = all_lines(pools, phrase);
        EXPECT_EQ(all.size(), 20) << key;
        for (const std::string& line : all) EXPECT_THAT(line, is_whole);
    }
    // Compares the kinds met with the size of the variant, so a new kind of Happening fails this
    // test until every_job has a case for it.
    EXPECT_EQ(kinds.size(), std::variant_size_v<Happening>);
}

TEST_F(EveryPhrase, is_put_together_from_its_parts) {
    const auto jobs = every_job();
    // The number counts from one, and the first case with the key is taken. The key has to be in
    // the table, because the result of the search is used without a check.
    const auto line = [&](std::string_view key, std::size_t number) {
        const auto found = std::ranges::find(jobs, key, &Case::key);
        return lines(found->job).at(number - 1);
    };
    EXPECT_EQ(
        line("session_start_quali_track", 1),
        "Qualifying is underway here at Spa-Francorchamps. Conditions are track -2 degrees, air 22 degrees, "
        "torrential rain, wet conditions, scattered cloud, rain forecast within 10 minutes, rain forecast "
        "within 30 minutes.");
    const CommentaryJob& opening = std::ranges::find(jobs, "session_start_quali", &Case::key)->job;
    // The same weather in Fahrenheit: -2 degrees become 28.4 and are spoken as 28, and 22 become
    // 71.6 and are spoken as 72.
    const LeadKnowledge in_texas{looks, briefings, settings::CarNaming::names,
                                 settings::DisplayUnits::imperial};
    EXPECT_THAT(all_lines(pools, commentary_lead_lines(opening, in_texas)).front(),
                testing::HasSubstr("track 28 degrees, air 72 degrees"));
    // Two sentences are joined into one line here, and the name is filled into both.
    EXPECT_EQ(line("finisher_win", 2),
              "Ann crosses the line to win it! The top step of the podium belongs to Ann.");
    // The winner comes first, then second and third from the order, and the fastest lap from its
    // own field, which names Dan.
    EXPECT_EQ(line("race_finish", 1),
              "Ann wins the race! Bea finishes second and Cat third. Dan had the fastest lap.");
    EXPECT_THAT(line("race_finish_unknown", 1), testing::EndsWith("Eve and Fay didn't make it to the flag."));
    // The list begins with the fourth car because the grid entries carry their own positions. The
    // same three cars can be read out as short sentences or as one list with "and" before the
    // last.
    EXPECT_EQ(line("finishing_order", 3), "The others in the top ten. Fourth, Dan. Fifth, Eve. Sixth, Fay.");
    EXPECT_EQ(line("finishing_order", 2),
              "Also in the top ten, Dan in fourth, Eve in fifth and Fay in sixth.");
    // Bea goes from seventh to fifth and is named, while Ann falls from fifth to seventh in the
    // same batch and is left out.
    EXPECT_EQ(line("batched_overtakes", 1), "It's all kicking off out there! Bea is up to fifth.");
    EXPECT_EQ(line("batched_overtakes", 2), "Cars everywhere! The order is changing!");
    // Fay is the driver of the accident but runs sixth. It is Bea, in second, who makes it a big
    // one, so the position told is hers.
    EXPECT_EQ(line("accident_pair_big", 1),
              "Trouble! Fay and Bea are both involved. Bea was running second there.");
    // The gap of 1200 ms may be told because this job has the same time as the look.
    EXPECT_EQ(line("overtake_fact_ahead", 1), "Fay moves up to sixth, 1.2 seconds behind Eve.");
    EXPECT_EQ(line("penalty_sg", 11), "Stop-and-go, twenty seconds, for Ann!");
    EXPECT_EQ(line("pit_exit_penalty", 13), "After the drive-through, Ann is back on track.");
    EXPECT_EQ(line("fastest_lap_time", 4), "A 1:23.4 from Ann, and that's the best lap so far.");
}

TEST_F(EveryPhrase, of_a_look_at_the_grid_is_true_of_that_car) {
    CommentaryJob look = plain(GridWalk{"Ann", "7", 0, 12, true});
    // The lambda refers to the job, so the changes below take effect at the next call. Counting to
    // one also notices a line that appears twice.
    const auto has = [&](const std::string& line) { return std::ranges::count(lines(look), line) == 1; };
    EXPECT_TRUE(has("Here we see Ann, waiting in twelfth."));
    // A car that does not stand cannot be said to wait, so that line has to disappear.
    std::get<GridWalk>(look.what).stands = false;
    EXPECT_FALSE(has("Here we see Ann, waiting in twelfth."));
    look = plain(GridWalk{"Ann", "7", 0, 1, true});
    // The pole car is at the front, so no line may lead the listener down the grid to it.
    EXPECT_FALSE(has("Down the grid to Ann, in first."));
}

// A qualifying run has no service and no rejoining, and both voices have to respect that.
TEST_F(EveryPhrase, of_a_stop_or_a_race_is_heard_in_races_alone) {
    BoothMemory memory{.picker = LinePicker(pools, 1)};
    // Puts the calls and the answers into one list, so that neither voice can say the wrong thing
    // unnoticed. No answer at all is allowed.
    const auto exchange = [&](const Happening& what, SessionKind session) {
        const CommentaryJob job = at(500, what, session);
        std::vector<std::string> all = lines(job);
        const auto reply = commentary_reply_lines(memory, job, looks, settings::CarNaming::names);
        if (reply) std::ranges::move(all_lines(pools, *reply), std::back_inserter(all));
        return all;
    };
    // "Race control" speaks in other sessions too, so the pattern makes an exception for it.
    const auto is_of_a_race = HasPattern("race(?! control)|rejoin|stop|service|[Bb]ack (in|on|out)");
    for (const Happening& what :
         std::vector<Happening>{PitEntry{"Ann", 0, {}}, PitExit{"Ann", 0, {}}, Penalty{"Ann", 0, {}},
                                Penalty{"Ann", 0, PenaltyCode::disqualified}}) {
        // Checked both ways: no line in qualifying may match, and in a race at least one has to,
        // which shows that the pattern still finds what it is meant to find.
        EXPECT_THAT(exchange(what, SessionKind::qualifying), testing::Each(testing::Not(is_of_a_race)));
        EXPECT_THAT(exchange(what, SessionKind::race), testing::Contains(is_of_a_race));
    }
    EXPECT_FALSE(commentary_reply_lines(memory, at(500, PitEntry{"Ann", 0, {}}, SessionKind::qualifying),
                                        looks, settings::CarNaming::names));
}

TEST_F(EveryPhrase, of_an_answer_does_not_repeat_the_call) {
    BoothMemory memory{.picker = LinePicker(pools, 1)};
    // Splits the lines at their end marks and keeps the pieces with at least three words, so a
    // short exclamation may come in both the call and the answer.
    const auto sentences = [](const std::vector<std::string>& all) {
        std::set<std::string> found;
        for (const std::string& line : all)
            for (std::size_t from = 0, to = 0; from < line.size(); from = to + 1) {
                // A decimal point splits too: "1.2 seconds behind Eve" yields "2 seconds behind
                // Eve". Calls and answers are cut in the same way, so they can still be compared.
                // Without a further mark, the piece runs to the end of the line.
                to = std::min(line.find_first_of(".!?", from), line.size());
                const std::string_view sentence = trim(std::string_view(line).substr(from, to - from));
                if (std::ranges::count(sentence, ' ') > 1) found.emplace(sentence);
            }
        return found;
    };
    for (const auto& [key, job, seen] : every_job()) {
        const auto reply = commentary_reply_lines(memory, job, seen, settings::CarNaming::names);
        if (!reply) continue;
        const auto call = sentences(lines(job)), answer = sentences(all_lines(pools, *reply));
        for (const std::string& sentence : answer)
            EXPECT_FALSE(call.contains(sentence)) << key << ": " << sentence;
    }
}

TEST_F(EveryPhrase, tells_where_he_comes_out_who_gave_up_the_lead) {
    // The look is a second old here. Ann led in it, so each line has to tell her place, but
    // nothing is said of Bea's second place at the same age.
    EXPECT_THAT(lines(plain(PitExit{"Ann", 0, {}})), testing::Each(testing::HasSubstr("first")));
    EXPECT_THAT(lines(plain(PitExit{"Bea", 1, {}})),
                testing::Not(testing::Contains(testing::HasSubstr("second"))));
}

TEST_F(EveryPhrase, names_cars_as_the_settings_say) {
    const CommentaryJob job = plain(Accident{.driver = "Fay", .other = "Bea", .car = 5});
    // Race numbers are written as words: Fay's 12 becomes "Car twelve" at the start of a sentence
    // and Bea's 8 "car eight" inside one.
    EXPECT_EQ(lines(job, settings::CarNaming::numbers).front(),
              "Trouble! Car twelve and car eight are both involved. Car eight was running second there.");
    // A name that looks like a placeholder has to come out unchanged, so what was filled in must
    // not be searched for placeholders again.
    const CommentaryJob braces = plain(TrackCut{"{position} Lee", 99});
    EXPECT_EQ(lines(braces).front(), "{position} Lee cuts the track there.");
}

TEST_F(EveryPhrase, of_the_second_voice_has_its_lines_whole_and_no_pool_is_forgotten) {
    std::set<std::string_view> asked_for;
    // Checks one phrase and notes each pool it draws on, be it for the main part, the tail or the
    // second sentence. An empty key accepts any key, which the discussions use.
    const auto check = [&](const std::optional<Phrase>& phrase, std::string_view key,
                           std::size_t count = 20) {
        ASSERT_TRUE(phrase) << key;
        EXPECT_TRUE(phrase->key == key || key.empty()) << phrase->key << " " << key;
        const auto all = all_lines(pools, *phrase);
        EXPECT_EQ(all.size(), count) << phrase->key;
        for (const std::string& line : all) EXPECT_THAT(line, is_whole);
        asked_for.insert(phrase->pools.begin(), phrase->pools.end());
        asked_for.insert(phrase->tails.begin(), phrase->tails.end());
        if (!phrase->second.empty()) asked_for.insert(phrase->second);
    };
    BoothMemory memory{.picker = LinePicker(pools, 1)};
    const auto names = settings::CarNaming::names;
    // Takes the looks as an argument because the later checks need a race with a history.
    const auto answer = [&](const BoothItem& item, const FieldLooks& seen) {
        return commentary_reply_lines(memory, item, seen, names);
    };
    for (const auto& [key, job, seen] : every_job())
        check(commentary_lead_lines(job, {seen, briefings}), key);
    for (const auto& [key, count, item] : every_answer_by_kind()) check(answer(item, looks), key, count);
    for (const Discussion& talk : every_discussion()) {
        check(discussion_lines(talk, names), "");
        check(discussion_reply_lines(talk, names), "");
    }
    check(replay_intro_lines(Accident{.driver = "Ann"}), "replay_accident");
    check(replay_intro_lines(Overtake{"Ann", {}, 0, 5, 4}), "replay_overtake");

    // Nobody is near in front
    overlays::Field gaps = cars_in_order({0, 1, 2, 3, 4, 5, 6});
    // Without a gap to the car in front, the call has to turn to the car behind. Third place gives
    // the big version and sixth the ordinary one.
    gaps.cars[2].gap_to_front_ms = gaps.cars[5].gap_to_front_ms = std::nullopt;
    FieldLooks alone;
    alone.record_field_look(0, gaps);
    const LeadKnowledge knows{alone, briefings};
    check(commentary_lead_lines(at(0, Overtake{driver_of(2), {}, 2, 4, 3}), knows), "overtake_big_behind");
    check(commentary_lead_lines(at(0, Overtake{driver_of(5), {}, 5, 7, 6}), knows), "overtake_fact_behind");

    // What the booth remembers. Car 2 stops, and car 4 comes from sixth to second.
    FieldLooks race;
    // Cars are listed by id in running order, so car 2 begins third and car 4 sixth.
    race.record_field_look(0, cars_in_order({0, 1, 2, 3, 5, 4}));
    overlays::Field stop = cars_in_order({0, 4, 1, 3, 5, 2});
    // Car 2 is last in the second order, so back() is the one that stops.
    stop.cars.back().pit_status = telemetry::CarLocation::InPitBox;
    race.record_field_look(30'000, stop);
    race.record_field_look(35'000, cars_in_order({0, 4, 1, 3, 5, 2}));
    // Car 2 was third before its stop and is sixth after it, three places that the answer can
    // tell.
    check(answer(at(31'000, PitExit{driver_of(2), 2, {}}), race), "pit_exit_reply_delta");
    // Car 4 has gained four places, from sixth to second, so an overtake of a single place is
    // answered as a comeback.
    check(answer(at(31'000, Overtake{driver_of(4), {}, 4, 3, 2}), race), "comeback_reply");
    check(answer(at(31'000, RaceFinish{.winner = CarEntry{"", driver_of(4), 4}}), race),
          "winner_comeback_reply");
    // Set after the comeback checks on purpose: the same overtake by car 4 now gets the answer
    // about the prediction instead.
    memory.prediction = {{driver_of(4), 4, 3, 0}};
    check(answer(at(31'000, Overtake{driver_of(4), {}, 4, 3, 2}), race), "prediction_reply");
    // Car 4 is given as the one who held the fastest lap before, and that selects this answer.
    check(answer(at(31'000, FastestLap{"Ann", {}, 0, CarEntry{"", driver_of(4), 4}}), race),
          "fastest_replaced_reply");
    // A follow-up about the leader, about a car further back, and about an event that names no
    // car.
    check(follow_up_lines(at(31'000, TrackCut{driver_of(0), 0}), race, names), "follow_up_clear");
    check(follow_up_lines(at(31'000, TrackCut{driver_of(2), 2}), race, names), "follow_up_position");
    check(follow_up_lines(at(31'000, FormationLap{}), race, names), "follow_up");

    check(rundown_lines(race, names), "rundown");

    // The total and the loop work together: the loop finds a pool that no phrase uses, and the
    // total notices a change in the number of pools asked for. Adding a pool means adding a case
    // that reaches it and raising this number.
    EXPECT_EQ(asked_for.size(), 169U);
    for (const std::string_view pool : pools.names())
        EXPECT_TRUE(asked_for.contains(pool)) << pool << " is never asked for";
}

}
}
