#pragma once
#include "ai_coach/questions/voice_command.h"

// From the words that were heard to what the driver wants. The phrases stand in assets/questions/.
namespace ai_coach {

// In small letters and without what the speech model notes of noise: "[BLANK_AUDIO]", "(engine noise)",
// "*schreit*".
[[nodiscard]] std::string clean_transcript(std::string_view transcript);

// `text`: a cleaned transcript. What no phrase fits is a free question.
[[nodiscard]] VoiceCommand match_voice_command(std::string_view text);

// "How do I warm my tires?", "Which ones for light rain?", "Does the leader need fuel?": no figure of his
// answers that.
[[nodiscard]] bool asks_for_advice(std::string_view text);
// "How are his tires?", "What was her last lap?": neither does anything that is known of the driver.
[[nodiscard]] bool asks_for_a_rivals(std::string_view text);
// "Did the leader switch to wets?"
[[nodiscard]] bool asks_what_others_do(std::string_view text);
// "Copy, thanks.": he wants to hear nothing.
[[nodiscard]] bool only_acknowledges(std::string_view text);
// In a question about tires: "Are they worn?"
[[nodiscard]] bool asks_for_wear(std::string_view text);

// "Where do I lose time in sector 2?": 1, the second one
[[nodiscard]] std::optional<std::size_t> asked_sector(std::string_view text);

// Small letters, no punctuation, contractions in full ("what's", "wie läuft's", "tô"), and one spelling of
// what Hindi writes in two ways, and the speech model with and without an accent.
[[nodiscard]] std::string normalize_for_matching(std::string_view text);
// The same for the beginning of a word: a blank behind it, which ends the word, stays.
[[nodiscard]] std::string normalize_stem(std::string_view stem);
// With "n" for each number: "in n minutes". `text`: in the form for matching
[[nodiscard]] std::string with_any_number(std::string_view text);
// What "lesmo 2" is called, too: "lesmo two", "second lesmo", in each language and in the form for matching
[[nodiscard]] std::vector<std::string> spoken_with_number(const std::string& name, std::uint64_t number);

}
