/*
 * Checks what the analyst answers to a call, what he adds afterwards, and whether he may speak at
 * all. A test records looks at the field with see(), hands over a job, and compares the key of the
 * chosen phrase, often with its first line. The looks and the memory last for one whole test, so
 * the order of the calls matters and an answer can change the next one. Times are in milliseconds,
 * and many pairs of cases stand one millisecond either side of a limit.
 */
#include "broadcast/commentary/analyst.h"

#include "broadcast/commentary/made_up_field.h"

#include <gtest/gtest.h>

namespace commentary {
namespace {

using settings::BanterLevel;
using settings::CarNaming;

CommentaryJob job(Happening what, EventTime at) { return {.what = std::move(what), .event_time = at}; }
// from and to are places: pass(2, 3, 2, t) takes car 2 from third to second. The car's number is
// also its id in the field.
CommentaryJob pass(std::int32_t car, std::uint16_t from, std::uint16_t to, EventTime at) {
    return job(Overtake{driver_of(car), {}, static_cast<std::uint16_t>(car), from, to}, at);
}

// Six cars, A to F in this order, until something else is recorded
struct Analyst : testing::Test {
    // Must stand before memory, whose picker is built from it; members are initialised in the
    // order in which they are declared.
    Pools pools = *Pools::read();
    BoothMemory memory{.picker = LinePicker(pools, 1)};
    FieldLooks looks;

    void see(EventTime at, std::initializer_list<std::int32_t> order,
             std::optional<std::int32_t> in_pits = {}) {
        // The ids run from first place to last, and one that is left out is not in the field at
        // all. Without in_pits the comparison below matches no car.
        overlays::Field field = cars_in_order(order);
        for (overlays::Car& car : field.cars)
            if (car.id == in_pits) car.pit_status = telemetry::CarLocation::InPitLane;
        looks.record_field_look(at, field);
    }
    // The first of its lines, behind the key
    std::string answer(const BoothItem& item) {
        const auto phrase = commentary_reply_lines(memory, item, looks, CarNaming::names);
        return phrase ? fmt::format("{}: {}", phrase->key, all_lines(pools, *phrase).front()) : "none";
    }
    std::string last_word(const BoothItem& item) {
        const Phrase phrase = follow_up_lines(item, looks, CarNaming::names);
        return fmt::format("{}: {}", phrase.key, all_lines(pools, phrase).front());
    }
};

TEST_F(Analyst, tells_once_that_a_prediction_came_true) {
    see(0, {0, 1, 2, 3, 4, 5});
    const auto predict = [&](EventTime at) { memory.prediction = {{driver_of(2), 2, 3, at}}; };
    const std::string told =
        "prediction_reply: There it is! We said DriverC was closing, and the move is done.";
    predict(0);
    EXPECT_EQ(answer(pass(2, 3, 2, 120'000)), told);
    // The same pass again: the first answer has used the prediction up, which is why it is made
    // anew below.
    EXPECT_NE(answer(pass(2, 3, 2, 120'000)), told);
    // A prediction from 0 still counts at 120'000 but not at 120'001.
    predict(0);
    EXPECT_NE(answer(pass(2, 3, 2, 120'001)), told);
    EXPECT_NE(answer(pass(2, 4, 3, 60'000)), told);  // he had lost the place again
    EXPECT_NE(answer(pass(3, 3, 2, 60'000)), told);
    see(50'000, {0, 1, 3, 4, 5});
    EXPECT_NE(answer(pass(2, 3, 2, 60'000)), told);  // he has left
}

TEST_F(Analyst, remembers_where_a_driver_came_from) {
    see(0, {0, 1, 2, 3, 4, 5});
    see(30'000, {0, 4, 1, 2, 3, 5});
    const std::string comeback = "comeback_reply: And remember, DriverE was down in fifth not long ago.";
    // Car 4 was fifth in the look from 0. At 30'000 that look is old enough to compare with, at
    // 29'999 it is not yet.
    EXPECT_EQ(answer(pass(4, 2, 1, 30'000)), comeback);
    EXPECT_TRUE(answer(pass(4, 2, 1, 29'999)).starts_with("overtake_lead_reply"));
    // He started from fifth, so a move from fifth to fourth is no comeback.
    EXPECT_TRUE(answer(pass(4, 5, 4, 30'000)).starts_with("overtake_reply"));

    const auto finish = [](std::int32_t car, EventTime at) {
        return job(RaceFinish{.winner = CarEntry{"", driver_of(car), static_cast<std::uint16_t>(car)}}, at);
    };
    EXPECT_EQ(answer(finish(4, 90'000)),
              "winner_comeback_reply: And remember, DriverE was fifth not long before the end.");
    // The look that shows him fifth is from 0. It still served at 90'000, but is too old now.
    EXPECT_TRUE(answer(finish(4, 120'001)).starts_with("race_finish_reply"));
    EXPECT_TRUE(answer(finish(0, 90'000)).starts_with("race_finish_reply"));
}

TEST_F(Analyst, praises_no_move_that_was_answered_meanwhile) {
    see(10'000, {0, 1, 2, 3, 4, 5});
    // The look a second after the pass has car 4 in fifth again, so there is nothing to praise.
    // Car 3 in the next line is still fourth, where the pass took it.
    EXPECT_EQ(answer(pass(4, 5, 4, 9000)), "none");
    EXPECT_TRUE(answer(pass(3, 5, 4, 9000)).starts_with("overtake_reply"));
}

TEST_F(Analyst, takes_nobody_for_a_climber_who_only_stayed_out) {
    see(0, {0, 1, 2, 3, 4, 5});
    see(10'000, {0, 2, 3, 4, 1, 5}, 1);
    see(20'000, {0, 3, 4, 1, 2, 5}, 2);
    see(30'000, {0, 3, 4, 1, 2, 5});
    // Car 4 went from fifth to third while cars 1 and 2 stopped. Those two places don't count as a
    // climb, so this one pass gets the ordinary reply although the look from 0 is old enough.
    EXPECT_TRUE(answer(pass(4, 3, 2, 31'000)).starts_with("overtake_reply"));
}

TEST_F(Analyst, says_who_has_lost_the_fastest_lap) {
    // An empty beaten means that no earlier holder is known.
    const auto lap = [](std::optional<CarEntry> beaten) {
        return job(FastestLap{driver_of(1), {}, 1, std::move(beaten)}, 9000);
    };
    EXPECT_TRUE(answer(lap({})).starts_with("fastest_lap_reply"));
    EXPECT_EQ(answer(lap(CarEntry{"", driver_of(0), 0})),
              "fastest_replaced_reply: And that takes the fastest lap away from DriverA.");
    EXPECT_TRUE(answer(lap(CarEntry{"", driver_of(1), 1})).starts_with("fastest_lap_reply")) << "his own";
}

TEST_F(Analyst, compares_the_places_before_and_after_a_stop) {
    see(0, {0, 1, 2, 3, 4, 5});
    see(5'000, {0, 1, 2, 3, 4, 5}, 2);
    see(10'000, {0, 1, 3, 4, 2, 5}, 2);
    const auto exit = [](std::optional<PenaltyCode> penalty) {
        return job(PitExit{driver_of(2), 2, penalty}, 12'000);
    };
    EXPECT_TRUE(answer(exit({})).starts_with("pit_exit_reply: "));  // not seen since
    see(15'000, {0, 1, 3, 4, 5, 2});
    // Third in the looks before the stop, sixth in the first one after the exit at 12'000. The
    // look from 10'000 still had him in the pit lane, so it could not give the place he comes out
    // in.
    EXPECT_EQ(answer(exit({})), "pit_exit_reply_delta: DriverC went in third and comes out sixth.");
    EXPECT_TRUE(answer(exit(PenaltyCode::drive_through)).starts_with("pit_exit_penalty_reply"));
}

TEST_F(Analyst, adds_a_fact_only_from_a_newer_look) {
    const auto penalty = [](EventTime at) { return job(Penalty{driver_of(2), 2, {}}, at); };
    see(10'000, {0, 1, 2, 3, 4, 5});
    // A look from the same moment as the event is new enough; one millisecond older, as in the
    // next line, is not. An event at -1 lies 10'001 ms before the look and gets no fact either.
    EXPECT_EQ(last_word(penalty(10'000)), "follow_up_clear: And DriverC is 5.0 seconds clear of DriverD.");
    EXPECT_EQ(last_word(penalty(10'001)), "follow_up: Well said.");
    EXPECT_EQ(last_word(penalty(-1)), "follow_up: Well said.");
    // F is last and has nobody behind him to be clear of, so his place is told instead.
    EXPECT_EQ(last_word(job(Penalty{driver_of(5), 5, {}}, 9000)),
              "follow_up_position: And DriverF is running sixth right now.");
    EXPECT_EQ(last_word(pass(2, 3, 2, 9000)), "follow_up: Well said.");  // he has lost it again
    CommentaryJob in_practice = penalty(9000);
    in_practice.session = SessionKind::practice;
    EXPECT_EQ(last_word(in_practice), "follow_up: Well said.");
}

TEST_F(Analyst, compares_nobody_who_is_disqualified) {
    see(10'000, {0, 1, 2, 3, 4, 5});
    // Without the penalty code, the same car and look gave the gap to D in the test before; a
    // disqualified driver gets the neutral line.
    EXPECT_EQ(last_word(job(Penalty{driver_of(2), 2, PenaltyCode::disqualified}, 9000)),
              "follow_up: Well said.");
}

TEST_F(Analyst, is_told_that_he_is_right_only_when_he_can_be) {
    const auto answers = [&](std::string_view pool) {
        std::map<std::string, bool> are_opinions;
        // Enough picks for the lines named below to turn up. at() throws for a line that never
        // came, so such a gap fails the test rather than passing unnoticed.
        for (int i = 0; i < 200; ++i) {
            const Line line = *memory.picker.pick_fresh_line(
                {.key = pool, .pools = {pool}, .values = {{"driver", "Hope"}}});
            are_opinions[line.text] = line.is_opinion;
        }
        return are_opinions;
    };
    const auto to_a_start = answers("race_start_reply");
    EXPECT_FALSE(to_a_start.at("I can't wait to see how this unfolds."));
    EXPECT_FALSE(to_a_start.at("The first few corners are always tense.")) << "everybody knows that";
    const auto to_a_pass = answers("overtake_reply");
    EXPECT_FALSE(to_a_pass.at("Who's next for Hope?"));
    EXPECT_TRUE(to_a_pass.at("Lovely move from Hope.")) << "a name is no wish";
}

TEST_F(Analyst, is_as_talkative_as_asked) {
    const auto penalty = [](EventTime at) { return job(Penalty{driver_of(2), 2, {}}, at); };
    // He has not spoken yet, so even the lowest level lets him.
    EXPECT_TRUE(analyst_may_answer(memory, penalty(0), BanterLevel::low));
    memory.last_analyst_turn = 0;
    const auto may = [&](EventTime at, BanterLevel banter) {
        return analyst_may_answer(memory, penalty(at), banter);
    };
    // Low asks for 30 s since his last turn, medium for 10 s, high for none. An event from before
    // that turn is not held back.
    EXPECT_TRUE(!may(29'999, BanterLevel::low) && may(30'000, BanterLevel::low) && may(-1, BanterLevel::low));
    EXPECT_TRUE(!may(9'999, BanterLevel::medium) && may(10'000, BanterLevel::medium));
    EXPECT_TRUE(may(0, BanterLevel::high));

    const auto last = [&](BanterLevel banter) { return lead_has_last_word(memory, penalty(0), banter); };
    // On medium every third call gets a last word. The count is kept in memory and each call adds
    // to it, so these three have to run in this order.
    EXPECT_TRUE(!last(BanterLevel::medium) && !last(BanterLevel::medium) && last(BanterLevel::medium));
    EXPECT_TRUE(last(BanterLevel::high) && !last(BanterLevel::low));
    EXPECT_FALSE(lead_has_last_word(memory, job(PitExit{}, 0), BanterLevel::high));
    EXPECT_FALSE(lead_has_last_word(memory, job(Finisher{.position = 4}, 0), BanterLevel::high));
}

}
}
