/*
 * Answers the driver's questions with ready texts, filled with figures from the session summary.
 * answer_from_facts serves commands whose kind is already known, answer_on_topic those whose topic
 * has to be found in their words, and both hand over to the same functions per subject. These only
 * read the summary and keep nothing between calls. Inside them an empty string means that a part
 * has nothing to say, and `sentences` drops it when it joins the parts. An empty optional means
 * that the facts give no answer.
 */
#include "ai_coach/answers/spoken_answers.h"

#include "ai_coach/answers/corner_answer.h"
#include "ai_coach/questions/phrases.h"
#include "ai_coach/questions/topics.h"
#include "base/log.h"
#include "base/numbers.h"
#include "base/sentences.h"
#include "base/text.h"
#include "base/texts.h"
#include "driving/analyses/phrases.h"
#include "driving/laps/sector_loss.h"
#include "driving/readings/wheel_readings.h"
#include "setups/step/change_lines.h"

#include <algorithm>
#include <cmath>

namespace ai_coach {
namespace {

using Summary = SessionSummary;

// Differences up to this size, in either direction, count as none. The same limit serves laps,
// sectors and the cost of a weakness.
constexpr float noticeable = 0.05F;  // s

std::string whole(float value) { return fmt::format("{:.0f}", value); }
std::string tenths(float value) { return fmt::format("{:.1f}", value); }
std::string lap_time(float seconds) { return driving::lap_time_phrase(driving::milliseconds(seconds)); }
// Takes seconds, while the phrase wants milliseconds: 0.5 becomes 500.
std::string gap(float seconds) { return driving::seconds_phrase(saturated<std::int64_t>(seconds * 1000)); }

// Each with a mark at its end; empty ones are left out.
std::string sentences(std::initializer_list<std::string> all) {
    std::string text;
    for (const std::string& sentence : all) append_sentence(text, sentence);
    // Adds no words; it is there for the mark after the last sentence.
    append_sentence(text, "");
    return std::string(trim(text));
}

// A time of 0 stands for no lap.
bool has_laps(const Summary& session) { return session.last_lap > 0; }
// A weakness may come without advice, or with nothing but blanks; neither is worth an answer.
bool has_advice(const Summary& session) {
    return session.top_weakness && !trim(session.top_weakness->advice).empty();
}

std::string pace_sentence(const Summary& session, const Texts& texts) {
    if (session.personal_best <= 0)
        return texts.translate("lap.first_lap_baseline", {{"lap", lap_time(session.last_lap)}});
    // When the last lap is itself the new best, the difference to `personal_best` would be 0. The
    // beaten time is the larger one then: a lap of 89.5 after a best of 90.0 gives -0.5, and so a
    // gain of half a second. Without a beaten time, its 0 loses against the best.
    const float delta = session.last_lap - std::max(session.personal_best, session.beaten_best);
    const std::string lap = lap_time(session.last_lap), best = lap_time(session.personal_best);
    // Two times can differ noticeably and still be spoken alike. That goes on to the matching
    // text, as a gap between two equal times would sound wrong.
    if (delta > noticeable && lap != best) {
        // Taken from the same two times that the sentence names, so its three figures belong
        // together.
        const std::string behind = driving::lap_gap_phrase(driving::milliseconds(session.last_lap),
                                                           driving::milliseconds(session.personal_best));
        return texts.translate("diff.big_generic", {{"current", lap}, {"delta", behind + "s"}, {"pb", best}});
    }
    if (delta < -noticeable) return texts.translate("diff.new_pb", {{"current", lap}, {"gain", gap(-delta)}});
    return texts.translate("diff.matching", {{"pb", best}});
}

// A loss needs the best time of the sector beside it: 31.0 with a delta of 0.4 makes 30.6. A
// sector without a delta keeps the default loss.
bool stands_out(const std::array<Summary::Sector, 3>& sectors, std::size_t sector) {
    std::array<driving::SectorLoss, 3> losses;
    for (std::size_t i = 0; i < losses.size(); ++i)
        if (const auto& [time, delta] = sectors[i]; delta) losses[i] = {time - *delta, *delta};
    return driving::loses_more_than_its_share(losses, sector);
}

std::string weakest_sector_sentence(const Summary& session, const Texts& texts) {
    if (!session.sectors) return {};
    const auto& sectors = *session.sectors;
    // Searched from the back, so that of equal losses the later sector wins. An empty delta is
    // less than any figure, so it is chosen only when no sector has one.
    const auto worst =
        std::ranges::max_element(sectors.rbegin(), sectors.rend(), {}, &Summary::Sector::delta);
    // Counted from the reverse end, this is the number as it is spoken: the last sector is 3, the
    // first is 1. The index is one less.
    const auto number = static_cast<std::size_t>(sectors.rend() - worst);
    // With an empty delta the comparison is false, so the dereference below is only reached with a
    // figure.
    if (!(worst->delta > noticeable) || !stands_out(sectors, number - 1)) return {};
    return texts.translate("lap.weakest_sector",
                           {{"sector_num", std::to_string(number)}, {"delta", gap(*worst->delta)}});
}

std::string best_sentence(const Summary& session, const Texts& texts) {
    if (session.personal_best <= 0) return {};
    return texts.translate("tevintro.return_pb", {{"pb", lap_time(session.personal_best)}});
}

std::string status_answer(const Summary& session, const Texts& texts) {
    const std::string best = best_sentence(session, texts);
    // Before the first lap a best from earlier is still worth telling; only without one does he
    // hear that there is no lap.
    if (!has_laps(session)) return best.empty() ? texts.translate("voice.no_lap_yet") : sentences({best});
    // An invalid lap is told as such and not measured against the best, which follows as a plain
    // figure. The same goes for a slow one below, but being invalid comes first.
    if (session.last_lap_is_invalid)
        return sentences(
            {texts.translate("voice.status_invalidated", {{"lap", lap_time(session.last_lap)}}), best});
    if (session.last_lap_is_slow)
        return sentences({texts.translate("voice.last_lap", {{"lap", lap_time(session.last_lap)}}), best});
    return sentences({pace_sentence(session, texts), weakest_sector_sentence(session, texts)});
}

std::string focus_answer(const Summary& session, const Texts& texts) {
    // Tells apart that nothing was found and that something was found which he does not want to
    // hear of.
    if (!has_advice(session))
        return texts.translate(session.has_weakness_that_is_off ? "voice.no_weakness_in_topics"
                                                                : "voice.no_weakness_yet");
    const Summary::Weakness& weakness = *session.top_weakness;
    const NamedValue advice{"advice", weakness.advice};
    // A clamped cost is no real measure, so the advice goes without a figure. Neither does a cost
    // below the limit get one: 0.04 would be spoken as 0.0 s. The negated comparison also catches
    // a cost that is not a number.
    if (weakness.cost_is_clamped || !(weakness.time_cost >= noticeable))
        return texts.translate("voice.weakness_focus_no_cost", {advice});
    // At most 5 seconds are named: a cost of 7.3 is told as 5.0s.
    return texts.translate("voice.weakness_focus",
                           {advice, {"time", tenths(std::min(weakness.time_cost, 5.0F)) + "s"}});
}

// Takes its own copy of the summary, as it removes the sectors from it; the caller's stays whole.
std::string why_slow_answer(Summary session, const Texts& texts) {
    if (!has_laps(session)) return texts.translate("voice.no_lap_yet");
    if (!has_advice(session)) return status_answer(session, texts);
    session.sectors.reset();  // the last lap's worst need not be the one of that advice
    return sentences({status_answer(session, texts), focus_answer(session, texts)});
}

// Of the last lap: his costliest corner would mostly lie in another sector.
std::string sector_answer(std::size_t number, const Summary& session, const Texts& texts) {
    // `number` counts from 0 and must be below 3, or `at` throws. A sector without a time falls
    // back to the answer about the whole lap.
    if (!has_laps(session) || !session.sectors || !(session.sectors->at(number).time > 0))
        return status_answer(session, texts);
    // Without a best to compare with, only the time is a fact. Otherwise the limit applies on both
    // sides: +0.2 is slower, -0.2 faster, +0.03 a match.
    const auto& [time, delta] = session.sectors->at(number);
    const char* key = !delta                 ? "sector.first_baseline"
                      : *delta > noticeable  ? "sector.slower_big"
                      : *delta < -noticeable ? "sector.faster"
                                             : "sector.matched_pb";
    return capitalised(
        texts.translate(key, {{"sector", texts.translate(fmt::format("consistency.type_s{}", number + 1))},
                              {"time", lap_time(time)},
                              {"delta", gap(delta.value_or(0))}}));
}

std::string tank_answer(const Summary::Fuel& fuel, const Texts& texts) {
    // Some games tell how far the fuel goes but no litres, so this case has to come before the one
    // for missing litres.
    if (!fuel.litres && fuel.laps) {
        // The tenth lifts a value just below a whole lap: 2.95 becomes 3, while 2.85 stays 2.
        const std::string laps = whole(std::floor(*fuel.laps + 0.1F));  // as the coach has told it
        return texts.translate("fuel.low", {{"laps", laps}});
    }
    if (!fuel.litres) return texts.translate(fuel.needs_a_lap ? "voice.no_lap_yet" : "voice.no_fuel_data");
    // Told as empty before anything is divided or estimated.
    if (!(fuel.litres > 0.0F)) return texts.translate("voice.fuel_empty");
    const NamedValue litres{"liters", tenths(*fuel.litres)};
    // Energy that lasts is no news.
    const bool lacks_energy = fuel.energy_ends_first && fuel.to_the_end != Summary::Fuel::ToTheEnd::lasts;
    // `laps` may be those of the energy. Unless that is what he lacks, the laps are worked out
    // from the litres: 20 l at 3 l a lap make 6.67, told as 6. Without a known burn, `fuel.laps`
    // has to do.
    const auto laps =
        lacks_energy || !(fuel.burn_per_lap > 0.0F) ? fuel.laps : *fuel.litres / *fuel.burn_per_lap;
    // The lap on which it runs out is none that it is good for.
    if (fuel.laps > 0.0F)
        return texts.translate(lacks_energy ? "voice.fuel_report_by_energy" : "voice.fuel_report",
                               {litres, {"laps", whole(std::floor(*laps))}});
    // No estimate yet, but the burn of one lap lets him reckon for himself.
    if (fuel.last_lap_burn > 0.0F)
        return texts.translate("voice.fuel_report_last_burn",
                               {litres, {"burn", tenths(*fuel.last_lap_burn)}});
    return texts.translate("voice.fuel_report_no_estimate", {litres});
}

// Empty when nothing is known of the end; fuel_answer then tells the tank alone.
std::string end_sentence(const Summary::Fuel& fuel, const Texts& texts) {
    using enum Summary::Fuel::ToTheEnd;
    // Before the start the amount for the whole race matters more than any forecast, so it goes
    // first.
    if (fuel.to_start_with)
        return texts.translate("voice.fuel_to_start_with", {{"liters", whole(*fuel.to_start_with)}});
    switch (fuel.to_the_end) {
        case lasts: return texts.translate("voice.fuel_lasts");
        case needs_stop:
            return texts.translate(fuel.energy_ends_first ? "radio.strat.energy_cannot_finish"
                                                          : "radio.strat.fuel_cannot_finish");
        case is_tight:
            // With nothing to save per lap no target can be named, only that it will be close.
            if (!(fuel.save_per_lap > 0)) return texts.translate("fuel.final_lap_tight");
            // Who already saves is told to keep on, also when it is the energy that runs short.
            return texts.translate(fuel.is_saving           ? "fuel.keep_saving"
                                   : fuel.energy_ends_first ? "fuel.energy_marginal"
                                                            : "fuel.marginal",
                                   {{"save", driving::litres_phrase(fuel.save_per_lap)}});
        case unknown: break;
    }
    return {};
}

std::string refuelling_sentence(const Summary::Fuel& fuel, const Texts& texts) {
    // The energy goes before the litres, because these follow from it. A second figure is given
    // only if coming in now takes another share.
    if (fuel.energy_to_set)
        return sentences({texts.translate("pitwin.energy_to_set", {{"percent", whole(*fuel.energy_to_set)}}),
                          fuel.energy_this_lap ? texts.translate("voice.energy_this_lap",
                                                                 {{"percent", whole(*fuel.energy_this_lap)}})
                                               : ""});
    // Comes before the amount, as a full tank is easier to act on than a figure that would not go
    // in.
    if (fuel.takes_full_tank) return texts.translate("voice.fuel_fill_up");
    return fuel.to_add > 0.0F ? texts.translate("voice.fuel_to_add", {{"liters", whole(*fuel.to_add)}}) : "";
}

// In a race by time nobody but the program knows how many laps are left.
std::string fuel_answer(const Summary::Fuel& fuel, const Texts& texts) {
    // Both are worked out first, since which of them is spoken depends on the other.
    const std::string tank = tank_answer(fuel, texts), end = end_sentence(fuel, texts);
    if (end.empty()) return tank;
    // "That's less than a lap" would only frighten him on the last one.
    const bool lasts = fuel.laps && fuel.to_the_end == Summary::Fuel::ToTheEnd::lasts;
    // An empty `laps` is also less than 1, so this holds in two cases: less than a lap is left in
    // the tank and it lasts, or the litres are unknown and no full lap is. With 0.6 laps that last
    // he hears the end alone; with 0.6 laps and litres that do not last, he hears the tank as
    // well.
    const bool is_all = fuel.laps < 1.0F && (lasts || !fuel.litres);
    return is_all ? end : sentences({tank, end, refuelling_sentence(fuel, texts)});
}

enum class Asked : std::uint8_t { temperatures, pressures, wear };

// Any other words, none included, mean the temperatures.
Asked asked_of_tyres(const VoiceCommand& question) {
    if (question.words == "pressures") return Asked::pressures;
    return question.words == "wear" ? Asked::wear : Asked::temperatures;
}

// A game that tells nothing of them yet is not blamed.
std::string missing_reading(const Summary::Tyres& tyres, const Texts& texts) {
    // If the game tells one kind of reading, the missing one is a matter of the game; if it tells
    // none, there may just be no data yet.
    const bool tells_others = tyres.temperatures || tyres.pressures || tyres.wear;
    return texts.translate(tells_others ? "voice.not_told" : "voice.no_tire_data");
}

std::string wear_sentence(const Summary::Tyres& tyres, const Texts& texts) {
    // The most worn tyre speaks for all four.
    return tyres.wear ? texts.translate("voice.tire_wear", {{"wear", whole(std::ranges::max(*tyres.wear))}})
                      : missing_reading(tyres, texts);
}

std::string tyre_answer(const Summary::Tyres& tyres, Asked asked, const Texts& texts) {
    const bool wants_pressures = asked == Asked::pressures;
    const auto flat = tyres.pressures ? driving::flat_tyre(*tyres.pressures) : std::nullopt;
    // A flat tyre is told before wear or temperatures. The inner call asks for pressures, for
    // which this branch is closed, so it goes no deeper than once.
    if (flat && !wants_pressures)
        return sentences(
            {texts.translate("pressure.loss_other", {{"pos", driving::wheel_phrase(texts, *flat)}}),
             tyre_answer(tyres, Asked::pressures, texts)});
    if (asked == Asked::wear) return wear_sentence(tyres, texts);
    const auto& readings = wants_pressures ? tyres.pressures : tyres.temperatures;
    if (!readings) return missing_reading(tyres, texts);
    // Tenths matter for pressures; temperatures are spoken as whole degrees.
    const auto say = wants_pressures ? tenths : whole;
    const auto [fl, fr, rl, rr] = *readings;
    return texts.translate(wants_pressures ? "voice.tire_pressures" : "voice.tire_report",
                           {{"fl", say(fl)}, {"fr", say(fr)}, {"rl", say(rl)}, {"rr", say(rr)}});
}

std::string pressures_to_set_answer(const Summary::Tyres& tyres, const Texts& texts) {
    // Pressures to set before driving are what he asks for. The hot target is only a substitute,
    // given after the statement that there are none.
    if (tyres.cold_pressures) {
        const auto [fl, fr, rl, rr] = *tyres.cold_pressures;
        return texts.translate(
            "voice.cold_pressures",
            {{"fl", tenths(fl)}, {"fr", tenths(fr)}, {"rl", tenths(rl)}, {"rr", tenths(rr)}});
    }
    if (!tyres.hot_target) return texts.translate("voice.no_cold_pressures");
    const auto [front, rear] = *tyres.hot_target;
    return sentences(
        {texts.translate("voice.no_cold_pressures"),
         texts.translate("voice.hot_target", {{"front", tenths(front)}, {"rear", tenths(rear)}})});
}

// Who asks wants a figure, also wheel to wheel.
std::optional<Figure> gap_told(std::optional<float> seconds) {
    constexpr float least_s = 0.1F;
    // A missing, zero or negative gap gives none. A positive one is raised to the least that is
    // told, so 0.04 s is spoken like 0.1 s.
    return seconds > 0.0F ? driving::round_gap_phrase(std::max(*seconds, least_s)) : std::nullopt;
}

std::string place_and_gaps(const Summary::Place& now, const Texts& texts) {
    const auto ahead = gap_told(now.ahead), behind = gap_told(now.behind);
    // Some of the texts have a place for a trend; nothing is known of one here, so it is filled
    // with nothing.
    const NamedValue pos{"pos", std::to_string(now.position)}, trend{"trend", ""};
    // The leader needs only the gap behind. If that is missing, he goes on to the more general
    // cases.
    if (now.position == 1 && behind) return texts.translate("radio.gap_leader_behind", {{"gap", *behind}});
    if (ahead && behind)
        return texts.translate("radio.gap_battle", {pos, {"ahead", *ahead}, {"behind", *behind}, trend});
    if (ahead) return texts.translate("radio.gap_ahead", {pos, {"gap", *ahead}, trend});
    if (behind) return texts.translate("radio.gap_behind", {pos, {"gap", *behind}});
    const std::string place = texts.translate("radio.position_now", {pos, {"class", ""}});
    // Only where the game tells no gaps of anybody is that said; otherwise the position stands
    // alone.
    return now.has_no_gaps ? sentences({place, texts.translate("voice.only_place")}) : place;
}

// Who is being lapped asks of that car first.
std::optional<std::string> place_answer(const Summary& session, const Texts& texts) {
    if (!session.place) return std::nullopt;  // nobody races
    const std::string place = place_and_gaps(*session.place, texts);
    const auto& faster = session.place->lapped_by;
    // Without a gap that can be told, the blue flag is not mentioned and the place is the whole
    // answer.
    const auto gap = faster ? gap_told(faster->gap) : std::nullopt;
    if (!gap) return place;
    const char* flag = faster->leads ? "blueflag.shown_leader" : "blueflag.shown_faster";
    return sentences({texts.translate(flag, {{"gap", *gap}}), place});
}

std::optional<std::string> leader_answer(const Summary& session, const Texts& texts) {
    // Who leads has no gap to the leader, and without gaps there is none to tell, so both get the
    // answer about the place.
    if (session.place && (session.place->position == 1 || session.place->has_no_gaps))
        return place_answer(session, texts);
    const auto gap = session.place ? gap_told(session.place->leader) : std::nullopt;
    if (gap) return texts.translate("voice.gap_to_leader", {{"gap", *gap}});
    // The gap in seconds exists only on the same lap. A leader further ahead is told in laps, and
    // with neither there is no answer.
    const std::int32_t laps = session.place ? session.place->leader_laps : 0;
    if (laps == 0) return std::nullopt;
    return texts.translate(laps == 1 ? "voice.laps_to_leader_one" : "voice.laps_to_leader", {{"laps", laps}});
}

std::string no_stop_answer(const Summary::Fuel& fuel, const Texts& texts) {
    const std::string end = end_sentence(fuel, texts);
    // Only a tight end ties the missing stop to a condition. Otherwise he hears that no stop is
    // needed for fuel, and then how far the fuel goes, if known.
    if (fuel.to_the_end != Summary::Fuel::ToTheEnd::is_tight)
        return sentences({texts.translate("voice.no_fuel_stop"), end});
    // The amount to save is what spares him the stop. Where there is none, the sentence about the
    // end already says all.
    return fuel.save_per_lap > 0
               ? texts.translate("fuel.saves_stop", {{"save", driving::litres_phrase(fuel.save_per_lap)}})
               : end;
}

// On the first lap, or outside a race: when he has to come in follows from how far the fuel goes.
std::optional<std::string> unplanned_stop_answer(const std::optional<Summary::Fuel>& fuel,
                                                 const Texts& texts) {
    if (fuel && fuel->to_start_with) return end_sentence(*fuel, texts);
    // Without any of these fuel_answer would only report missing fuel data, which is no answer to
    // a question about a stop.
    const bool is_known = fuel && (fuel->litres || fuel->laps || fuel->needs_a_lap);
    return is_known ? std::optional(fuel_answer(*fuel, texts)) : std::nullopt;
}

// Empty while the tyre is unknown, so that a stop is told without a word on tyres.
std::string change_of_tyres(telemetry::Tyre to_fit, const Texts& texts) {
    return to_fit == telemetry::Tyre::wet   ? texts.translate("compound.mismatch_wet")
           : to_fit == telemetry::Tyre::dry ? texts.translate("compound.mismatch_dry")
                                            : "";
}

std::optional<std::string> stop_answer(const Summary& session, const Texts& texts) {
    using enum driving::NextStop::Kind;
    if (!session.stop) return unplanned_stop_answer(session.fuel, texts);
    const auto tyres = session.stop->tyres;
    const std::int32_t lap = session.stop->lap;
    // Each text is given the lap, whether it names it or not, and the tyres follow in a sentence
    // of their own if they are known.
    const auto stop = [&](const char* key) {
        return sentences({texts.translate(key, {{"lap", lap}}), change_of_tyres(tyres, texts)});
    };
    switch (session.stop->kind) {
        // Reads the fuel with its defaults where there is none: the end is unknown then, and just
        // the missing stop is told.
        case not_for_fuel: return no_stop_answer(session.fuel.value_or(Summary::Fuel{}), texts);
        case by_lap: return stop("voice.stop_by_lap");
        case this_lap: {  // who stops at his box has not served a drive-through
            // Tyres to fit mean that he stops at his box anyway, and then the penalty is not
            // added.
            const bool only_serves =
                session.stop->called_in_for == driving::penalty_to_serve && tyres == telemetry::Tyre::unknown;
            return sentences({stop("radio.pit_call"), only_serves ? session.penalty : ""});
        }
        case last_chance: return stop("pitwin.mandatory_last_lap");
        case opens_later: return texts.translate("voice.stop_opens", {{"lap", lap}});
        case lane_closed: return texts.translate("safetycar.why_closed");
        case too_late: return texts.translate("voice.laps_to_go_one");
        // A missed stop has no answer here and ends in the empty result below.
        case missed: break;
    }
    return std::nullopt;
}

std::string setup_answer(const Summary::Setup& setup, Summary::Setup::Balance asked, const Texts& texts) {
    const bool is_general = asked == Summary::Setup::Balance::neither;
    // The first that fits is taken, so the order of the findings decides. A general question
    // passes over those that are no advice; one about a balance takes these too.
    const auto finding = std::ranges::find_if(setup.findings, [&](const auto& each) {
        return is_general ? each.is_advice : each.balance == asked;
    });
    const bool is_found = finding != setup.findings.end();
    // A question about a balance ends here without a finding, even if a next file is planned, as
    // that file would not answer it.
    if (!is_found && !is_general)
        return texts.translate(setup.sees_slides ? "voice.no_slides_yet" : "voice.not_told");
    // With neither a finding nor a planned file, a setup waiting in the garage is the only thing
    // left to point to.
    if (!is_found && setup.next_file.empty())
        return texts.translate(setup.lies_in_garage ? "session.setup_ready_pits" : "voice.no_setup_finding");
    return sentences({is_found ? finding->text : "",
                      setup.next_file.empty()
                          ? ""
                          : texts.translate("voice.next_setup_file", {{"changes", setup.next_file}})});
}

// "Heckflügel" also by "Flügel"
bool names_part_of(std::string_view lever, std::string_view word) {
    // Short words must stand at the start of a word in the lever: "rear" fits "rear wing", "ear"
    // does not. From five characters on they may lie inside a compound. The space in front of the
    // lever gives its first word a start like the others.
    constexpr std::size_t least = 3, tells_within_a_word = 5;  // characters
    const std::size_t length = character_count(word);
    const std::string padded = " " + normalize_for_matching(lever);
    return length >= least
           && padded.find(length < tells_within_a_word ? " " + std::string(word) : word) != padded.npos;
}

// Of the lever that he names, else of the newest file
std::string changes_answer(const std::vector<Summary::Setup::Change>& changes, std::string_view question,
                           const Texts& texts) {
    if (changes.empty()) return texts.translate("voice.no_setup_changes");
    // Normalised like the lever, or the two would not match in case or spelling.
    const std::string asked = normalize_for_matching(question);
    const auto named = [&](const Summary::Setup::Change& change) {
        return std::ranges::count_if(words(asked),
                                     [&](auto word) { return names_part_of(change.lever, word); });
    };
    // The change whose lever shares the most words with the question. For "rear wing" the wing
    // scores 2 and a rear anti-roll bar 1. Of equals the first wins, which is the newest.
    const auto best = std::ranges::max_element(changes, {}, named);
    // With a lever named, only that change counts; without one, a single undone change is enough
    // to say that the setup has gone back.
    if (named(*best) > 0 ? best->is_undone : std::ranges::any_of(changes, &Summary::Setup::Change::is_undone))
        return texts.translate("setup.gone_back");
    std::vector<std::string> made, reasons;
    for (const Summary::Setup::Change& change : changes) {
        // Compared by address, so that a named lever yields just this one change and not others on
        // the same lever.
        if (named(*best) > 0 ? &change != &*best : !change.is_of_newest_file) continue;
        made.push_back(change.text);
        // Several changes often serve one reason, which is then told once.
        if (std::ranges::count(reasons, change.why) == 0) reasons.push_back(change.why);
    }
    return sentences({texts.translate("voice.setup_changes",
                                      {{"changes", setups::listed_changes(std::move(made), texts)}}),
                      texts.translate("voice.setup_changes_why",
                                      {{"why", setups::listed_changes(std::move(reasons), texts)}})});
}

std::optional<std::string> known(const std::string& text) {
    return text.empty() ? std::nullopt : std::optional(text);
}

// A game that tells one of them is not blamed for the other.
std::optional<std::string> weather_answer(const Summary& session, const Texts& texts) {
    // The summary holds finished texts, so a missing value is recognised by comparing it with the
    // same text in the same language.
    const std::string not_told = texts.translate("voice.not_told");
    // If the rain is not told either, its text says so, once for both.
    if (session.temperatures == not_told) return known(session.rain);
    return known(sentences({session.temperatures, session.rain == not_told ? "" : session.rain}));
}

// Nobody reckons how long 1312 minutes are.
std::string time_to_go(std::int32_t minutes, const Texts& texts) {
    constexpr std::int32_t told_in_hours = 120, step = 5;
    if (minutes < told_in_hours) return texts.translate("voice.minutes_to_go", {{"minutes", minutes}});
    // Rounded down to five minutes: 1312 becomes 1310, told as 21 hours and 50 minutes. Below two
    // hours the minutes are told as they are.
    const std::int32_t rounded = minutes / step * step;
    return texts.translate("voice.hours_to_go", {{"hours", rounded / 60}, {"minutes", rounded % 60}});
}

std::optional<std::string> to_go_answer(const Summary::ToGo& to_go, const Texts& texts) {
    // Being over goes before all else, as laps or minutes left would no longer concern him.
    if (to_go.is_over) return texts.translate("voice.is_over");
    if (to_go.is_untold) return texts.translate("voice.not_told");
    if (!to_go.laps && !to_go.minutes) return std::nullopt;
    // A session may be limited by both, and then both are told.
    return sentences({to_go.laps ? texts.translate("voice.laps_to_go", {{"laps", *to_go.laps}}) : "",
                      to_go.minutes ? time_to_go(*to_go.minutes, texts) : ""});
}

}

std::optional<std::string> answer_on_topic(const VoiceCommand& question,
                                           const std::optional<SessionSummary>& session, const Texts& texts) {
    if (!session) return std::nullopt;
    // A sector goes before the topic, as it is the narrower question.
    if (const auto sector = asked_sector(question.words)) return sector_answer(*sector, *session, texts);
    const auto topic = topic_of(question.question_text(), texts.language());
    if (!topic) return std::nullopt;
    using enum Topic;
    using Balance = Summary::Setup::Balance;
    const auto of_tires = [&](Asked asked) {
        return tyre_answer(session->tyres.value_or(Summary::Tyres{}), asked, texts);
    };
    // Topics that leave this switch by `break` have no answer in the facts and end in the empty
    // result.
    switch (*topic) {
        case something_else:
        case strategy: break;
        case pressures: return of_tires(Asked::pressures);
        case tires:
            return of_tires(asks_for_wear(question.question_text()) ? Asked::wear : Asked::temperatures);
        case fuel: return fuel_answer(session->fuel.value_or(Summary::Fuel{}), texts);
        case energy:  // elsewhere it may be the battery's
            return session->fuel && session->fuel->has_energy
                       ? std::optional(fuel_answer(*session->fuel, texts))
                       : std::nullopt;
        case penalty: return known(session->penalty);
        case damage: return known(session->damage);
        case rain: return known(session->rain);
        case temperatures: return known(session->temperatures);
        case weather: return weather_answer(*session, texts);
        case pressures_to_set:
            return pressures_to_set_answer(session->tyres.value_or(Summary::Tyres{}), texts);
        case setup_changes: return changes_answer(session->setup.changes, question.question_text(), texts);
        case tires_to_fit:  // unknown: nothing says that the others would be better, but the rain may
            // A planned stop that names the tyres is the better source; then the advice outside of
            // a stop, and last the rain.
            if (session->stop && session->stop->tyres != telemetry::Tyre::unknown)
                return stop_answer(*session, texts);
            return session->tyres_to_fit == telemetry::Tyre::unknown
                       ? known(session->rain)
                       : std::optional(change_of_tyres(session->tyres_to_fit, texts));
        case leader: return leader_answer(*session, texts);
        case place: return place_answer(*session, texts);
        case setup: return setup_answer(session->setup, Balance::neither, texts);
        case understeer: return setup_answer(session->setup, Balance::understeer, texts);
        case oversteer: return setup_answer(session->setup, Balance::oversteer, texts);
        case focus: return focus_answer(*session, texts);
        case lost_time: return why_slow_answer(*session, texts);
        case this_lap:
            // On a lost lap any comparison of pace would be beside the point.
            return session->this_lap_is_lost ? texts.translate("recovery.invalid_first")
                                             : status_answer(*session, texts);
        case pace: return status_answer(*session, texts);
        case stop: return stop_answer(*session, texts);
        case to_go: return to_go_answer(session->to_go, texts);
    }
    return std::nullopt;
}

std::optional<std::string> answer_from_facts(const VoiceCommand& question,
                                             const std::optional<SessionSummary>& session,
                                             const Texts& texts) {
    using enum VoiceCommand::Kind;
    // Free questions are left to others before the session is looked at, so they get no complaint
    // about a missing one.
    if (question.kind == free_form) return std::nullopt;
    // Unlike answer_on_topic, this replies even without a session, because the command was
    // understood and silence would puzzle him.
    if (!session) {
        log_info("PTT: Data-dependent command requires session - answering no active session");
        return texts.translate("session.none_active");
    }
    log_info("PTT: answered from telemetry, no model call (CVX-4517)");
    const auto of_tires = [&] {
        return tyre_answer(session->tyres.value_or(Summary::Tyres{}), asked_of_tyres(question), texts);
    };
    // Only questions on his driving are searched for a sector; in other commands such words may
    // mean something else.
    if (const auto sector = question.is_on_his_driving() ? asked_sector(question.words) : std::nullopt)
        return sector_answer(*sector, *session, texts);
    switch (question.kind) {
        case status: return status_answer(*session, texts);
        case focus: return focus_answer(*session, texts);
        case why_slow: return why_slow_answer(*session, texts);
        case corner:
            // The coach's own lesson on the corner goes before the bare figures.
            return session->corner_lesson.empty() ? corner_answer(question.corner, session->corner, texts)
                                                  : session->corner_lesson;
        case fuel: {
            const std::string tank = fuel_answer(session->fuel.value_or(Summary::Fuel{}), texts);
            // One question may ask for both, and the tyres then follow the fuel in the same
            // answer.
            return question.and_tires ? sentences({tank, of_tires()}) : tank;
        }
        case tires: return of_tires();
        // Only the words that confirm the step; nothing is changed here.
        case electronics: return texts.translate(question.step.confirmation_key());
        case free_form: break;
    }
    return std::nullopt;
}

}
