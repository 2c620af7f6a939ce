/*
 * Pins the text that a session summary becomes in the coach's prompt, and the check that holds the
 * numbers of a reply against the same summary. Most tests copy race(), blank or change a few
 * fields and look for the lines that follow from them. Prompt and check have to agree on units and
 * rounding, since a reply that repeats a figure from the prompt must pass.
 */
#include "ai_coach/answers/prompts.h"

#include "ai_coach/answers/figure_check.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace ai_coach;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

// The expected texts below are worked out from these values, so a change here moves them. A sector
// pairs its time with a signed difference in seconds: -0.25 prints as -250ms. Two of the pressures
// lie near zero and stay out of the average: (27.5 + 28.5) / 2 gives 28.0, where all four would
// give 14.35.
SessionSummary race() {
    return {.time_of_day = "03:05 PM",
            .minutes = 24.6F,
            .track = "Spa",
            .session = "Race",
            .laps = 27,
            .last_lap = 138.482F,
            .personal_best = 138.0F,
            .sectors = {{{{41.25F, 0.125F}, {62.5F, -0.25F}, {34.732F, 0.607F}}}},
            .top_weakness =
                {{.kind = "Trail braking", .areas = "T1, T5", .severity = 0.64F, .time_cost = 0.315F}},
            .optimal_lap = 137.25F,
            .fuel = {{.litres = 31.24F, .laps = 9.4F, .burn_per_lap = 3.32F, .strategy = "Pit on lap 33"}},
            .tyres = {{.temperatures = {{81, 82, 88.6F, 90}},
                       .pressures = {{0.5F, 0.9F, 27.5F, 28.5F}},
                       .temperature_word = "optimal"}},
            .consistency = "- Spread: 0.61s",
            .recent_coaching = {"Brake later.", "Good exit."}};
}

TEST(Prompts, tell_the_session) {
    const std::string prompt = build_session_summary_prompt(race(), "de").value();
    EXPECT_THAT(prompt,
                HasSubstr("most critical one\n\nIMPORTANT: You MUST respond in German. All coaching advice, "
                          "feedback, and responses should be in German.\n\n━"));
    // The delta is 138.482 - 138.0 = 0.482, which is 0.35 percent of the best and prints as 0.3.
    // The optimal lap's gain counts from the personal best, not from the last lap: 138.0 - 137.25
    // = 0.750.
    EXPECT_THAT(prompt, HasSubstr(R"(SESSION CONTEXT:
- Time: 03:05 PM
- Duration: 25 minutes
- Track: Spa
- Session: Race
- Laps completed: 27

LAP PERFORMANCE (Level 1):
- Last lap: 138.482s
- Personal best: 138.000s
- Delta: +0.482s (+0.3%)
- Sector times: S1 41.250s (+125ms), S2 62.500s (-250ms), S3 34.732s (+607ms)

TOP WEAKNESS (Level 5):
- Type: Trail braking
- Severity: 0.6/1.0
- Time cost: 0.315s per lap
- Affected areas: T1, T5

CONSISTENCY (Level 5):
- Spread: 0.61s

OPTIMAL LAP: 137.250s
- Gain: 0.750s vs PB

FUEL STATUS:
- Remaining: 31.2L (9.4 laps)
- Consumption: 3.32L/lap
- Strategy: Pit on lap 33

TIRE STATUS:
- Temps: FL 81C, FR 82C, RL 89C, RR 90C (optimal)
- Pressures: 28.0 PSI avg
- Wear: --

RECENT COACHING:
- Brake later.
- Good exit.
)"));
    EXPECT_THAT(prompt, HasSubstr("back to them\n7. Nothing here tells of accidents"));
}

TEST(Prompts, say_what_is_not_known) {
    SessionSummary session = race();
    // A name of 300 characters is cut to 100, and its braces must come out as plain text, not be
    // taken for format fields.
    session.track = std::string(300, '{');
    session.personal_best = session.minutes = NAN;
    session.tyres->temperatures.reset();
    // Without a lap count the bracket after the litres goes, and consumption reads as not measured
    // although burn_per_lap still holds 3.32.
    session.optimal_lap = session.fuel->laps = NAN;
    session.top_weakness->cost_is_clamped = true;
    const std::string prompt = build_session_summary_prompt(session, "en-us").value();
    for (const std::string& part : std::vector<std::string>{
             "- Track: " + std::string(100, '{') + "\n", "- Personal best: --\n- Delta: --\n",
             "31.2L\n- Consumption: NOT MEASURED YET", ">= 0.3s per lap",
             "back to them\n7. \"--\" means no recorded time", "\n8. A time cost written with"})
        EXPECT_THAT(prompt, HasSubstr(part));
    EXPECT_THAT(prompt, Not(HasSubstr("nan")));
    EXPECT_THAT(prompt, Not(HasSubstr("MUST respond")));

    session = race();
    // Here only the laps are known, so they take the place of the litres and nothing is said of a
    // missing measurement.
    session.fuel = {.laps = 3.14F};
    const std::string by_share = build_session_summary_prompt(session, "en-us").value();
    EXPECT_THAT(by_share, HasSubstr("FUEL STATUS:\n- Remaining: 3.1 laps"));
    EXPECT_THAT(by_share, Not(HasSubstr("NOT MEASURED")));

    session = race();
    session.sectors.reset();
    session.top_weakness.reset();
    EXPECT_THAT(*build_session_summary_prompt(session, "en"),
                HasSubstr("back to them\n7. \"--\" after the weakness heading"));
    EXPECT_THAT(*build_education_prompt("pt-br"),
                HasSubstr("should be in English.\n\nIf the driver's message is unclear"));
}

TEST(Prompts, tell_the_figures_that_the_driver_reads_on_his_pages) {
    SessionSummary session = race();
    session.is_in_imperial_units = true;
    const std::string prompt = build_session_summary_prompt(session, "en-us").value();
    // 31.24 litres are 8.25 gallons and 81C is 177.8F, each rounded for print.
    for (const char* part : {"Remaining: 8.3 gallons (9.4 laps)", "0.88 gallons/lap", "FL 178F, FR 180F"})
        EXPECT_THAT(prompt, HasSubstr(part));
    // The allowed figures are converted too, so the litres of the same tank no longer pass.
    const std::vector<double> allowed = answer_allowed_figures(session);
    EXPECT_EQ(first_unsupported_figure("8.3 gallons, and the front left has 178.", allowed), std::nullopt);
    EXPECT_EQ(first_unsupported_figure("31.2 liters.", allowed), "31.2");
}

TEST(FigureCheck, passes_only_what_the_session_holds) {
    const std::vector<double> allowed = answer_allowed_figures(race());
    // Derived and rounded forms pass as well: 2:18.48 is 138.48 seconds, 0,5 is the delta of 0.482
    // with a decimal comma, 62.75 is sector 2 less its difference (62.5 + 0.25), 88.6 may be cut
    // to 88 or rounded to 89, and a severity of 0.64 may be called 64 percent. The 33 is found
    // inside the strategy text.
    for (const char* reply :
         {"A 2:18.48, that is 482 ms or 0,5 seconds off.", "31 litres, 9.4 laps: pit on lap 33.",
          "Sector 2 was 0.25 up on your 62.75.", "The rear left has 88 or 89, at 28 psi.",
          "64 percent, over 27 laps, 20 of them good.", "Version 1.2.3"})
        EXPECT_EQ(first_unsupported_figure(reply, allowed), std::nullopt) << reply;
    for (const auto& [reply, figure] :
         {std::pair{"Brake at 150 metres.", "150"}, {"A 2:16,9.", "2:16.9"}, {"Gain 1.7 s", "1.7"}})
        EXPECT_EQ(first_unsupported_figure(reply, allowed), figure);
    // Even an empty session lets whole numbers up to 20 through; 21 is the first to be reported
    // here.
    EXPECT_EQ(first_unsupported_figure("Turn 20 and 21.", answer_allowed_figures({})), "21");
    EXPECT_THAT(numbers_in_text("Lap 1:42,3 and 7."), ElementsAre("1:42.3", "7"));
}

}
