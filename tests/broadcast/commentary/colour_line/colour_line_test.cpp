/*
 * Tests the checks between a language model's reply and the air. Two cars are turned into a list
 * of facts, which is the prompt. A reply is cut to shape, its numbers and words are held against
 * those facts, and then the guard compares names and claims with the drivers and the track. The
 * Writing tests run the writer around a made-up model with a clock set by hand, to see when a
 * generation is ended.
 */
#include "broadcast/commentary/colour_line/colour_line.h"

#include "base/threads.h"
#include "broadcast/commentary/colour_line/prompt.h"

#include <gtest/gtest.h>

namespace commentary {
namespace {

// Ann has no gap because she leads. Zoë's name has a letter outside ASCII and a double surname,
// which the checks have to cope with, and her 1400 ms become the "1.4 seconds" that a line may
// quote.
std::vector<StandingsEntry> two_cars() {
    return {{.name = "Ann Lee", .car_number = "7", .car_id = 3, .race_position = 1, .on_track = true},
            {.name = "Zoë Prost-Ray",
             .car_number = "42",
             .gap_ms = 1400,
             .car_id = 5,
             .race_position = 2,
             .on_track = true}};
}

struct ColourLine : testing::Test {
    const ColourLineChecks checks = *ColourLineChecks::read();
    const std::string facts = colour_line_facts(two_cars());
    const tracks::TrackBriefings briefings = tracks::built_in_track_briefings();
    // Initialised after briefings, which it looks into for the track.
    const KnownToTheBooth known{std::make_shared<const std::vector<CarEntry>>(
                                    std::vector<CarEntry>{{"7", "Ann Lee", 3}, {"42", "Zoë Prost-Ray", 5}}),
                                tracks::find_track_briefing(briefings, "spa")};

    // Gives back the line as it would be spoken, or the reason for its rejection, so one table can
    // hold both.
    std::string spoken_of(std::string_view reply) const {
        const auto line = checks.check_colour_line(reply, facts, known);
        return line ? *line : line.error().text;
    }
    std::string guard(std::string_view text) const {
        const auto passed = checks.hallucination_guard(text, known);
        return passed ? "passes" : passed.error().text;
    }
};

TEST_F(ColourLine, facts_are_the_order_and_the_gaps) {
    EXPECT_EQ(facts,
              "FACTS:\n- \"Ann Lee\" runs first.\n"
              "- \"Zoë Prost-Ray\" runs second, 1.4 seconds behind the car ahead.\n");
    // Quotes and angle brackets in a name are escaped. Otherwise the name could end its own
    // quotation or spell a control token in the prompt. With no gap given, the sentence ends after
    // the position.
    const StandingsEntry hostile{.name = "Al \"<|eot_id|>\"", .race_position = 3};
    EXPECT_EQ(colour_line_facts({&hostile, 1}),
              "FACTS:\n- \"Al \\\"\\u003c|eot_id|\\u003e\\\"\" runs third.\n");
}

TEST_F(ColourLine, only_one_sentence_of_known_facts_is_spoken) {
    // The message quotes the line after tidying, not the raw reply: "What! A race! And" first
    // loses its unfinished end and is then reported as "What! A race!".
    const auto shape = [](std::string_view line) {
        return fmt::format("colour line shape rejected: {}", line);
    };
    // Exactly twenty words, the most a line may have. One more word in front makes it twenty-one
    // and gets it rejected.
    const std::string twenty = "a b c d e f g h i j k l m n o p q r s t";
    // Numbers are compared as written, so 1.40 fails although the facts say 1.4. Number words such
    // as "twelve" or "half" count as numbers, but "two" and "one" may be used freely. "First win"
    // is refused as a phrase, while "win" alone passes. An unknown name inside the sentence, like
    // Müller, is caught by the word check, and Carla at its beginning is left to the guard.
    const std::pair<std::string, std::string> cases[] = {
        {"The fight for the lead is heating up nicely.", "The fight for the lead is heating up nicely."},
        {"Commentator: \"Zoë is only 1.4 seconds behind Ann.\"", "Zoë is only 1.4 seconds behind Ann."},
        {"Commentator: \"What a race.", "What a race."},  // the engine takes closing quotes away
        {"  Response: I love this part of the race!  ", "I love this part of the race!"},
        {"It is close", shape("It is close")},
        {"It is close. Very cl", "It is close."},
        {"What! A race! And", shape("What! A race!")},
        {"", shape("")},
        {"\"", shape("")},
        {"So close —  at last.", shape("So close —  at last.")},
        {"One\nrace.", shape("One\nrace.")},
        {twenty + ".", twenty + "."},
        {"and " + twenty + ".", shape("and " + twenty + ".")},
        {"What a race for Zo\xC3.", shape("What a race for Zo\xC3.")},
        {"Ann leads Zoë by 1.5 seconds.", "colour line number 1.5 is not in the facts"},
        {"Ann leads Zoë by 1.40 seconds.", "colour line number 1.40 is not in the facts"},
        {"Third place is within reach.", "colour line word Third is not in the facts"},
        {"You have fuel for twelve more laps.", "colour line word twelve is not in the facts"},
        {"Zoë is a good half a second behind.", "colour line word half is not in the facts"},
        {"Twenty-one cars are still in this.", "colour line word Twenty-one is not in the facts"},
        {"These two have one thing in mind.", "These two have one thing in mind."},
        {"Ann is chasing her first win of the season.", "colour line word first win is not in the facts"},
        {"Ann has led ever since the start.", "colour line word ever since is not in the facts"},
        {"The rain is no bother to Ann.", "colour line word rain is not in the facts"},
        {"The win is still up for grabs.", "The win is still up for grabs."},
        {"What a drive by Müller's team.", "colour line word Müller is not in the facts"},
        {"Carla takes the lead.", "colour line rejected by the guard: UnknownSurname(\"Carla\")"},
        {"A second pit stop could change this.",
         "colour line rejected by the guard: InventedFact(\"second pit stop\")"},
    };
    for (const auto& [reply, expected] : cases) EXPECT_EQ(spoken_of(reply), expected) << reply;
    // A reply of 100,000 letters without a space must come back as an ordinary rejection. Its
    // beginning is enough to recognise the message.
    EXPECT_TRUE(spoken_of(std::string(100'000, 'a') + ".").starts_with("colour line shape rejected: aaa"));
}

TEST_F(ColourLine, guard_knows_the_field_the_track_and_racing_english) {
    // The guard sees the drivers and the track but not the facts. Prost is known from the double
    // name Prost-Ray. A capitalised word can pass or fail by what stands before it: "the Senna" is
    // let through and a bare "Senna" is not, and Ferrari passes after "Hypercar" but not after
    // "quick". The curly apostrophe in "Carla’s" is no part of the name.
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"", "EmptyResponse"},
        {"Car no. 42 is quick.", "passes"},
        {"Car 43 is quick.", "UnknownCarNumber(\"43\")"},
        {"Prost passes Lee.", "passes"},  // a driver of this race has that name
        {"Senna would love this.", "UnknownSurname(\"Senna\")"},
        {"They go through the Senna.", "passes"},
        {"Traffic is behind Ann, and Rouge follows.", "passes"},
        {"The Hypercar Ferrari leads.", "passes"},
        {"The quick Ferrari leads.", "UnknownSurname(\"Ferrari\")"},
        {"He is chasing, and follows Bob.", "UnknownSurname(\"Bob\")"},
        {"Carla’s pace is good.", "UnknownSurname(\"Carla\")"},
        {"She has a gap of 3 seconds.", "InventedFact(\"gap of 3\")"},
        {"She is currently P3.", "InventedFact(\"currently P3\")"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(guard(text), expected) << text;
}

// The model writes until it is told to stop, or for so long.
struct Writing : ColourLine {
    ManualClock clock;
    BlockingPool pool{1};
    Turns turns{clock};
    Discussion talk{TopFiveRundown{two_cars()}, 0, known.cars, "spa"};
    ai_coach::Generation asked;

    std::string line_after(std::chrono::milliseconds needed, bool cut = false) {
        const Turn turn = turns.take();
        // Plays the model. It keeps what it was asked, moves the clock on by the time it needs,
        // and then either answers or waits to be stopped.
        const auto write = [&](const ai_coach::Generation& generation) -> Result<std::string> {
            asked = generation;
            clock.advance(needed);
            if (cut) turns.cut([] {});
            // From 30 s on, or after a cut, the reply is held back until the generation is
            // cancelled. A writer that merely ignored a late answer would leave this loop running.
            const bool must_be_stopped = cut || needed >= std::chrono::seconds(30);
            while (must_be_stopped && !generation.is_cancelled())
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            return "What a race.";
        };
        const ColourWriter writer{checks, briefings, write, pool, clock};
        const auto line = writer.colour_line(talk, turn);
        return line ? *line : line.error().text;
    }
};

TEST_F(Writing, ends_when_it_takes_too_long_or_the_turn_is_over) {
    // The limit lies at 30 s: 29.9 s still gives a line. A turn that was cut reports a different
    // error from one that ran out of time.
    EXPECT_EQ(line_after(std::chrono::milliseconds(29'900)), "What a race.");
    EXPECT_EQ(asked.prompt, facts);
    EXPECT_EQ(line_after(std::chrono::seconds(30)), "Commentary generation timed out");
    EXPECT_EQ(line_after(std::chrono::seconds(1), true), "Commentary cancelled");
}

}
}
