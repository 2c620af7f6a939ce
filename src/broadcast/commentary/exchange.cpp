#include "broadcast/commentary/exchange.h"

#include "broadcast/commentary/names.h"

namespace commentary {
namespace {

using std::chrono::milliseconds;
using Delivery = BoothLine::Delivery;

template <class... Case>
struct Cases : Case... {
    using Case::operator()...;
};

Delivery delivery_of(const Happening& what) {
    const auto excited_if = [](bool excited) { return excited ? Delivery::excited : Delivery::even; };
    return std::visit(Cases{[](const RaceStart&) { return Delivery::excited; },
                            [](const RaceFinish&) { return Delivery::excited; },
                            [](const BatchedOvertakes&) { return Delivery::excited; },
                            [&](const Overtake& pass) { return excited_if(pass.to < pass.from); },
                            [&](const Finisher& finisher) { return excited_if(finisher.position < 4); },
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

std::optional<std::uint16_t> car_of(const BoothItem& item) {
    const auto* job = std::get_if<CommentaryJob>(&item);
    if (const auto* replay = std::get_if<Replay>(&item)) job = &replay->job;
    const auto named = job ? race_event_driver_ref(job->what) : std::nullopt;
    return named ? std::optional(named->car) : std::nullopt;
}

}

std::optional<Phrase> Exchange::lead_phrase(const BoothItem& item) const {
    const auto* job = std::get_if<CommentaryJob>(&item);
    if (!job) return std::nullopt;
    return commentary_lead_lines(*job, knows);
}

TurnOutcome Exchange::speak_booth_line(BoothLine line, ExchangeResult& result) const {
    using Status = TurnOutcome::Status;
    const Instant begun = clock.now();
    const Result<> spoken = output.speak(line);
    result.delivery += std::chrono::duration_cast<milliseconds>(clock.now() - begun);
    if (spoken) return {};
    const bool fits = spoken.error().code != no_room;
    return {fits ? Status::voice_failed : Status::skipped, spoken.error().text};
}

void Exchange::remember(const CommentaryJob& job) {
    if (const auto* finisher = std::get_if<Finisher>(&job.what))
        finisher_called(finisher->car, finisher->position);
    if (const auto* lap = std::get_if<FastestLap>(&job.what))
        if (!memory.fastest_lap || memory.fastest_lap->at < job.event_time)
            memory.fastest_lap = {{lap->car, lap->driver}, job.event_time};
}

ExchangeResult Exchange::run(const BoothItem& asked) {
    BoothItem item = asked;
    if (auto* job = std::get_if<CommentaryJob>(&item)) spell_drivers_as_listed(*job);
    ExchangeResult result;
    const auto phrase = lead_phrase(item);
    auto text = phrase ? memory.picker.pick_fresh_line(*phrase) : std::nullopt;
    if (!text) {
        result.lead = {TurnOutcome::Status::no_line, "No booth line for this job"};
        return result;
    }
    result.lead = speak_booth_line({.text = *std::move(text),
                                    .speaker = Speaker::lead,
                                    .variant = item_name(item),
                                    .event_time = item_event_time(item),
                                    .car = car_of(item),
                                    .delivery = delivery_of(item)},
                                   result);
    if (result.lead.status != TurnOutcome::Status::spoken) return result;
    if (const auto* job = std::get_if<CommentaryJob>(&item)) remember(*job);
    return result;
}

}
