/*
 * Checks that questions put to a driving coach turn into the right spoken sentence, or into no
 * sentence at all. A question goes through match_voice_command or is built by hand as a
 * VoiceCommand, then meets a SessionSummary holding just the facts the case needs. Commands of a
 * known kind are answered by answer_from_facts, free-form ones by answer_on_topic, and two further
 * functions tie a spoken corner name to a corner number. Both answering functions return an
 * optional, where empty means there is nothing to say from the facts. Most tests share the terse
 * texts below, so an expected string shows which text was picked and how its numbers were
 * formatted; others build Texts(1) and compare real sentences.
 */
#include "ai_coach/answers/spoken_answers.h"

#include "ai_coach/answers/corner_answer.h"
#include "ai_coach/questions/phrases.h"
#include "base/texts.h"
#include "coaching/segments/segment.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace ai_coach;
using enum VoiceCommand::Kind;
using Summary = SessionSummary;

namespace {

// A key without a text stands for itself.
const Texts texts{1,
                  {{"en-us",
                    {{"diff.big_generic", {" pace {current} {delta} {pb} "}},
                     {"tevintro.return_pb", {" stored {pb}"}},
                     {"diff.new_pb", {"best {current} {gain}!"}},
                     {"diff.matching", {"matching {pb}"}},
                     {"lap.weakest_sector", {"sector {sector_num} {delta}"}},
                     {"voice.status_invalidated", {"invalid {lap}"}},
                     {"voice.weakness_focus", {"{advice} {time}"}},
                     {"voice.weakness_focus_no_cost", {"{advice}"}},
                     {"lap.first_lap_baseline", {"first {lap}"}},
                     {"voice.fuel_report", {"{liters} for {laps}"}},
                     {"voice.fuel_report_by_energy", {"{liters}, energy for {laps}"}},
                     {"voice.fuel_report_last_burn", {"{liters} at {burn}"}},
                     {"voice.tire_report", {"{fl} {fr} {rl} {rr}"}},
                     {"voice.tire_wear", {"worn {wear}"}},
                     {"radio.gap_battle", {"P{pos} {ahead} ahead{trend} {behind} behind"}},
                     {"radio.gap_ahead", {"P{pos} {gap} ahead{trend}"}},
                     {"radio.gap_behind", {"P{pos} {gap} behind"}},
                     {"radio.gap_leader_behind", {"leads by {gap}"}},
                     {"radio.position_now", {"P{pos}{class}"}},
                     {"corner.turn_n", {"T{n}"}},
                     {"voice.no_corner_data", {"no {corner}"}},
                     {"entry.significant_brake_harder", {"harder {val}"}},
                     {"loop.practice.brake_later", {"{corner} {m} m later"}},
                     {"apex.moderate_tooslow", {"{speed}: {cur} for {opt}"}}}}}};

// Takes the session's facts for a command of the given kind. The corner is fixed at 7, which
// matters just for corner questions and explains the "T7" in their answers. value() throws
// std::bad_optional_access when there is no answer, so this helper can't be used to expect
// silence.
std::string answer(VoiceCommand::Kind kind, const Summary& session) {
    return answer_from_facts({.kind = kind, .corner = 7}, session, texts).value();
}

// Shows what is told of a lap and in which combination. A single text such as "voice.no_lap_yet"
// stays bare, while a lap report is built of sentences: blanks around a text are trimmed, a full
// stop is added where none ends it, and "best ...!" keeps its own mark.
TEST(SpokenAnswers, laps_and_weaknesses) {
    using Sectors = std::array<Summary::Sector, 3>;
    // Three costs test the limits: 7.2 is told as 5.0s, the most that is claimed; 0.04 is too
    // small, so the advice stands without a time; and a clamped 0.5 loses its time as well, since
    // the figure is no longer the measured one.
    const auto weakness = [](float cost, bool is_clamped = false) {
        return Summary::Weakness{.time_cost = cost, .cost_is_clamped = is_clamped, .advice = "Brake later"};
    };
    // Lap times are cut to tenths, not rounded: 92.48 becomes 1:32.4. The loss is taken from the
    // cut times, so 88.89 against 88.31 gives 0.5 (88.8 - 88.3), although the true difference is
    // 0.58. A sector is named when it stands out from what its length explains: of 3.0 s lost over
    // 93 s, a 36 s sector would bear about 1.16, so 1.2 is left out and 1.8 is told. An invalid
    // lap isn't compared with the best, even at 59 against 90.
    const std::tuple<VoiceCommand::Kind, Summary, const char*> cases[] = {
        {status, {}, "voice.no_lap_yet"},
        {status, {.last_lap = 90}, "first 1:30.0."},
        {status, {.last_lap = 92.45F, .personal_best = 92.48F}, "matching 1:32.4."},
        {status, {.last_lap = 91.9F, .personal_best = 92.4F}, "best 1:31.9 0.50s!"},
        {status,
         {.last_lap = 91, .personal_best = 90, .sectors = Sectors{{{30, 0.12F}, {30}, {31, 0.12F}}}},
         "pace 1:31.0 1.0s 1:30.0. sector 3 0.12s."},
        {status,  // on worn tires: most of it in the longest sector
         {.last_lap = 93, .personal_best = 90, .sectors = Sectors{{{30, 0.9F}, {36, 1.2F}, {27, 0.9F}}}},
         "pace 1:33.0 3.0s 1:30.0."},
        {status,
         {.last_lap = 93, .personal_best = 90, .sectors = Sectors{{{30, 0.6F}, {36, 1.8F}, {27, 0.6F}}}},
         "pace 1:33.0 3.0s 1:30.0. sector 2 1.80s."},
        {status, {.last_lap = 88.89F, .personal_best = 88.31F}, "pace 1:28.8 0.5s 1:28.3."},  // it adds up
        {status, {.last_lap = 88.98F, .personal_best = 88.91F}, "matching 1:28.9."},
        {status,
         {.last_lap = 90, .personal_best = 90, .sectors = Sectors{{{30, 0.05F}, {30, -1}, {}}}},
         "matching 1:30.0."},
        {status,
         {.last_lap = 59, .personal_best = 90, .last_lap_is_invalid = true},
         "invalid 59.0s. stored 1:30.0."},
        {status, {.personal_best = 90}, "stored 1:30.0."},
        {why_slow, {.personal_best = 90}, "voice.no_lap_yet"},
        {focus, {}, "voice.no_weakness_yet"},
        {focus, {.top_weakness = weakness(7.2F)}, "Brake later 5.0s"},
        {focus, {.top_weakness = weakness(0.04F)}, "Brake later"},
        {focus, {.top_weakness = weakness(0.5F, true)}, "Brake later"},
        {why_slow, {.top_weakness = weakness(1)}, "voice.no_lap_yet"},
        {why_slow, {.last_lap = 90, .personal_best = 90}, "matching 1:30.0."},
        {why_slow,
         {.last_lap = 90,
          .personal_best = 90,
          .sectors = Sectors{{{30, 0.5F}, {30}, {30}}},
          .top_weakness = weakness(1.23F)},
         "matching 1:30.0. Brake later 1.2s."},
    };
    // The kind and the session decide together: why_slow needs a last lap before it says anything
    // about weaknesses, whereas focus gives the advice without one.
    for (const auto& [kind, session, expected] : cases) EXPECT_EQ(answer(kind, session), expected);
}

// A sector named in the question takes precedence over the general report on the lap.
TEST(SpokenAnswers, who_asks_about_a_sector_is_told_of_that_one) {
    // A negative sector delta means time gained and a positive one time lost, so sector 1 is
    // "faster" while sectors 2 and 3 report their loss. Sector 2 loses most, which makes a wrong
    // choice visible when sector 3 is asked for.
    const Summary session{.last_lap = 91,
                          .personal_best = 90,
                          .sectors = std::array<Summary::Sector, 3>{{{29, -0.3F}, {30, 0.8F}, {31, 0.2F}}},
                          .top_weakness = Summary::Weakness{.time_cost = 1, .advice = "Brake later"}};
    // Separate texts, because the sector sentences are missing from the shared ones. The labels
    // are in lower case here and come out as "S1", so the answer also proves that they are
    // capitalised at the start of the sentence.
    const Texts spoken{1,
                       {{"en-us",
                         {{"sector.slower_big", {"{sector} {delta}"}},
                          {"sector.faster", {"{sector} faster"}},
                          {"consistency.type_s1", {"s1"}},
                          {"consistency.type_s2", {"s2"}},
                          {"consistency.type_s3", {"s3"}}}}}};
    // Matching may give a known kind or free_form depending on the wording, and each goes to its
    // own function. The cases therefore hold whichever way a phrase is classified.
    const auto answer_to = [&](const char* said) {
        const VoiceCommand question = match_voice_command(said);
        return question.kind == free_form ? answer_on_topic(question, session, spoken)
                                          : answer_from_facts(question, session, spoken);
    };
    // "The last sector" counts as sector 3, and ordinals in several languages work like digits. A
    // question about a yellow flag mentions a sector but not his time there, so it stays
    // unanswered. Without a sector the pace comes first and then the weakness, which takes the
    // place of the slowest sector.
    const std::pair<const char*, std::optional<std::string>> cases[] = {
        {"how was sector 1?", "S1 faster"},
        {"where am i losing time in sector 2?", "S2 0.80s"},
        {"how was the last sector?", "S3 0.20s"},
        {"wo verliere ich im dritten sektor zeit?", "S3 0.20s"},
        {"pourquoi je suis lent dans le troisième secteur ?", "S3 0.20s"},
        {"¿cómo fue el sector 3?", "S3 0.20s"},
        {"dove perdo tempo nel settore 3?", "S3 0.20s"},
        {"onde estou perdendo no setor 3?", "S3 0.20s"},
        {"मैं तीसरे सेक्टर में धीमा क्यों हूँ?", "S3 0.20s"},
        {"is there a yellow in sector 3?", std::nullopt},
        {"where am i losing time?", "diff.big_generic. voice.weakness_focus."}};
    for (const auto& [said, expected] : cases) EXPECT_EQ(answer_to(said), expected) << said;
}

// Fuel is told as an amount with its range, followed by what that means for the rest of the race.
// Keys appear in the expected strings wherever the shared texts have no entry.
TEST(SpokenAnswers, fuel_and_tyres) {
    const auto of_fuel = [](const Summary::Fuel& tank) { return answer(fuel, {.fuel = tank}); };
    // An unset amount differs from zero: nothing known gives "voice.no_fuel_data", litres of 0
    // gives "voice.fuel_empty".
    EXPECT_EQ(of_fuel({}), "voice.no_fuel_data");
    EXPECT_EQ(of_fuel({.litres = 0, .last_lap_burn = 2}), "voice.fuel_empty");
    // Laps are cut to whole ones, 16.6 to 16, so that he isn't promised a lap he can't finish.
    // Litres keep one decimal.
    EXPECT_EQ(of_fuel({.litres = 41.2F, .laps = 16.6F, .last_lap_burn = 2}), "41.2 for 16");
    EXPECT_EQ(of_fuel({.litres = 40, .laps = 7.5F, .energy_ends_first = true}), "40.0, energy for 7");
    // With no estimate of laps, the burn of the last lap is told instead. When that is missing
    // too, as in the next case, the answer says there is no estimate.
    EXPECT_EQ(of_fuel({.litres = 41.2F, .last_lap_burn = 2}), "41.2 at 2.0");
    EXPECT_EQ(of_fuel({.litres = 41.2F, .laps = 0}), "voice.fuel_report_no_estimate");
    using ToTheEnd = Summary::Fuel::ToTheEnd;
    // Keeps 10 litres and 3.5 laps fixed, so that the first sentence stays "10.0 for 3" and the
    // verdict on the finish is what varies.
    const auto at_end = [&](ToTheEnd end, float save = 0) {
        return of_fuel({.litres = 10, .laps = 3.5F, .to_the_end = end, .save_per_lap = save});
    };
    EXPECT_EQ(at_end(ToTheEnd::lasts), "10.0 for 3. voice.fuel_lasts.");
    // Energy would end after 3.5 laps, yet the verdict is that it lasts. The range is then that of
    // the fuel alone: 10 litres at 2 a lap make 5, not 3.
    EXPECT_EQ(of_fuel({.litres = 10,
                       .laps = 3.5F,
                       .burn_per_lap = 2,
                       .energy_ends_first = true,
                       .to_the_end = ToTheEnd::lasts}),
              "10.0 for 5. voice.fuel_lasts.");
    EXPECT_EQ(at_end(ToTheEnd::needs_stop), "10.0 for 3. radio.strat.fuel_cannot_finish.");
    // A known amount to add brings a further sentence; the case before has none and stops at the
    // verdict.
    EXPECT_EQ(of_fuel({.litres = 10, .laps = 3.5F, .to_the_end = ToTheEnd::needs_stop, .to_add = 52}),
              "10.0 for 3. radio.strat.fuel_cannot_finish. voice.fuel_to_add.");
    // When energy is the limit, the whole advice changes over to it: the verdict, the amount to
    // set at the stop and the figure for this lap all speak of energy, though litres are still
    // told first.
    EXPECT_EQ(
        of_fuel({.litres = 40,
                 .laps = 3.5F,
                 .energy_ends_first = true,
                 .to_the_end = ToTheEnd::needs_stop,
                 .energy_to_set = 62,
                 .energy_this_lap = 80}),
        "40.0, energy for 3. radio.strat.energy_cannot_finish. pitwin.energy_to_set. voice.energy_this_lap.");
    EXPECT_EQ(at_end(ToTheEnd::is_tight, 0.3F), "10.0 for 3. fuel.marginal.");
    // Someone who is already saving is told to keep on, where the case before, with the same 0.3
    // to save, gets the "fuel.marginal" text.
    EXPECT_EQ(of_fuel({.litres = 10,
                       .laps = 3.5F,
                       .to_the_end = ToTheEnd::is_tight,
                       .save_per_lap = 0.3F,
                       .is_saving = true}),
              "10.0 for 3. fuel.keep_saving.");
    // Below one whole lap the amount and range are dropped, since 0.4 and 0.7 would be cut to "for
    // 0". Only the verdict is left, worded for the final lap when it is tight.
    EXPECT_EQ(of_fuel({.laps = 0.4F, .to_the_end = ToTheEnd::is_tight}), "fuel.final_lap_tight");
    EXPECT_EQ(of_fuel({.litres = 1.6F, .laps = 0.7F, .to_the_end = ToTheEnd::lasts}), "voice.fuel_lasts");

    // Energy is asked for in free words and needs has_energy. Without that flag the answer is
    // empty even though litres and laps are known.
    const auto of_energy = [](const Summary::Fuel& tank) {
        return answer_on_topic({.kind = free_form, .words = "how much energy do i have left?"},
                               Summary{.fuel = tank}, texts);
    };
    EXPECT_EQ(of_energy({.litres = 40, .laps = 7.5F, .has_energy = true, .energy_ends_first = true}),
              "40.0, energy for 7");
    EXPECT_EQ(of_energy({.litres = 40, .laps = 7.5F}), std::nullopt) << "a battery's, perhaps";

    // An empty argument gives tyres that exist but have no temperatures, which is answered like
    // having no tyre data.
    const auto of_tyres = [](std::optional<std::array<float, 4>> core) {
        return answer(tires, {.tyres = Summary::Tyres{core}});
    };
    // Temperatures are rounded, unlike laps: 81.6 becomes 82. The order is front left, front
    // right, rear left, rear right, as in the "voice.tire_report" text.
    EXPECT_EQ(of_tyres({{80.4F, 81.6F, 83, 84}}), "80 82 83 84");
    EXPECT_EQ(of_tyres({}), "voice.no_tire_data");
}

// One command can ask for both, and the answers are joined with fuel first. The German phrase
// names fuel only to wave it away, but as both words are heard, both are answered.
TEST(SpokenAnswers, fuel_and_tyres_in_one_breath) {
    const Summary session{.fuel = Summary::Fuel{.litres = 40, .laps = 7.5F},
                          .tyres = Summary::Tyres{.temperatures = {{80, 81, 82, 83}}}};
    for (const char* said : {"fuel and tires?", "gasolina e pneus?", "nein, nicht der sprit, die reifen."})
        EXPECT_EQ(answer_from_facts(match_voice_command(said), session, texts), "40.0 for 7. 80 81 82 83.")
            << said;
}

// Worn tyres are a question of their own: temperatures mustn't stand in for a wear that isn't
// known.
TEST(SpokenAnswers, who_asks_for_worn_tyres_hears_no_temperatures) {
    const Summary::Tyres silent{.temperatures = {{80, 81, 82, 83}}};
    Summary::Tyres telling = silent;
    // The highest of the four wears is told, rounded: 12.4 becomes "worn 12". It sits on a front
    // tyre, so the later question about the fronts expects the same number.
    telling.wear = {{3, 12.4F, 5, 6}};
    for (const char* said : {"Are my tires worn?", "Sind meine Reifen abgefahren?",
                             "¿Se me han gastado las ruedas?", "Mes pneus sont usés ?",
                             "Le gomme sono consumate?", "Meus pneus estão gastos?", "टायर घिस गए हैं?"}) {
        const VoiceCommand question = match_voice_command(said);
        // Three levels of knowledge give three answers: wear known, tyres known without wear
        // ("voice.not_told"), and no tyres at all ("voice.no_tire_data").
        EXPECT_EQ(answer_from_facts(question, Summary{.tyres = telling}, texts), "worn 12") << said;
        EXPECT_EQ(answer_from_facts(question, Summary{.tyres = silent}, texts), "voice.not_told") << said;
        EXPECT_EQ(answer_from_facts(question, Summary{}, texts), "voice.no_tire_data") << said;
    }
    EXPECT_EQ(answer_on_topic({.kind = free_form, .words = "Are the fronts worn?"}, Summary{.tyres = telling},
                              texts),
              "worn 12");
    // The reverse holds as well: a general question gets the temperatures even when the wear is
    // known.
    EXPECT_EQ(answer_from_facts(match_voice_command("How are my tires?"), Summary{.tyres = telling}, texts),
              "80 81 82 83");
}

// Uses the built-in English texts, because the wording of singular, plural and hours is what
// matters here.
TEST(SpokenAnswers, how_long_it_still_takes) {
    const Texts english(1);
    const auto answer = [&](const Summary::ToGo& to_go) {
        return answer_on_topic({.kind = free_form, .words = "how long to go"}, Summary{.to_go = to_go},
                               english);
    };
    EXPECT_EQ(answer({.laps = 25, .minutes = 45}), "25 laps to the flag. 45 minutes left.");
    // Beside hours the minutes are rounded: 1312 is 21 hours and 52 minutes, told as 50. For 121
    // the single minute rounds away, leaving "2 hours". Under an hour, 45 is told as it is.
    EXPECT_EQ(answer({.minutes = 1312}), "21 hours and 50 minutes left.");
    EXPECT_EQ(answer({.minutes = 121}), "2 hours left.");
    EXPECT_EQ(answer({.laps = 1}), "This is the last lap.");
    EXPECT_EQ(answer({.is_over = true}), "It's over.");
    // An empty ToGo isn't the same as a race that is over: nothing is known, so nothing is said.
    EXPECT_EQ(answer({}), std::nullopt);
}

// A corner has an entry, an apex and an exit speed, and the advice concerns one of these phases,
// with a size of minor, moderate or significant.
TEST(SpokenAnswers, a_corner_is_judged_by_its_worst_phase) {
    // Each row gives km/h above (+) or below (-) the reference. The biggest number doesn't simply
    // win, as the phases are weighed differently: {10, 7, 8} is about the apex. On equal numbers
    // the apex wins, as in {0, -3, -3} over the exit and {-5, -5, -1} over the entry. An exit 3
    // too fast is no fault by itself, but 3 too slow is. Braking is told in km/h up to 24, and
    // from 25 on as "a lot".
    const std::pair<Summary::Speeds, const char*> faster_by[] = {
        {{0.5, 0.5, 3}, "voice.corner_ok"},
        {{1.5, 0, 0}, "entry.minor_brake_harder"},
        {{-5, -3, -4}, "entry.minor_brake_softer"},
        {{-10, 0, 0}, "entry.moderate_brake_softer"},
        {{24, 0, 0}, "harder 24 km/h"},
        {{25, 0, 0}, "harder fmt.a_lot"},
        {{0, -3, -3}, "apex.minor_overslowing"},
        {{0, -1, -3}, "exit.minor_late_throttle"},
        {{0, 0, 8}, "exit.moderate_aggressive"},
        {{0, 0, -9}, "exit.significant_late"},
        {{0, 2, 3}, "apex.minor_underslowing"},
        {{0, -4, 0}, "apex.moderate_overslowing"},
        {{0, 4, 0}, "apex.moderate_underslowing"},
        {{-5, -5, -1}, "5 km/h: 80 km/h for 85 km/h"},
        {{10, 7, 8}, "apex.significant_poorline"},
    };
    // Builds his speeds by adding the differences to the reference of 125, 85 and 141. An apex
    // difference of -5 thus gives 80 against 85, the figures in "80 km/h for 85 km/h". The last
    // argument is how many metres later he could brake.
    const auto judged = [](const Summary::Speeds& by, float lost, float later_m = 0) {
        const Summary::Speeds usual{125 + by.entry, 85 + by.apex, 141 + by.exit};
        return answer(corner, {.corner = Summary::Corner{usual, {125, 85, 141}, lost, later_m}});
    };
    for (const auto& [by, expected] : faster_by) EXPECT_EQ(judged(by, 0.3F), expected);

    // A loss of 0.13 s silences even an entry 11 km/h too slow. The next case loses the same, but
    // an exit 9 km/h too slow is still told.
    EXPECT_EQ(judged({-11, 0, -3}, 0.13F, 6), "voice.corner_ok") << "it costs nothing worth a word";
    EXPECT_EQ(judged({-2, 0, -9}, 0.13F), "exit.significant_late") << "the straight pays for it";
    // With metres to gain, a slow entry is answered by a later braking point instead of softer
    // braking.
    EXPECT_EQ(judged({-11, 0, 0}, 0.3F, 6), "T7 6 m later")
        << "softer from the same place, he would run wide";
    // A fast entry with a negative distance gets no advice, although 1.5 km/h too much is enough
    // for some when the distance is 0.
    EXPECT_EQ(judged({11, 0, 0}, 0.3F, -6), "voice.corner_ok");
    // A ready lesson is spoken as it stands, with no speeds needed. With neither lesson nor
    // speeds, the answer names the corner asked for.
    EXPECT_EQ(answer(corner, {.corner_lesson = "Let the brake go sooner."}), "Let the brake go sooner.");
    EXPECT_EQ(answer(corner, {}), "no T7");
}

// with_number_of_corner returns the command with the corner filled in, where 0 means that none was
// recognised.
TEST(SpokenAnswers, a_corner_may_be_called_by_its_name) {
    // The numbers differ from the positions in the list, so returning an index would fail. "Start"
    // has no corner number and must not be found, and "Turn 12, Stavelot" has to be found by the
    // name behind its number.
    const std::vector<coaching::Segment> corners{
        {.name = "La Source", .corner_number = 1},          {.name = "Les Combes Left", .corner_number = 5},
        {.name = "Les Combes Right", .corner_number = 6},   {.name = "Turn 9", .corner_number = 9},
        {.name = "Turn 12, Stavelot", .corner_number = 12}, {.name = "Bus Stop 1", .corner_number = 16},
        {.name = "Bus Stop 2", .corner_number = 17},        {.name = "Start"}};
    // A name shared by two corners means the first of them unless a side or number is added: "les
    // combes" is 5, "les combes right" 6. The name alone isn't enough, since a crash there or the
    // question where to brake gives 0. Neither is a common word like "la", "start" or "turn".
    const std::pair<const char*, std::uint64_t> cases[] = {
        {"how is les combes?", 5},
        {"and les combes right?", 6},
        {"¿cómo voy en la source?", 1},
        {"crash at la source?", 0},
        {"how is the start?", 0},
        {"ça va la?", 0},
        {"how is that turn?", 0},
        {"how is stavelot?", 12},
        {"how is the bus stop?", 16},
        {"how is bus stop two?", 17},
        // Not his worst corner is meant, nor the other one of that name.
        {"why am i slow at la source?", 1},
        {"why am i slow at les combes right?", 6},
        {"where am i losing time at bus stop 2?", 17},
        {"warum bin ich in der zweiten bus stop langsam?", 17},
        {"how am i doing at la source?", 1},
        {"wo verliere ich in la source zeit?", 1},
        {"¿dónde pierdo en les combes?", 5},
        {"cosa sbaglio alla source?", 1},
        {"pourquoi je suis lent aux combes ?", 5},
        {"wo bremse ich in la source?", 0},
        {"why am i slow?", 0}};
    for (const auto& [said, number] : cases)
        EXPECT_EQ(with_number_of_corner(match_voice_command(said), corners, Texts(1)).corner, number) << said;
}

// Listed names are longer or more formal than what is said, so a distinctive part must do:
// "ascari", "roggia", or "tarzan" for "Tarzanbocht".
TEST(SpokenAnswers, a_corner_has_the_name_that_people_use) {
    // The numbers have gaps, with 3, 5 and 7 missing, so that counting entries can't be mistaken
    // for reading the corner number.
    const std::vector<coaching::Segment> corners{
        {.name = "Variante del Rettifilo (rechts)", .corner_number = 1},
        {.name = "Variante del Rettifilo (links)", .corner_number = 2},
        {.name = "Variante della Roggia (links)", .corner_number = 4},
        {.name = "Lesmo 1", .corner_number = 6},
        {.name = "Variante Ascari (links)", .corner_number = 8},
        {.name = "Tarzanbocht", .corner_number = 12},
        {.name = "Final Corner", .corner_number = 13}};
    // An ordinal gives the corner of that number: "huitième virage" is 8, though it is the fifth
    // entry. A name beside it wins: "seconda curva di lesmo" leads to Lesmo at 6, not to corner 2.
    // "Final" alone is too common a word to mean "Final Corner".
    const std::pair<const char*, std::uint64_t> cases[] = {
        {"was mache ich bei ascari falsch?", 8},
        {"cosa sbaglio all'ascari?", 8},
        {"wo verliere ich in der roggia zeit?", 4},
        {"perché sono lento alla prima variante?", 1},
        {"was mache ich in der ersten kurve falsch?", 1},
        {"pourquoi je suis lent au 1er virage ?", 1},
        {"wie war die tarzan?", 12},
        {"perché sono lento alla seconda curva?", 2},
        {"perché sono lento alla seconda curva di lesmo?", 6},
        {"wo verliere ich in der 6. kurve zeit?", 6},
        {"où je perds dans le huitième virage ?", 8},
        {"why am i slow in the 12th corner?", 12},
        {"gab es einen unfall in der ersten kurve?", 0},
        {"how is the final?", 0}};
    // The texts are German while the questions come in several languages, so recognising a corner
    // must not depend on the language set.
    Texts german(1);
    german.set_language("de");
    for (const auto& [said, number] : cases)
        EXPECT_EQ(with_number_of_corner(match_voice_command(said), corners, german).corner, number) << said;
}

// When the list holds mere numbers, a spoken name can't be looked up. The check lets such a
// question be told apart from one that names no corner, which would otherwise be answered with
// some other corner.
TEST(SpokenAnswers, a_name_where_corners_have_only_numbers_is_not_taken_for_another_corner) {
    // A single real name, "Pouhon", is enough to make the second list count as named. "Finish" has
    // no corner number and doesn't count as a name.
    const std::vector<coaching::Segment> numbered{{.name = "Turn 1", .corner_number = 1}, {.name = "Finish"}},
        named{{.name = "Turn 1", .corner_number = 1}, {.name = "Pouhon", .corner_number = 10}};
    // As with the lookup, the question must be about his driving: a crash at La Source is false.
    // "Vale" at the start of a Spanish question is a filler, not a corner.
    const std::pair<const char*, bool> cases[] = {{"what am i doing wrong at la source?", true},
                                                  {"how's les combes?", true},
                                                  {"wo verliere ich in eau rouge zeit?", true},
                                                  {"cosa sbaglio alla source?", true},
                                                  {"pourquoi je suis lent aux combes ?", true},
                                                  {"crash at la source?", false},
                                                  {"why am i slow in turn 1?", false},
                                                  {"vale, ¿dónde pierdo tiempo?", false},
                                                  {"why am i slow?", false}};
    Texts spoken(1);
    for (const char* language : {"en-us", "de"}) {
        spoken.set_language(language);  // the game's "Turn 1" stays in German
        for (const auto& [said, names_one] : cases) {
            const VoiceCommand question = match_voice_command(said);
            EXPECT_EQ(asks_by_name_not_on_list(question, numbered, spoken), names_one) << said;
            // On a list with names, and on an empty one below, the result is false for every
            // phrase, including those that name a corner.
            EXPECT_FALSE(asks_by_name_not_on_list(question, named, spoken)) << said;
            EXPECT_FALSE(asks_by_name_not_on_list(question, {}, spoken)) << said;
        }
    }
}

// The same question is asked with different places, so the choice of sentence depends on the gaps
// that are known.
TEST(SpokenAnswers, his_place_is_known_without_a_language_model) {
    const auto asked = [](const char* words, const std::optional<Summary::Place>& place) {
        return answer_on_topic({.kind = free_form, .words = words}, Summary{.place = place}, texts);
    };
    // The values are position, gap ahead and gap behind. Small gaps keep a decimal, 1.24 as 1.2,
    // while 12.6 is told as 13. A gap of 0.04 becomes 0.1, because "0.0 ahead" would make no
    // sense. The leader has nobody ahead and gets a sentence of his own.
    const std::pair<Summary::Place, const char*> cases[] = {
        {{5, 1.24F, 12.6F}, "P5 1.2 ahead 13 behind"},
        {{5, 1.24F}, "P5 1.2 ahead"},
        {{5, {}, 2}, "P5 2.0 behind"},
        {{5, 0.04F, 2.8F}, "P5 0.1 ahead 2.8 behind"},
        {{1, {}, 2}, "leads by 2.0"},
        {{5}, "P5"},
        {{.position = 5, .has_no_gaps = true}, "P5. voice.only_place."},
    };
    for (const auto& [place, expected] : cases)
        EXPECT_EQ(asked("what's the gap to the car ahead?", place), expected);
    // No place at all leaves the question open. The next line shows that a known place doesn't
    // draw in unrelated questions.
    EXPECT_EQ(asked("what is my gap to the car ahead and behind", {}), std::nullopt) << "nobody races";
    EXPECT_EQ(asked("how do i warm the brakes", Summary::Place{5}), std::nullopt);
}

// The gap to the leader must come from its own fields. If just the 3.3 s to the next car are
// known, there is no answer, as that car needn't be the leader. Once he is lapped, whole laps
// replace the seconds, and in first place he hears the gap behind him instead.
TEST(SpokenAnswers, the_gap_to_the_leader_is_no_other) {
    const Texts english(1);
    const auto answer = [&](const Summary::Place& place) {
        return answer_on_topic({.kind = free_form, .words = "what's the gap to the leader?"},
                               Summary{.place = place}, english);
    };
    EXPECT_EQ(answer({.position = 5, .ahead = 3.3F, .leader = 21.4F}), "The leader is 21 seconds ahead.");
    EXPECT_EQ(answer({.position = 5, .ahead = 3.3F}), std::nullopt);
    EXPECT_EQ(answer({.position = 5, .leader_laps = 1}), "The leader is a lap ahead.");
    EXPECT_EQ(answer({.position = 5, .leader_laps = 3}), "The leader is 3 laps ahead.");
    EXPECT_THAT(answer({.position = 1, .behind = 2}).value(), testing::HasSubstr("2.0 seconds"));
}

// The warning precedes his position, and the flag in LappingCar picks between the leader's text
// and the one for a faster car. Both texts stand as keys here, so the 1.4 s don't show in the
// answer.
TEST(SpokenAnswers, who_is_being_lapped_hears_of_that_car_first) {
    const std::pair<bool, const char*> cases[] = {{false, "blueflag.shown_faster. P12 88 ahead."},
                                                  {true, "blueflag.shown_leader. P12 88 ahead."}};
    for (const auto& [leads, expected] : cases) {
        const Summary::Place place{
            .position = 12, .ahead = 88.0F, .lapped_by = driving::LappingCar{1.4F, leads}};
        EXPECT_EQ(
            answer_on_topic({.kind = free_form, .words = "who's behind me?"}, Summary{.place = place}, texts),
            expected);
    }
}

// Planned stops come from the NextStop in the session. Without one, the answer falls back on what
// is known about the fuel.
TEST(SpokenAnswers, a_stop_is_told_with_its_lap) {
    using Stop = driving::NextStop;
    using enum Stop::Kind;
    const Texts english(1);
    // The fuel is set to last, so the fuel sentence in the not_for_fuel case has something to rest
    // on. An empty stop still gives no answer, because that verdict comes without litres or laps.
    const auto answer = [&](const std::optional<Stop>& stop) {
        return answer_on_topic(
            {.kind = free_form, .words = "when do i pit?"},
            Summary{.fuel = Summary::Fuel{.to_the_end = Summary::Fuel::ToTheEnd::lasts}, .stop = stop},
            english);
    };
    // The number is the lap of the stop, or the lap on which the window opens. The tyre is an
    // addition: by_lap 20 gives the same first sentence with or without it, and wets add the
    // reason and the change.
    const std::pair<std::optional<Stop>, std::optional<std::string>> cases[] = {
        {{}, {}},
        {Stop{not_for_fuel}, "You don't need to stop for fuel. It lasts to the end."},
        {Stop{by_lap, 20}, "You need to pit by lap 20."},
        {Stop{last_chance}, "Last chance for the mandatory stop. Box this lap!"},
        {Stop{by_lap, 20, telemetry::Tyre::wet},
         "You need to pit by lap 20. It's wet, and you're on slicks. Change to wets."},
        {Stop{opens_later, 17}, "The window for your mandatory stop opens on lap 17."},
        {Stop{lane_closed}, "Pit lane is closed. Stay out."},
        {Stop{too_late}, "This is the last lap."},
    };
    for (const auto& [stop, expected] : cases) EXPECT_EQ(answer(stop), expected);
    // No stop is planned in these cases. They range from a bare amount, through a usable range of
    // 6.4 laps told as 6, to a car that hasn't driven a lap or is still to be filled for the
    // start.
    const std::pair<Summary::Fuel, const char*> unplanned[] = {
        {{.litres = 16.0F}, "full lap"},
        {{.litres = 16.0F, .laps = 6.4F, .burn_per_lap = 2.5F}, "6 laps"},
        {{.needs_a_lap = true}, "Drive a lap first"},
        {{.litres = 16.0F, .to_start_with = 60.0F}, "Fill up before the start."}};
    for (const auto& [fuel, expected] : unplanned) {
        const Summary session{.fuel = fuel};
        const auto text = answer_on_topic({.kind = free_form, .words = "when do i pit?"}, session, english);
        EXPECT_THAT(text.value_or(""), testing::HasSubstr(expected));
    }
    // A plan without a fuel stop holds on a condition if the fuel is tight, so the answer must
    // name the 0.7 liters to save instead of a plain no.
    const Summary saving{
        .fuel = Summary::Fuel{.to_the_end = Summary::Fuel::ToTheEnd::is_tight, .save_per_lap = 0.7F},
        .stop = Stop{not_for_fuel}};
    EXPECT_EQ(answer_on_topic({.kind = free_form, .words = "do i need to stop?"}, saving, english),
              "No stop needed if you save 0.7 liters a lap.");
    // Leaves out the first letter so that both "Box" and "box" match.
    EXPECT_THAT(answer(Stop{this_lap}).value(), testing::HasSubstr("ox this lap"));
    // When the stop is for a penalty, the way to serve it has to be part of the answer: a
    // drive-through is spoilt by stopping.
    const Summary punished{.stop = Stop{.kind = this_lap, .called_in_for = driving::penalty_to_serve},
                           .penalty = "Go through the pits without stopping."};
    EXPECT_THAT(answer_on_topic({.kind = free_form, .words = "when do i pit?"}, punished, english).value(),
                testing::HasSubstr("without stopping"));
}

// Three states of knowledge follow on the same tyres. The measured 28.8 and 28.5 must not turn up
// in any answer, since hot readings are no use as cold settings.
TEST(SpokenAnswers, the_pressures_to_set_are_no_readings) {
    const Texts english(1);
    const auto answer = [&](const Summary::Tyres& tyres) {
        const VoiceCommand question = match_voice_command("what tire pressures should i set at the stop?");
        return answer_on_topic(question, Summary{.tyres = tyres}, english);
    };
    Summary::Tyres tyres{.pressures = {{28.8F, 28.8F, 28.5F, 28.5F}}};
    EXPECT_EQ(answer(tyres), "I don't know yet which cold pressures you need.");
    // The two targets are for the front and rear axles when hot. They are added to the admission
    // that the cold values are unknown, not offered in their place.
    tyres.hot_target = {27, 26.5F};
    EXPECT_EQ(answer(tyres),
              "I don't know yet which cold pressures you need. Hot, the fronts should be at 27.0 psi and the "
              "rears at 26.5.");
    // Once the four cold pressures are there, they alone are told, although the hot targets are
    // still set.
    tyres.cold_pressures = {26.1F, 26.1F, 25.9F, 25.8F};
    EXPECT_EQ(answer(tyres), "Cold, you need 26.1 and 26.1 psi at the front, 25.9 and 25.8 at the rear.");
}

// The rain sentence in the session is passed on word for word. Without it there is no answer.
TEST(SpokenAnswers, who_asks_for_other_tyres_needlessly_hears_of_the_rain) {
    const Texts english(1);
    const VoiceCommand question{.kind = free_form, .words = "back to slicks?"};
    EXPECT_EQ(answer_on_topic(question, Summary{.rain = "It's raining."}, english), "It's raining.");
    EXPECT_FALSE(answer_on_topic(question, Summary{}, english));
}

TEST(SpokenAnswers, a_lost_lap_is_not_answered_with_the_one_before) {
    Texts german(1);
    german.set_language("de");
    // The lambda below captures this session by reference, so changing the flag between the two
    // checks changes what it answers.
    Summary session{.last_lap = 90, .personal_best = 90, .this_lap_is_lost = true};
    const auto answer = [&](const char* words) {
        return answer_on_topic({.kind = free_form, .words = words}, session, german).value();
    };
    // Looks for the time alone, leaving the German wording free. The second check proves that the
    // time is told once the lap counts, so the first can't pass merely because times are written
    // differently.
    EXPECT_EQ(answer("Zählt die Runde noch?").find("1:30.0"), std::string::npos);
    session.this_lap_is_lost = false;
    EXPECT_NE(answer("Zählt die Runde noch?").find("1:30.0"), std::string::npos);
}

// Temperatures and rain arrive as finished sentences and are joined, each being optional.
TEST(SpokenAnswers, the_weather_is_more_than_rain) {
    const Texts english(1);
    const auto answer = [&](const char* temperatures, const char* rain) {
        return answer_on_topic({.kind = free_form, .words = "what's the weather like?"},
                               Summary{.rain = rain, .temperatures = temperatures}, english);
    };
    // The text for "not told" marks a missing half. It is fetched from the same Texts as the
    // answer, so it matches what would be spoken, and it is dropped when the other half has
    // something to say.
    const std::string not_told = english.translate("voice.not_told");
    EXPECT_EQ(answer("Track 30 degrees.", "No rain."), "Track 30 degrees. No rain.");
    EXPECT_EQ(answer("Track 30 degrees.", not_told.c_str()), "Track 30 degrees.");
    EXPECT_EQ(answer(not_told.c_str(), "No rain."), "No rain.");
    EXPECT_EQ(answer("", ""), std::nullopt) << "no game runs";
}

// Free questions lead to the same reports as the known commands.
TEST(SpokenAnswers, a_free_question_is_answered_by_its_topic) {
    // There is a last lap but no best, so questions about pace or a personal best are answered
    // with the first lap. The weakness has no cost, which leaves the advice without a time, and
    // the tyres have no pressures, hence "voice.not_told" for psi.
    const Summary session{.last_lap = 90,
                          .top_weakness = Summary::Weakness{.advice = "Brake later"},
                          .fuel = Summary::Fuel{.litres = 40.0F, .laps = 7.5F},
                          .tyres = Summary::Tyres{.temperatures = {{80, 81, 82, 83}}}};
    const std::pair<const char*, std::optional<std::string>> cases[] = {
        {"how much gas have i got left?", "40.0 for 7"},
        {"are my rears overheating?", "80 81 82 83"},
        {"what psi am i at?", "voice.not_told"},
        {"how is my pace", "first 1:30.0."},
        {"what's my personal best here?", "first 1:30.0."},
        {"what's costing me time?", "first 1:30.0. Brake later."},
        {"where can i find time?", "Brake later"},
        {"is it going to rain?", {}},
    };
    for (const auto& [words, expected] : cases) {
        const VoiceCommand question{.kind = free_form, .words = words};
        EXPECT_EQ(answer_on_topic(question, session, texts), expected) << words;
        // With an empty session a free question stays unanswered, where a known command would get
        // a sentence such as "voice.no_fuel_data".
        EXPECT_EQ(answer_on_topic(question, {}, texts), std::nullopt) << "without a session";
    }
}

}
