#include "ai_coach/questions/topics.h"

#include "ai_coach/questions/phrases.h"
#include "base/assets.h"
#include "base/log.h"
#include "base/record/json.h"
#include "base/text.h"

#include <algorithm>
#include <map>

namespace ai_coach {

namespace {

struct TopicStems {
    std::string language;
    Topic topic = Topic::something_else;
    // Each begins a word. With a blank behind it, it is a whole one; with a question mark, nothing follows
    // it. Of penalties, damage and rain, a longer one stands before what it holds.
    std::vector<std::string> stems;
    // For a topic that takes only questions about nothing else: what may stand in them, written as the stems
    // are. The next rows see all others.
    std::vector<std::string> beside;
    // Of the car, for a balance: "It slides" is told by the same word of the front and of the rear.
    std::vector<std::string> ends;
    // What shows that the remark before a question tells of him, or of his weather: "I spun, any damage?" But
    // in "He spun, any damage?" the question is not on the driver's car.
    std::vector<std::string> told;
    // What "{}" stands for in the stems: "am i {}" is "am i third", "am i p3"
    std::vector<std::string> names;
};
constexpr auto description(Of<TopicStems>) {
    return record("TopicStems", field<&TopicStems::language>(), field<&TopicStems::topic>(),
                  field<&TopicStems::stems>(), field<&TopicStems::beside>(), field<&TopicStems::ends>(),
                  field<&TopicStems::told>(), field<&TopicStems::names>());
}

std::string in_question(std::string_view stem) { return " " + normalize_stem(stem); }

std::vector<std::string> with_names(const std::vector<std::string>& stems,
                                    const std::vector<std::string>& names) {
    if (names.empty()) return stems;
    std::vector<std::string> all;
    for (const std::string& stem : stems)
        for (const std::string& name : names) all.push_back(replace_all(stem, "{}", name));
    return all;
}

const std::vector<TopicStems>& topic_stems() {
    static const std::vector<TopicStems> loaded = [] {
        const auto read = asset("questions/topics.json").and_then(from_json<std::vector<TopicStems>>);
        if (!read) log_error("Failed to read the topics of spoken questions: {}", read.error().text);
        auto rows = read.value_or(std::vector<TopicStems>{});
        for (TopicStems& row : rows) {
            row.stems = with_names(row.stems, row.names);
            for (auto* stems : {&row.stems, &row.beside, &row.ends, &row.told})
                for (std::string& stem : *stems) stem = in_question(stem) + (stem.ends_with('?') ? " ?" : "");
        }
        return rows;
    }();
    return loaded;
}

// "Can you tell me" goes as a whole, before "tell" does.
struct SmallWords {
    std::vector<std::string> phrases, words;
};

const std::map<std::string, SmallWords>& small_words() {
    static const std::map<std::string, SmallWords> loaded = [] {
        using Lists = std::map<std::string, std::vector<std::string>>;
        const auto read = asset("questions/small_words.json").and_then(from_json<Lists>);
        if (!read) log_error("Failed to read the small words of spoken questions: {}", read.error().text);
        std::map<std::string, SmallWords> found;
        for (const auto& [language, list] : read.value_or(Lists{})) {
            SmallWords& small = found[language];
            for (const std::string& each : list)
                (each.find(' ') != each.npos ? small.phrases : small.words)
                    .push_back(in_question(each + " "));
        }
        return found;
    }();
    return loaded;
}

void take_out(std::string& question, const std::vector<std::string>& parts) {
    for (const std::string& part : parts)
        for (std::size_t at = 0; (at = question.find(part, at)) != question.npos;) {
            const std::size_t mark = question.size() - 2;  // " ?" stays
            question.erase(at, std::min(question.find(' ', at + part.size() - 1), mark) - at);
        }
}

const SmallWords& small_words_of(std::string_view language) {
    static const SmallWords none;
    const auto found = small_words().find(std::string(language));
    return found == small_words().end() ? none : found->second;
}

// "Do I have a penalty?" But not "Does the leader have a penalty?" or "When do I serve my penalty?": what
// remains beside the stems and small words makes it another question.
bool asks_only_for(const TopicStems& row, std::string question) {
    const std::size_t length = question.size();
    take_out(question, row.stems);
    if (question.size() == length) return false;
    const SmallWords& small = small_words_of(row.language);
    take_out(question, small.phrases);
    take_out(question, row.beside);
    take_out(question, small.words);
    return question == " ?";
}

std::string in_matching_form(std::string_view question) {
    return " " + normalize_for_matching(question) + " ?";
}

// "Will it rain in the next ten minutes?" is "Will it rain?", which tells him when, too. Empty: no such span
// stands in it, nor a number.
std::string without_spans(std::string_view question, std::string_view language) {
    using Spans = std::map<std::string, std::vector<std::string>>;
    static const Spans loaded = [] {
        const auto read = asset("questions/spans.json").and_then(from_json<Spans>);
        if (!read) log_error("Failed to read the spans of spoken questions: {}", read.error().text);
        Spans all = read.value_or(Spans{});
        for (auto& [code, spans] : all)
            for (std::string& span : spans) span = in_question(span + " ");
        return all;
    }();
    const std::string asked = normalize_for_matching(question);
    std::string without = " " + with_any_number(asked) + " ?";
    if (const auto spans = loaded.find(std::string(language)); spans != loaded.end())
        take_out(without, spans->second);
    return without == " " + asked + " ?" ? "" : without;
}

std::string_view last_clause(std::string_view question) {
    const std::size_t mark = question.find_last_of(",.!", question.find_last_not_of(",.!? "));
    return mark == question.npos ? question : question.substr(mark + 1);
}

// "If I cut the chicane, do I get a penalty?"
bool tells_what_may_be(std::string_view padded, std::string_view language) {
    constexpr std::pair<std::string_view, std::string_view> conditions[] = {
        {"en-us", " if "}, {"de", " wenn "}, {"de", " falls "}, {"fr", " si "},
        {"it", " se "},    {"es", " si "},   {"pt", " se "},    {"hi", " अगर "}};
    return std::ranges::any_of(conditions, [&](const auto& condition) {
        return condition.first == language && padded.find(condition.second) != padded.npos;
    });
}

// "Is this the last lap, mate?" But "He hit me, am I okay?" asks in its last words.
std::string_view without_tag(std::string_view question, std::string_view language) {
    constexpr std::size_t longest = 2;  // "or not"
    const std::string_view tag = last_clause(question);
    if (tag.size() == question.size() || words(tag).size() > longest) return question;
    std::string left = in_matching_form(tag);
    take_out(left, small_words_of(language).phrases);
    take_out(left, small_words_of(language).words);
    return left == " ?" ? question.substr(0, question.size() - tag.size()) : question;
}

}

bool asks_for_pressures_to_set(std::string_view question) {
    const std::string asked = in_matching_form(question);
    return std::ranges::any_of(topic_stems(), [&](const TopicStems& row) {
        return row.topic == Topic::pressures_to_set && asks_only_for(row, asked);
    });
}

static std::optional<Topic> topic_as_asked(std::string_view question, std::string_view language) {
    using enum Topic;
    const std::string_view untagged = without_tag(question, language);
    const std::string padded = in_matching_form(untagged);
    // "The guy behind hit me, any damage?", "I cut the chicane. Do I have a penalty?"
    const std::string asked_last = in_matching_form(last_clause(untagged));
    const auto first_stem_of = [&](const TopicStems& row) {
        std::size_t first = padded.npos;
        if (row.language == language)
            for (const std::string& stem : row.stems) first = std::min(first, padded.find(stem));
        return first;
    };
    const auto is_the_cars = [](Topic topic) { return topic >= setup && topic <= oversteer; };
    const auto is_a_state = [](Topic topic) { return topic >= penalty && topic <= rain; };
    // "Did the car ahead switch to wets?"
    const auto names_another = [&] {
        return asks_what_others_do(question)
               || std::ranges::any_of(topic_stems(), [&](const TopicStems& row) {
                      return (row.topic == leader || row.topic == place) && first_stem_of(row) != padded.npos;
                  });
    };
    std::optional<Topic> found;
    std::size_t found_at = 0;
    for (const TopicStems& row : topic_stems()) {
        const std::size_t at = first_stem_of(row);
        if (at == padded.npos) continue;
        if (row.topic == tires_to_fit) return names_another() ? std::nullopt : std::optional(row.topic);
        if (!row.beside.empty()) {
            if (asks_only_for(row, padded)) return row.topic;
            continue;
        }
        if (is_a_state(row.topic)) {
            const bool is_told_before = at + asked_last.size() < padded.size();
            const auto is_told = [&](const std::string& stem) { return padded.find(stem) != padded.npos; };
            const bool is_his =
                std::ranges::any_of(row.told, is_told) && !tells_what_may_be(padded, language);
            const bool is_asked =
                asks_only_for(row, padded) || ((is_told_before || is_his) && asks_only_for(row, asked_last));
            return !found && is_asked ? std::optional(row.topic) : std::nullopt;
        }
        const bool names_setup_beside_it = found == setup && row.topic == pace && at < found_at;
        if (!found || names_setup_beside_it) {  // "Am I quick with this setup?"
            found = row.topic;
            found_at = at;
            continue;
        }
        // The pressures are the tires', as are those that push wide, and "in front" says only of which. And
        // how he drives is asked in many words, of which the first will do. "How many laps left in these
        // tires?" is about them, and "Will the energy last?" about that. Nobody knows the gap to P3, but to
        // P1.
        const bool names_where = row.topic == tires || row.topic == place;
        const bool belongs_to_it = found == row.topic || (found == pressures && names_where)
                                   || (found == energy && (row.topic == fuel || row.topic == to_go))
                                   || (found == leader && (row.topic == place || row.topic == something_else))
                                   || (is_the_cars(*found) && (names_where || is_the_cars(row.topic)))
                                   || found >= focus || row.topic >= focus;
        if (!belongs_to_it) return std::nullopt;
    }
    const auto names_end_of = [&](Topic balance) {
        return std::ranges::any_of(topic_stems(), [&](const TopicStems& row) {
            return row.language == language && row.topic == balance
                   && std::ranges::any_of(
                       row.ends, [&](const std::string& end) { return padded.find(end) != padded.npos; });
        });
    };
    if (found == oversteer && names_end_of(understeer) && !names_end_of(oversteer)) found = understeer;
    const bool answers_with_figures =
        found == pressures || found == tires || found == fuel || found == energy;
    const bool is_for_model = found == something_else || found == strategy;
    if (is_for_model || (answers_with_figures && asks_for_advice(question))) return std::nullopt;
    const bool is_on_his_drive =
        answers_with_figures || found == pace || found == this_lap || found == lost_time || found == stop;
    if (is_on_his_drive && asks_for_a_rivals(question)) return std::nullopt;
    return found;
}

std::optional<Topic> topic_of(std::string_view question, std::string_view language) {
    using enum Topic;
    // Who speaks English to a Hindi coach is written down in English.
    constexpr char devanagari_lead = '\xE0';
    if (language == "hi" && question.find(devanagari_lead) == question.npos) language = "en-us";
    if (const auto topic = topic_as_asked(question, language)) return topic;
    const std::string without = without_spans(question, language);
    const auto topic = without.empty() ? std::nullopt : topic_as_asked(without, language);
    const bool tells_when = topic == penalty || topic == rain || topic == stop || topic == to_go;
    return tells_when ? topic : std::nullopt;
}

bool asks_for_one_of(std::initializer_list<Topic> topics, std::string_view question) {
    return std::ranges::any_of(small_words(), [&](const auto& of_language) {
        const auto topic = topic_of(question, of_language.first);
        return topic && std::ranges::find(topics, *topic) != topics.end();
    });
}

}
