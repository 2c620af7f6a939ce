/*
 * Speaks one item of the booth as up to three turns, where each turn depends on the one before
 * having been heard. run() picks the lead's line and speaks it; only then does it change the
 * memory, let the analyst answer and offer the lead a last word. A top five rundown without a new
 * leader leaves this path early for a single generated line. The turns share one ExchangeResult,
 * whose delivery time grows with each attempt, and the booth's memory, which later exchanges read.
 */
#include "broadcast/commentary/exchange.h"

#include "broadcast/commentary/analyst.h"
#include "broadcast/commentary/names.h"
#include "broadcast/commentary/quiet_spells.h"
#include "broadcast/commentary/replays.h"
#include "broadcast/log_text.h"

namespace commentary {
namespace {

using std::chrono::milliseconds;
using Delivery = BoothLine::Delivery;

// Merges several lambdas into one visitor. A lambda for the exact type beats the generic `const
// auto&` one, so the generic case only takes what the others leave.
template <class... Case>
struct Cases : Case... {
    using Case::operator()...;
};
template <class... Case>
Cases(Case...) -> Cases<Case...>;  // clang-tidy needs it

// An overtake excites only if places were gained on the track: from 5 to 4 does, from 4 to 5 or an
// inherited place does not. A finisher excites in places 1 to 3, a safety car when it is not out.
Delivery delivery_of(const Happening& what) {
    const auto excited_if = [](bool excited) { return excited ? Delivery::excited : Delivery::even; };
    return std::visit(
        Cases{[](const RaceStart&) { return Delivery::excited; },
              [](const RaceFinish&) { return Delivery::excited; },
              [](const BatchedOvertakes&) { return Delivery::excited; },
              [&](const Overtake& pass) { return excited_if(pass.to < pass.from && !pass.is_inherited); },
              [&](const Finisher& finisher) { return excited_if(finisher.position < 4); },
              [&](const SafetyCar& car) { return excited_if(!car.is_out); },
              [](const QualifyingResult&) { return Delivery::excited; },
              [](const auto&) { return Delivery::even; }},
        what);
}

Delivery delivery_of(const BoothItem& item) {
    return std::visit(Cases{[](const CommentaryJob& job) { return delivery_of(job.what); },
                            [](const Replay&) { return Delivery::even; },
                            [](const Discussion& discussion) {
                                return std::holds_alternative<ClosingIn>(discussion.pick) ? Delivery::excited
                                                                                          : Delivery::calm;
                            }},
                      item);
}

// Of what follows the lead's call
Delivery delivery_after(const BoothItem& item) {
    // Calm talk stays calm, but excitement is not carried on: after an excited call the next voice
    // is even.
    return std::holds_alternative<Discussion>(item) && delivery_of(item) == Delivery::calm ? Delivery::calm
                                                                                           : Delivery::even;
}

std::optional<std::uint16_t> car_of(const Discussion& talk) {
    if (const auto* climb = std::get_if<PositionsGained>(&talk.pick)) return climb->car.car_id;
    if (const auto* chase = std::get_if<ClosingIn>(&talk.pick)) return chase->chasing.car_id;
    return std::nullopt;
}

std::optional<std::uint16_t> car_of(const BoothItem& item) {
    if (const auto* talk = std::get_if<Discussion>(&item)) return car_of(*talk);
    const auto* replay = std::get_if<Replay>(&item);
    // Discussions have returned above, so what is no replay must be a job and std::get cannot
    // throw.
    const auto named = race_event_driver_ref((replay ? replay->job : std::get<CommentaryJob>(item)).what);
    return named ? std::optional(named->car) : std::nullopt;
}

BoothLine line_about(const BoothItem& item, std::string text, Speaker speaker, Delivery delivery) {
    return {.text = std::move(text),
            .speaker = speaker,
            .variant = item_name(item),
            .event_time = item_event_time(item),
            .car = car_of(item),
            .delivery = delivery};
}

}

// Works on a copy, since the drivers' names in a job are respelled before any line is made from
// them.
ExchangeResult Exchange::run(const BoothItem& asked) {
    BoothItem item = asked;
    if (auto* job = std::get_if<CommentaryJob>(&item)) spell_drivers_as_listed(*job);
    if (const auto* talk = std::get_if<Discussion>(&item))
        if (const auto* order = std::get_if<TopFiveRundown>(&talk->pick); order && !order->leader_is_new)
            return speak_colour_line(*talk);

    ExchangeResult result;
    const auto phrase = lead_phrase(item);
    auto line = phrase ? memory.picker.pick_fresh_line(*phrase) : std::nullopt;
    if (!line) {
        result.lead = {TurnOutcome::Status::no_line, "No booth line for this job"};
        return result;
    }
    result.lead =
        speak_booth_line(line_about(item, std::move(line->text), Speaker::lead, delivery_of(item)), result);
    // A call that was not heard gets no answer and is not remembered, so its finisher is not
    // reported as called.
    if (result.lead.status != TurnOutcome::Status::spoken) return result;
    // The reply is composed before remember(), which would otherwise overwrite the prediction and
    // climbs in the memory handed over here.
    const auto reply = commentary_reply_lines(memory, item, newest_looks(), knows.naming);
    remember(item);
    if (const auto answer = reply ? analysts_answer(item, *reply, result) : std::nullopt)
        lead_has_the_last_word(item, answer->is_opinion, result);
    return result;
}

std::optional<Phrase> Exchange::lead_phrase(const BoothItem& item) const {
    if (const auto* job = std::get_if<CommentaryJob>(&item)) return commentary_lead_lines(*job, knows);
    if (const auto* talk = std::get_if<Discussion>(&item)) return discussion_lines(*talk, knows.naming);
    const CommentaryJob& shown = std::get<Replay>(item).job;
    // A replay's job is labelled again from the latest look; before the first look that pointer is
    // null.
    return replay_intro_lines(label_job_drivers(shown, knows.looks.latest().get(), knows.naming).what);
}

// The outcome goes into `lead` even when the analyst speaks, and analyst_delivery stays zero. Time
// spent on generation counts whether or not a line came of it.
ExchangeResult Exchange::speak_colour_line(const Discussion& talk) const {
    ExchangeResult result;
    const Instant begun = clock.now();
    Result<std::string> line = colour_line(talk);
    result.generation = std::chrono::duration_cast<milliseconds>(clock.now() - begun);
    if (!line) {
        // Stays the result if no plain rundown can replace the line, and was_silent() is then
        // true.
        result.lead = {TurnOutcome::Status::skipped, broadcast::for_log(line.error().text)};
        booth_log.info("[COMMENTARY] colour line dropped: {}", result.lead.text);
        const auto order = rundown_lines(newest_looks(), knows.naming);
        // Generation took time, so something more urgent may be waiting by now. Without a rundown
        // the question is not asked at all.
        const auto plain =
            order && may_continue(false) ? memory.picker.pick_fresh_line(*order) : std::nullopt;
        if (plain)
            result.lead =
                speak_booth_line(line_about(talk, plain->text, Speaker::lead, Delivery::even), result);
        return result;
    }
    const Speaker speaker = analyst_can_speak ? Speaker::analyst : Speaker::lead;
    result.lead = speak_booth_line(line_about(talk, *std::move(line), speaker, Delivery::calm), result);
    return result;
}

// None: he was not heard.
std::optional<Line> Exchange::analysts_answer(const BoothItem& item, const Phrase& reply,
                                              ExchangeResult& result) {
    using enum TurnOutcome::Status;
    if (!analyst_can_speak || !analyst_may_answer(memory, item, banter)) return std::nullopt;
    auto line = memory.picker.pick_fresh_line(reply);
    if (!line || !may_continue(false)) return std::nullopt;
    // delivery is a running total, so the analyst's share is the difference: 3000 ms before and
    // 5200 ms after make 2200 ms.
    const milliseconds before = result.delivery;
    const TurnOutcome answer =
        speak_booth_line(line_about(item, line->text, Speaker::analyst, delivery_after(item)), result);
    result.analyst_delivery = result.delivery - before;
    // A failed voice still uses up the analyst's turn, a skipped line does not. Replays never
    // count.
    if (!std::holds_alternative<Replay>(item) && answer.status != skipped)
        memory.last_analyst_turn = item_event_time(item);
    // Stricter than the turn above: the climb counts as told only if the story was really heard.
    if (const auto car = car_of(item); car && reply.key == climbers_story && answer.status == spoken)
        memory.climbs[*car] = item_event_time(item);
    // The lead's outcome stays as it was; a failure is reported apart, in analyst_error, while a
    // skipped turn is merely logged.
    if (answer.status == voice_failed) {
        booth_log.warning("[COMMENTARY] analyst voice failed: {}", answer.text);
        result.analyst_error = CommentaryErrorKind::voice_failed;
    } else if (answer.status == skipped) {
        booth_log.info("[COMMENTARY] analyst turn skipped: {}", answer.text);
    }
    return answer.status == spoken ? std::move(line) : std::nullopt;
}

void Exchange::lead_has_the_last_word(const BoothItem& item, bool may_agree, ExchangeResult& result) {
    if (!lead_has_last_word(memory, item, banter)) return;
    const Phrase phrase = follow_up_lines(item, newest_looks(), knows.naming);
    const bool agrees = phrase.key == agreement;
    const bool is_talk = std::holds_alternative<Discussion>(item);  // there the analyst has just agreed
    // Agreement is dropped in a discussion, after an answer that was no opinion, or when the
    // memory says it is too early to agree again. Other follow-ups pass.
    if (agrees && (is_talk || !may_agree || !may_agree_again(memory, item))) return;
    auto line = memory.picker.pick_fresh_line(phrase);
    if (!line || !may_continue(true)) return;
    // Both notes are made before speaking, so they hold even if the voice then fails.
    memory.turns_without_follow_up = 0;
    if (agrees) memory.agreed_at = item_event_time(item);
    const TurnOutcome word = speak_booth_line(
        line_about(item, std::move(line->text), Speaker::lead, delivery_after(item)), result);
    if (word.status == TurnOutcome::Status::voice_failed)
        booth_log.warning("[COMMENTARY] lead follow-up voice failed: {}", word.text);
}

// Adds the time of failed attempts too. Having no room gives `skipped`, any other error
// `voice_failed`; success is the default outcome with empty text.
TurnOutcome Exchange::speak_booth_line(const BoothLine& line, ExchangeResult& result) const {
    using Status = TurnOutcome::Status;
    const Instant begun = clock.now();
    const Result<> spoken = output.speak(line);
    result.delivery += std::chrono::duration_cast<milliseconds>(clock.now() - begun);
    if (spoken) return {};
    const bool fits = spoken.error().code != no_room;
    return {fits ? Status::voice_failed : Status::skipped, spoken.error().text};
}

// Called once the lead has been heard. Talk updates the prediction or the climbs, jobs report
// finishers, and a replay changes nothing, as its event was no new one.
void Exchange::remember(const BoothItem& item) {
    if (const auto* talk = std::get_if<Discussion>(&item)) {
        if (const auto* chase = std::get_if<ClosingIn>(&talk->pick))
            memory.prediction = {chase->chasing.name, chase->chasing.car_id, chase->chasing.race_position,
                                 talk->at};
        if (const auto* climb = std::get_if<PositionsGained>(&talk->pick))
            memory.climbs[climb->car.car_id] = talk->at;
        return;
    }
    const auto* job = std::get_if<CommentaryJob>(&item);
    if (!job) return;
    if (const auto* finisher = std::get_if<Finisher>(&job->what))
        finisher_called(finisher->car, finisher->position);
    // Only an order given at the line counts as calling its cars home, each in its own place.
    if (const auto* order = std::get_if<FinishingOrder>(&job->what); order && order->at_the_line)
        for (const GridEntry& finisher : order->finishers) finisher_called(finisher.car, finisher.position);
}

}
