// Which questions are understood? For each language, how many get their answer without a language model;
// below it each that does not, and each that belongs to the model ("other") but is answered without one.
//     benchmark_understood [FILE]     lines of: language, topic, question, with tabs between them
#include "ai_coach/questions/phrases.h"
#include "ai_coach/questions/topics.h"
#include "base/text.h"

#include <fmt/format.h>

#include <fstream>
#include <map>

namespace {

using namespace ai_coach;

// For questions that the command matcher has recognised. The last three kinds have no single topic
// here and give none, which is later printed as "nothing" and equals no subject of the list.
std::optional<Topic> topic_of(const VoiceCommand& question) {
    switch (question.kind) {
        case VoiceCommand::Kind::status: return Topic::pace;
        case VoiceCommand::Kind::focus: return Topic::focus;
        case VoiceCommand::Kind::why_slow: return Topic::lost_time;
        case VoiceCommand::Kind::fuel: return Topic::fuel;
        case VoiceCommand::Kind::tires:
            return question.words == "pressures" ? Topic::pressures : Topic::tires;
        case VoiceCommand::Kind::corner:
        case VoiceCommand::Kind::electronics:
        case VoiceCommand::Kind::free_form: break;
    }
    return std::nullopt;
}

struct Count {
    int understood = 0, asked = 0;
};

}

int main(int count, char** words) {
    const char* const name = count > 1 ? words[1] : "benchmarks/asked.tsv";
    std::ifstream file(name);
    if (!file) {
        fmt::print(stderr, "{} cannot be read\n", name);
        return 1;
    }
    std::map<std::string, Count, std::less<>> counts;
    std::string misunderstood;
    for (std::string line; std::getline(file, line);) {
        const auto parts = split(line, '\t');
        // Blank lines and others without exactly three columns are passed over and not counted.
        if (parts.size() != 3) continue;
        const auto [language, subject, said] = std::tie(parts[0], parts[1], parts[2]);
        const VoiceCommand question = match_voice_command(clean_transcript(said));
        // Two stages: the command matcher goes first, and only what it leaves as free form is
        // searched for a topic by its words in that language.
        const bool is_free = question.kind == VoiceCommand::Kind::free_form,
                   is_the_models = subject == "other";
        const auto topic = is_free ? topic_of(question.words, language) : topic_of(question);
        const std::string_view taken_for = topic ? name_of(*topic) : "nothing";
        // A question for the model fits as soon as the matcher leaves it alone, even if a topic is
        // then found in its words. The stricter count is "not answered without it". A free form
        // "other" taken for fuel is thus right in the first count, not in the second, and is still
        // listed below.
        const bool fits = is_the_models ? is_free : taken_for == subject;
        // The reference stays good when another key is added to the map further down, because a
        // std::map does not move its entries.
        Count& of = counts[is_the_models ? "for the model" : std::string(language)];
        ++of.asked;
        of.understood += fits ? 1 : 0;
        if (is_the_models) {
            Count& unanswered = counts["not answered without it"];
            ++unanswered.asked;
            unanswered.understood += topic ? 0 : 1;
        }
        if (!fits || (is_the_models && topic))
            misunderstood += fmt::format("{:6} {:10} {:10} {}\n", language, subject, taken_for, said);
    }
    for (const auto& [of, questions] : counts)
        fmt::print("{:24} {:3} of {}\n", of, questions.understood, questions.asked);
    fmt::print("{}", misunderstood);
}
