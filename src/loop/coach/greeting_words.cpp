/*
 * Builds the sentence that greets a driver from the record of past visits. The kind of intro picks
 * one branch, which joins translated pieces and adds a best lap, a session or lap count, or a
 * piece of advice where the record supports it. Spans of days become phrases through one table,
 * which the branches for a long break and for a return share. Nothing is stored between calls.
 */
#include "loop/coach/greeting_words.h"

#include "base/sentences.h"
#include "base/texts.h"
#include "driving/sessions/driver_history.h"
#include "voice/persona_names.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace loop {

using driving::DriverSessionContext;
using driving::IntroType;

namespace {

// Tries the bare language first, so "pt-BR" looks up "pt", then English, and settles for a fixed
// name when the voice has neither.
std::string engineers_name(const Texts& texts, std::string_view voice_id) {
    const std::string code = texts.language();
    for (const std::string& language : {code.substr(0, code.find_first_of("-_")), std::string("en")})
        if (auto name = voice::voice_persona_name(voice_id, language)) return *name;
    return "Tev";
}

// Only a best lap that has stood for a while is worth a word.
std::string best_lap(const Texts& texts, const DriverSessionContext& driver, std::string_view key,
                     std::int64_t days) {
    // An absent best or one younger than the given days adds nothing. Seconds are rounded to whole
    // milliseconds, so 83.4567 becomes 83457.
    if (!driver.best || driver.best_age_days < days) return {};
    return texts.translate(key, {{"pb", lap_time_text(std::llround(driver.best->best_lap_time * 1000))}});
}

std::string after_long_break(const Texts& texts, const DriverSessionContext& driver, const NamedValue& track,
                             std::uint64_t chance) {
    const auto days = static_cast<std::uint64_t>(driver.days_break);
    std::string line = texts.translate("tevintro.long_break", {{"time", tev_days_phrase(texts, days)}});
    // At one session only the present one is counted, and the line ends after the time phrase.
    const std::int32_t sessions = driver.track_sessions - 1;  // without the one that begins
    if (sessions > 0)
        line += texts.translate(
            chance % 2 == 0 ? "tevintro.long_break_sessions" : "tevintro.long_break_laps",
            {{"sessions", std::to_string(sessions)}, {"laps", std::to_string(driver.track_laps)}, track});
    return line;
}

std::string back_at_track(const Texts& texts, const DriverSessionContext& driver, const NamedValue& track) {
    // An unknown last visit counts as 30 days, which the table words as a month.
    const auto days = static_cast<std::uint64_t>(driver.days_since_track_visit.value_or(30));
    return texts.translate("tevintro.return_track", {track, {"time", tev_days_phrase(texts, days)}})
           + best_lap(texts, driver, "tevintro.return_pb", 1);
}

std::string at_familiar_track(const Texts& texts, const DriverSessionContext& driver, bool has_an_aim) {
    if (driver.has_been_here && driver.track_laps == 0) return {};  // greeted, and not driven since
    constexpr std::string_view by_familiarity[] = {"learning", "comfortable", "experienced", "expert"};
    std::string line = driver.has_been_here ? "" : texts.translate("tevintro.good_to_see_you");
    // Who is seconds off his best has no last tenths to find.
    constexpr int comfortable = 2, experienced = 3;
    const bool is_far_off = driver.familiarity == experienced && driver.is_best_out_of_reach;
    // Only level 3 is lowered, to 2; level 4 stays even when the best is out of reach.
    const int familiarity = is_far_off ? comfortable : driver.familiarity;
    // Levels start at 1 and the array at 0. The caller lets only levels above 0 through.
    line += texts.translate(fmt::format("tevintro.familiar_{}", by_familiarity[familiarity - 1]));
    // Advice on consistency goes to beginners alone, and not beside another aim or when they
    // already drive evenly.
    if (driver.familiarity == 1 && !has_an_aim && !driver.drives_evenly)
        line += texts.translate("tevintro.familiar_focus",
                                {{"focus", texts.translate("tevintro.focus.consistency")}});
    return driver.is_best_out_of_reach ? line : line + best_lap(texts, driver, "tevintro.familiar_pb", 7);
}

}

// A familiar track with level 0 falls through to the words for a new track, as does every intro
// type not named here.
std::string session_intro_line(const Texts& texts, const DriverSessionContext& driver,
                               const std::string& track, std::string_view voice_id, bool has_an_aim,
                               std::uint64_t chance) {
    const NamedValue at{"track", track};
    if (driver.intro == IntroType::FirstEver)
        return texts.translate("tevintro.first_ever", {{"name", engineers_name(texts, voice_id)}});
    if (driver.intro == IntroType::LongBreak) return after_long_break(texts, driver, at, chance);
    if (driver.intro == IntroType::ReturnToTrack) return back_at_track(texts, driver, at);
    if (driver.intro == IntroType::Familiar && driver.familiarity > 0)
        return at_familiar_track(texts, driver, has_an_aim);
    return texts.translate("tevintro.new_track", {at});
}

std::string tev_days_phrase(const Texts& texts, std::uint64_t days) {
    constexpr struct {
        // The first row whose limit lies above the days wins, so the limits must rise: 7 days is
        // "week", not "days".
        std::uint64_t until;
        std::string_view key;
        std::uint64_t unit;  // 0: the phrase names no number
    } phrases[] = {{1, "today", 0},       {2, "yesterday", 0},    {7, "days", 1},   {14, "week", 0},
                   {21, "two_weeks", 0},  {28, "three_weeks", 0}, {45, "month", 0}, {60, "six_weeks", 0},
                   {90, "two_months", 0}, {0, "months", 30}};
    // The last row is kept out of the search and is what find_if returns when nothing matches; its
    // limit of 0 is never compared.
    const auto last = std::prev(std::end(phrases));
    const auto& phrase =
        *std::find_if(std::begin(phrases), last, [&](const auto& row) { return days < row.until; });
    const std::string key = "tevintro.time." + std::string(phrase.key);
    // Unit 0 must not reach the division. Whole units are counted: 100 days give 3 months.
    return phrase.unit == 0 ? texts.translate(key)
                            : texts.translate(key, {{"n", std::to_string(days / phrase.unit)}});
}

}
