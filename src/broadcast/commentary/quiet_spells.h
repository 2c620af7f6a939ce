#pragma once
#include "broadcast/commentary/field_looks.h"
#include "broadcast/commentary/lines/phrase.h"
#include "broadcast/commentary/stewards.h"
#include "settings/sections/commentary.h"

#include <map>
#include <random>

namespace commentary {

// Finds something to talk about when nothing has happened for half a minute: how long they still race, a
// climb, a chase, the first five, or racing in general.
class QuietSpells {
public:
    explicit QuietSpells(std::uint64_t seed) : chance_(seed) {}

    void call_made(EventTime now) { told_.call = now; }             // the quiet begins anew
    void hear(const CommentaryJob& call, const FieldLooks& looks);  // it may name who leads
    void was_silent() { told_.discussion.reset(); }                 // the model had nothing to say
    void reset() { told_ = {}; }                                    // another session

    [[nodiscard]] std::optional<Discussion> pick(EventTime now, const RaceFacts& facts,
                                                 const FieldLooks& looks, const Stewards& stewards);

private:
    struct Told {
        std::optional<EventTime> call, discussion, first_five, topic, wet_track, time_to_go;
        std::optional<std::uint16_t> leader;
        std::optional<std::uint8_t> last_topic;
        std::map<std::uint16_t, EventTime> cars, stops;
    };

    [[nodiscard]] std::optional<Discussion> pick_time_to_go(EventTime now, const RaceFacts& facts);
    [[nodiscard]] std::optional<Discussion> pick_car_story(EventTime now, const FieldLooks& looks,
                                                           const Stewards& stewards);
    [[nodiscard]] std::optional<Discussion> pick_first_five(EventTime now, const RaceFacts& facts,
                                                            bool is_last_lap, const Stewards& stewards);
    [[nodiscard]] std::optional<Discussion> pick_new_leader(EventTime now, const FieldLooks& looks);
    [[nodiscard]] std::optional<Discussion> pick_topic(EventTime now, const RaceFacts& facts);

    std::mt19937_64 chance_;
    Told told_;
};

// Who leads, for when the language model has no sentence on the first five. None: not three are known.
[[nodiscard]] std::optional<Phrase> rundown_lines(const FieldLooks& looks, settings::CarNaming naming);

// How the lead opens it, and what the analyst answers. None: the language model has the word, or the gap is
// not known.
[[nodiscard]] std::optional<Phrase> discussion_lines(const Discussion& discussion,
                                                     settings::CarNaming naming);
[[nodiscard]] std::optional<Phrase> discussion_reply_lines(const Discussion& discussion,
                                                           settings::CarNaming naming);

}
