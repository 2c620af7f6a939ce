/*
 * Runs made-up races and checks how the analyst answers the lead, who gets the last word and what
 * fills the silence when nothing happens. A test sets the order, gaps or banter, lets the race run
 * to given seconds and reports events on the way. The spoken lines collect in said, which is then
 * read by position, speaker, variant and time.
 */
#include "broadcast/commentary/made_up_race.h"

namespace commentary {
namespace {

using enum telemetry::BroadcastEventType;
using settings::BanterLevel;
using std::chrono::milliseconds;

struct SecondVoice : MadeUpRace {
    // The speakers of each exchange, as "lead analyst lead"
    std::vector<std::string> exchanges() const {
        std::vector<std::string> all;
        // Lines that begin more than 6 s after the one before open a new exchange. The first line
        // has to come later than 5 s: measured from -1 it then opens an exchange too, and back()
        // has something to extend.
        double before = -1;
        for (const Line& line : said) {
            const std::string speaker = line.speaker == Speaker::lead ? "lead" : "analyst";
            if (line.at - before > 6)
                all.push_back(speaker);
            else
                all.back() += " " + speaker;
            before = line.at;
        }
        return all;
    }
    // Expects a race that has just started, as the times count from zero: three penalties fall at
    // 20, 40 and 60 s. The 10 s at the end leave room for the answers to the last one.
    void penalties_every_20_s(int count) {
        for (int i = 0; i < count; ++i) {
            run_until(20 * (i + 1));
            report(Penalty, i % 6);
        }
        run_until(now() + 10);
    }
};

TEST_F(SecondVoice, answers_each_call_and_leaves_the_lead_every_third_last_word) {
    start_race();
    penalties_every_20_s(6);
    // The third and the sixth exchange would be the lead's turn. He agrees at about 60 s, and at
    // 120 s that is too recent to do it again, so the sixth ends with the analyst.
    const std::vector<std::string> expected{"lead analyst", "lead analyst", "lead analyst lead",
                                            "lead analyst", "lead analyst", "lead analyst"};
    EXPECT_EQ(exchanges(), expected);
    EXPECT_TRUE(is_from("penalty_reply", said[1]));
    // Nobody has looked at the field since: he can only agree, and does that every few minutes.
    EXPECT_TRUE(is_from("follow_up", said[6])) << said[6].text;
}

TEST_F(SecondVoice, last_word_is_a_fact_when_the_lines_took_their_time) {
    start_race();
    // Lines of 3 s still begin close enough together to count as one exchange.
    line_lasts = milliseconds(3000);
    penalties_every_20_s(3);
    ASSERT_EQ(exchanges().back(), "lead analyst lead");
    EXPECT_TRUE(is_from("follow_up_clear", said.back())) << said.back().text;
}

TEST_F(SecondVoice, answers_every_second_call_when_asked_to_be_quiet) {
    banter = BanterLevel::low;
    start_race();
    penalties_every_20_s(4);
    EXPECT_EQ(exchanges(), (std::vector<std::string>{"lead analyst", "lead", "lead analyst", "lead"}));
}

TEST_F(SecondVoice, fills_a_quiet_race) {
    banter = BanterLevel::low;
    start_race();
    run_until(290);
    // Each time may be up to 0.2 s late but not early, and equal also fails when there are more or
    // fewer times than expected.
    const auto came_at = [](const std::vector<double>& found, std::initializer_list<double> expected) {
        return std::ranges::equal(found, expected, [](double a, double b) { return a >= b && a < b + 0.2; });
    };
    EXPECT_TRUE(came_at(model_asked, {30, 120, 210}));
    std::vector<double> topics, orders;
    for (const Line& line : said)
        if (line.speaker == Speaker::lead) (is_from("rundown", line) ? orders : topics).push_back(line.at);
    // Both series repeat every 90 s and are 45 s apart, so the lead fills the silence every 45 s.
    EXPECT_TRUE(came_at(topics, {75, 165, 255}));
    EXPECT_TRUE(came_at(orders, {30, 120, 210})) << "the model has no sentence";
}

// The fifth is 2.0 s behind the fourth, then 1.4, and gets past a while later.
struct Chase : SecondVoice {
    // The seconds count from 75, about when the battle is told: 60 puts the pass at 135 s, 121 at
    // 196 s.
    Line answer_to_pass_after(double seconds) {
        set_order({0, 1, 2, 3, 4, 5});
        car(4).gap_to_front_ms = 2000;
        start_race();
        run_until(20);
        car(4).gap_to_front_ms = 1400;
        run_until(70);  // at first there was no gap that could have shrunk
        said.clear();
        run_until(76);
        EXPECT_EQ(said.size(), 2U);
        chase = said;
        run_until(75 + seconds);
        set_order({0, 1, 2, 4, 3, 5});
        said.clear();
        report_pass(4, 5, 4);
        run_until(now() + 1);
        EXPECT_EQ(said.at(1).speaker, Speaker::analyst);
        return said.at(1);
    }
    std::vector<Line> chase;
};

TEST_F(Chase, is_told_and_its_end_foretold) {
    // This call has to come first, as it fills chase.
    EXPECT_TRUE(is_from("prediction_reply", answer_to_pass_after(60)));
    EXPECT_TRUE(is_from("battle", chase[0]));
    EXPECT_TRUE(is_from("battle_reply", chase[1]));
    EXPECT_NE(chase[0].text.find("1.4"), std::string::npos) << chase[0].text;
    const std::string& reply = chase[1].text;
    // The reply may do without numbers, but if it has a digit it must name the 0.6 s gained, from
    // 2.0 down to 1.4.
    EXPECT_EQ(reply.find("0.6") != reply.npos, reply.find_first_of("0123456789") != reply.npos) << reply;
}

TEST_F(Chase, is_forgotten_after_two_minutes) {
    EXPECT_FALSE(is_from("prediction_reply", answer_to_pass_after(121)));
}

TEST_F(SecondVoice, compares_the_places_before_and_after_a_stop) {
    set_order({0, 1, 2, 3, 4, 5, 6, 7, 8, 9});
    start_race();
    at(20, [&] {
        car(2).pit_status = telemetry::CarLocation::InPitLane;
        report(PitEntry, 2);
    });
    at(49, [&] {  // the booth is busy when he comes out
        // The penalty call lasts from 49 s to about 52.5 s, so the exit at 50 s has to wait for
        // its turn.
        line_lasts = milliseconds(3500);
        report(Penalty, 0);
    });
    at(50, [&] {
        // Car 2 drops from index 2 to index 8, from third to ninth.
        set_order({0, 1, 3, 4, 5, 6, 7, 8, 2, 9});
        report(PitExit, 2);
    });
    run_until(65);
    ASSERT_GE(said.size(), 2U);
    const Line& answer = said.back();
    EXPECT_TRUE(is_from("pit_exit_reply_delta", answer)) << answer.text;
    // The first letters are left out so that a capital at the start of a sentence matches too.
    EXPECT_NE(answer.text.find("hird"), std::string::npos);
    EXPECT_NE(answer.text.find("inth"), std::string::npos);
}

}
}
