#pragma once
#include "base/record/describe.h"

#include <initializer_list>
#include <optional>

namespace ai_coach {

enum class Topic : std::uint8_t {
    something_else,  // "brake pressure"
    temperatures,    // of the track and the air
    weather,
    pressures_to_set,  // cold ones
    setup_changes,     // that were made
    tires_to_fit,      // "Do I need wets?"
    pressures,
    tires,
    fuel,
    energy,  // that the rules ration beside the fuel
    penalty,
    damage,
    rain,
    leader,  // how far away he is
    place,   // or the cars around him
    setup,
    understeer,
    oversteer,
    focus,
    lost_time,
    this_lap,  // whether it still counts
    pace,
    stop,      // whether and when
    strategy,  // before `to_go`: "How much time left in my stint?", "Can I push until the end?"
    to_go,     // to the end of the session
};
constexpr auto description(Of<Topic>) {
    return enumeration("Topic", "something_else", "temperatures", "weather", "pressures_to_set",
                       "setup_changes", "tires_to_fit", "pressures", "tires", "fuel", "energy", "penalty",
                       "damage", "rain", "leader", "place", "setup", "understeer", "oversteer", "focus",
                       "lost_time", "this_lap", "pace", "stop", "strategy", "to_go");
}

// What a free question is about, by the stems of its words in the driver's language:
// assets/questions/topics.json. For one that no language model answers: a stem does not tell how it was
// meant. None: it is about nothing of these, or about several, or asks for advice.
[[nodiscard]] std::optional<Topic> topic_of(std::string_view question, std::string_view language);

// In any language. "Which tire pressures do I need?" wants other figures than "How are my tire pressures?".
[[nodiscard]] bool asks_for_pressures_to_set(std::string_view question);
// The same for any of these topics
[[nodiscard]] bool asks_for_one_of(std::initializer_list<Topic> topics, std::string_view question);

}
