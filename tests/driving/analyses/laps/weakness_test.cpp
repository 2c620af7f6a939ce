#include "base/log.h"
#include "database/corners/corner_lists.h"
#include "database/store_folder.h"
#include "driving/analyses/corners/corner_exit.h"
#include "driving/analyses/laps/optimal_lap.h"
#include "driving/analyses/laps/weaknesses.h"
#include "driving/corners/corner_scores.h"
#include "driving/driving_snapshot.h"
#include "driving/tick_maker.h"

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

struct WeaknessTest : testing::Test, TickMaker {
    LogCapture log;
    StoreFolder folder;
    database::Database db = database::Database::open(folder.files, folder.program).value();
    CornerExit exits;
    CornerPass pass{.corner = {.corner_number = 1, .corner_name = "La Source"}, .lap_valid = true};
    LapResult lap{.driven = {.lap_time = 100}, .pace = 100, .is_clean = true};

    Keys leave_corner(float speed) {
        pass.row.exit_speed = speed;
        tick.corner = &pass;
        const Keys keys = ask(exits);
        tick.lap = &lap;
        exits.lap_done(tick);
        writes.flush(db);
        return keys;
    }
    void leave_slowly_on_three_laps() {
        for (int i = 0; i < 3; ++i) leave_corner(141);
    }
    std::vector<database::StruggleArea> struggles() {
        return get_active_struggles(db, {.track = {tick.track.key}, .game = "acc"}).value();
    }
    Keys end_lap(int number) {
        lap.driven.lap_number = number;
        tick.lap = &lap;
        wait(100);
        Keys keys = ask(analyses.get<Weaknesses>());
        analyses.get<Weaknesses>().lap_done(tick);
        return keys;
    }
};

TEST_F(WeaknessTest, a_corner_that_is_left_too_slowly_is_a_struggle_until_it_is_overcome) {
    for (const float speed : {150.0F, 148.0F, 149.0F, 147.0F, 143.0F, 149.0F, 141.0F}) leave_corner(speed);
    EXPECT_TRUE(struggles().empty()) << "two poor exits are chance";
    leave_corner(143);
    ASSERT_EQ(struggles().size(), 1U);
    EXPECT_EQ(struggles()[0].session_count, 1);
    EXPECT_EQ(leave_corner(147), Keys{}) << "better, but not good";

    const auto another_day = [&] {
        coaching_state.session_context.set(DriverSessionContext{.struggles = struggles()});
        exits = {};
        for (const float speed : {150.0F, 148.0F, 149.0F}) leave_corner(speed);
    };
    another_day();
    leave_slowly_on_three_laps();
    another_day();
    for (const float speed : {149.0F, 149.0F, 147.0F, 149.0F, 149.0F, 149.0F})
        EXPECT_EQ(leave_corner(speed), Keys{}) << "one good exit may be luck";
    EXPECT_EQ(leave_corner(149), Keys{"tevintro.struggle_resolved"});
    EXPECT_EQ(text(), "Remember La Source, and the exit speed? That's solved. Well done!");
    EXPECT_TRUE(struggles().empty());
    EXPECT_EQ(leave_corner(149), Keys{});

    leave_slowly_on_three_laps();
    another_day();
    for (int pass = 0; pass < 6; ++pass)
        EXPECT_EQ(leave_corner(149), Keys{}) << "what had shown once was chance";
    EXPECT_TRUE(struggles().empty());
}

TEST_F(WeaknessTest, who_takes_a_lap_easy_struggles_nowhere) {
    for (const float speed : {150.0F, 148.0F, 149.0F}) leave_corner(speed);
    lap.driven.lap_time = 115;
    leave_slowly_on_three_laps();
    EXPECT_TRUE(struggles().empty());
    lap.driven.lap_time = 101;
    leave_slowly_on_three_laps();
    EXPECT_EQ(struggles().size(), 1U);
}

TEST_F(WeaknessTest, is_only_what_is_lost_behind_the_apex_on_laps_at_pace) {
    const auto loss = [&] {
        leave_corner(150);
        const auto worst = analyses.get<Weaknesses>().worst(tick.track.key, {});
        return worst.empty() ? 0 : worst[0].loss;
    };
    for (int i = 0; i < 3; ++i) leave_corner(150);
    pass.loss = 0.9F;
    pass.loss_behind_apex = 0.1F;
    for (int i = 0; i < 3; ++i) leave_corner(140);
    EXPECT_NEAR(loss(), 0.3, 1e-6);
    lap.driven.lap_time = 115;
    for (int i = 0; i < 3; ++i) leave_corner(120);
    EXPECT_NEAR(loss(), 0.3, 1e-6) << "on his way home";
}

TEST_F(WeaknessTest, a_struggle_that_comes_back_can_be_overcome_again) {
    for (const float speed : {150.0F, 148.0F, 149.0F}) leave_corner(speed);
    leave_slowly_on_three_laps();
    coaching_state.session_context.set(DriverSessionContext{.struggles = struggles()});
    exits = {};
    for (const float speed : {150.0F, 148.0F, 149.0F, 149.0F, 149.0F}) leave_corner(speed);
    EXPECT_EQ(struggles().size(), 1U) << "two good exits may be luck";
    leave_corner(149);
    EXPECT_TRUE(struggles().empty());
    leave_slowly_on_three_laps();
    EXPECT_EQ(struggles().size(), 1U);
    for (int i = 0; i < 3; ++i) leave_corner(149);
    EXPECT_TRUE(struggles().empty());
}

TEST_F(WeaknessTest, a_struggle_at_corners_that_have_changed_is_none_any_more) {
    for (const float speed : {150.0F, 148.0F, 149.0F}) leave_corner(speed);
    leave_slowly_on_three_laps();
    const auto struggles_of_session = [&] {
        return DriverHistory().begin(db, {.track = {tick.track.key}, .game = "acc"}).struggles.size();
    };
    EXPECT_EQ(struggles_of_session(), 1U);
    folder.clock.advance(std::chrono::seconds(1));
    ASSERT_TRUE(save_learned_corners(db, {{tick.track.key}, std::nullopt, "acc"},
                                     std::array{names::CornerDefinition{.corner_number = 1}}, 7000));
    EXPECT_EQ(struggles_of_session(), 0U);
}

TEST_F(WeaknessTest, the_worst_weakness_is_told_every_fifth_lap) {
    for (int i = 0; i < 3; ++i) leave_corner(150);
    for (int number = 1; number <= 4; ++number) {
        leave_corner(140);
        EXPECT_EQ(end_lap(number), Keys{});
    }
    leave_corner(150);
    EXPECT_EQ(end_lap(5), Keys{"weakness.coaching"});
    EXPECT_EQ(lines.waiting()[0].line.values,
              (NamedValues{{"name", "corner exits"}, {"time", "0.2s"}, {"loc", " Mostly at La Source."}}));
    for (int number = 6; number <= 9; ++number) EXPECT_EQ(end_lap(number), Keys{});
    tick.laps_to_go = 0.99F;
    EXPECT_EQ(end_lap(10), Keys{}) << "one lap of the race is left";
    tick.laps_to_go.reset();
    EXPECT_EQ(end_lap(10), Keys{"weakness.coaching"});
    analyses.reset(BelongsTo::session);
    for (int number = 1; number <= 5; ++number) EXPECT_EQ(end_lap(number), Keys{}) << "another session";
}

TEST_F(WeaknessTest, has_its_place_in_the_language_that_he_hears_now) {
    const auto corners = std::make_shared<CornerList>();
    corners->corners = {pass.corner = {.corner_number = 1}};
    tick.corners = corners;
    const auto place = [&] {
        const auto worst = analyses.get<Weaknesses>().worst(tick.track.key, {});
        return worst.empty() ? "nowhere" : worst[0].places.at(0);
    };
    for (const float speed : {150.0F, 150.0F, 150.0F, 140.0F, 140.0F, 140.0F, 150.0F}) leave_corner(speed);
    EXPECT_EQ(place(), "Turn 1");
    texts.set_language("de");
    end_lap(1);
    EXPECT_EQ(place(), "Kurve 1");
    for (int i = 0; i < 2; ++i) leave_corner(150);
    EXPECT_EQ(place(), "nowhere") << "he has put it right";
}

TEST_F(WeaknessTest, is_none_any_more_when_it_has_been_put_right) {
    const auto is_weak = [&] {
        DrivingSnapshot snapshot;
        analyses.get<Weaknesses>().publish(tick, snapshot);
        return snapshot.top_weakness != nullptr;
    };
    for (const float speed : {150.0F, 150.0F, 150.0F, 140.0F, 140.0F, 140.0F, 150.0F, 150.0F})
        leave_corner(speed);
    EXPECT_TRUE(is_weak()) << "two good exits may be luck";
    leave_corner(150);
    EXPECT_FALSE(is_weak());
    for (const float speed : {140.0F, 140.0F, 150.0F}) leave_corner(speed);
    EXPECT_FALSE(is_weak());
    for (const float speed : {140.0F, 150.0F}) leave_corner(speed);
    EXPECT_TRUE(is_weak());
}

TEST_F(WeaknessTest, what_costs_next_to_nothing_is_none) {
    auto& weaknesses = analyses.get<Weaknesses>();
    for (const auto& [loss, is_one] : {std::pair(0.01F, false), {0.1F, true}}) {
        for (int i = 0; i < 3; ++i)
            weaknesses.note(tick.track.key, {.kind = "corner_exit", .severity = 0.5F, .loss = loss});
        DrivingSnapshot snapshot;
        weaknesses.publish(tick, snapshot);
        EXPECT_EQ(snapshot.top_weakness != nullptr, is_one) << loss;
    }
}

TEST_F(WeaknessTest, whoever_asks_is_promised_no_more_either) {
    auto& weaknesses = analyses.get<Weaknesses>();
    for (int i = 0; i < 3; ++i)
        weaknesses.note(tick.track.key, {.kind = "corner_exit", .severity = 0.5F, .loss = 1.6F});
    lap.notes.is_valid = true;
    lap.driven.lap_time = 90;
    lap.sectors = {{30, 29, 31}};
    lap.best_before = database::PersonalBest{.best_lap_time = 89.6};
    tick.lap = &lap;
    analyses.get<OptimalLap>().judge(tick, lines);
    end_lap(2);
    DrivingSnapshot snapshot;
    weaknesses.publish(tick, snapshot);
    ASSERT_TRUE(snapshot.top_weakness);
    EXPECT_NEAR(snapshot.top_weakness->loss, 0.4, 1e-6);
}

TEST_F(WeaknessTest, the_biggest_loss_is_at_the_corner_that_costs_the_most) {
    CornerScores scores;
    tick.corner_scores = &scores;
    const auto corners = std::make_shared<CornerList>();
    corners->corners = {{.corner_number = 1, .corner_name = "La Source"},
                        {.corner_number = 2, .corner_name = "Stavelot"}};
    tick.corners = corners;
    const auto drive = [&](std::size_t corner, double seconds) {
        CornerSampler sampler(corners->corners[corner]);
        sampler.samples = 10;
        sampler.entry_time = 1;
        sampler.exit_time = 1 + seconds;
        scores.judge(sampler, {});
    };
    for (int i = 0; i < 3; ++i) leave_corner(150);
    for (int number = 1; number <= 4; ++number) {
        drive(0, number == 1 ? 5 : 5.1);
        drive(1, number == 1 ? 5 : 5.3);
        pass.loss = 0.3F;
        leave_corner(140);
        end_lap(number);
    }
    leave_corner(150);
    EXPECT_EQ(end_lap(5), Keys{}) << "more is lost at Stavelot";
    for (int i = 0; i < 9; ++i) drive(0, 6);
    for (int number = 6; number <= 9; ++number) end_lap(number);
    EXPECT_EQ(end_lap(10), Keys{"weakness.coaching"});
}

TEST_F(WeaknessTest, nobody_is_promised_more_than_he_has_shown) {
    Weaknesses weaknesses;
    for (int i = 0; i < 3; ++i) {
        weaknesses.note("spa", {.kind = "corner_exit", .severity = 0.5F, .loss = 2});
        weaknesses.note("spa", {.kind = "lap_consistency", .severity = 0.9F, .loss = 0.5F});
    }
    weaknesses.note("spa", {.kind = "coasting", .severity = 1, .loss = 9});
    const auto worst = weaknesses.worst("spa", {});
    ASSERT_EQ(worst.size(), 2U) << "one fault is no weakness";
    EXPECT_EQ(worst[0].kind, "corner_exit");
    EXPECT_EQ(worst[0].loss, 3);
    EXPECT_EQ(weakness_line(worst, texts)->values[1].value, "at least 3.0s");
    EXPECT_NEAR(weaknesses.worst("spa", 0.9)[0].loss, 0.6, 1e-6);
    EXPECT_FALSE(weakness_line(weaknesses.worst("spa", 0.06), texts)) << "too little to speak of";
    EXPECT_TRUE(weaknesses.worst("monza", {}).empty());
}

}
