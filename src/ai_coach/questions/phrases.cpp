#include "ai_coach/questions/phrases.h"

#include "ai_coach/questions/topics.h"
#include "base/assets.h"
#include "base/log.h"
#include "base/numbers.h"
#include "base/record/json.h"
#include "base/text.h"
#include "names/letters.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

namespace ai_coach {
namespace {

using Kind = VoiceCommand::Kind;
using Phrases = std::vector<std::string>;
using Words = std::vector<std::string_view>;

// What a phrase must be of the utterance: whole words in it, all of it, the beginning of a word in it, or all
// of a request but for its courtesy.
enum class As : std::uint8_t { words, all, beginning, request };
constexpr auto description(Of<As>) { return enumeration("As", "words", "all", "beginning", "request"); }

struct Aid {
    bool tc = false;
    Phrases names;
};
constexpr auto description(Of<Aid>) { return record("Aid", field<&Aid::tc>(), field<&Aid::names>()); }

struct Step {
    bool up = false;
    // Before "traction" nobody hears whether it was "raise" or "raised". But "I raised tc" is no order.
    As as = As::words;
    Phrases wordings;  // "{}" stands for the aid
};
constexpr auto description(Of<Step>) {
    return record("Step", field<&Step::up>(), field<&Step::as>(), field<&Step::wordings>());
}

struct Row {
    Phrases phrases;
    As as = As::words;
    Kind kind = Kind::free_form;
    std::string question;  // that a keyword stands for
};
constexpr auto description(Of<Row>) {
    return record("Row", field<&Row::phrases>(), field<&Row::as>(), field<&Row::kind>(),
                  field<&Row::question>());
}

// "I'm", "wie läuft's", "tô": what is said, in each language, and what the phrases say for it. English asks
// "how I'm doing" as well as "how am I doing"; both are the second.
struct Contraction {
    std::string means;
    Phrases said;
};
constexpr auto description(Of<Contraction>) {
    return record("Contraction", field<&Contraction::means>(), field<&Contraction::said>());
}

const std::vector<Contraction>& contractions() {
    static const std::vector<Contraction> loaded = [] {
        const auto read = asset("questions/contractions.json").and_then(from_json<std::vector<Contraction>>);
        if (!read) log_error("Failed to read the contractions of spoken questions: {}", read.error().text);
        return read.value_or(std::vector<Contraction>{});
    }();
    return loaded;
}

// In every list the first that fits wins.
struct Table {
    Phrases question_words, question_parts;
    // "Do I need more tc": so begins a question whose mark the speech model has left out. A single word
    // stands right before the order: "Is more tc better", but not "Is sliding again more tc".
    Phrases openings;
    Phrases corner_words, numbering;     // "turn", and "number" behind it
    Phrases beside_corners;              // words of a question on how he takes one
    Phrases beside_losses;               // "where", when he asks for the time that he loses in one
    Phrases pressure_stems, wear_stems;  // in a question about tires
    Phrases advice_stems;  // "how do I get", "why", "which tires"; "ça tire" is French and means none
    Phrases others_stems;  // "does the leader"
    Phrases rivals_stems;  // "his last lap", "does she have"
    std::vector<Phrases> numbers;  // in each language from one on
    Phrases second;                // before a name that two corners share
    std::vector<Phrases> sectors;  // "sector 1", "first sector": what each is called
    // "No more tc", "I don't need any more tc": a negation, and what may stand between it and the order
    Phrases negations, before_orders;
    // "I've got more tc now", "It's better with less tc": no orders. But "Let's try with less tc" is one.
    Phrases owning, with_words, wishes;
    // "Tc one step down". Hindi has its verb last, and may deny it there: "tc a little raise", "tc raise not"
    Phrases between_aid_and_step, negations_behind;
    Phrases verbs_behind;               // "More tc helped", "Mehr tc will ich nicht"
    Phrases taking_back;                // "More tc. No, leave it." But "More tc, no grip!" stays one
    Phrases corrections;                // "More tc, I mean abs"
    Phrases back_references;            // "More tc. Does that help?"
    Phrases requests, beside_requests;  // "could you", "give me a bit"
    Phrases once_more;                  // "Tc up again"
    Phrases thanks, acknowledgements;
    std::vector<Aid> aids;
    std::vector<Step> steps;
    std::vector<Row> quick_questions, keywords;
};
constexpr auto description(Of<Table>) {
    using T = Table;
    return record("Table", field<&T::question_words>(), field<&T::question_parts>(), field<&T::openings>(),
                  field<&T::corner_words>(), field<&T::numbering>(), field<&T::beside_corners>(),
                  field<&T::beside_losses>(), field<&T::pressure_stems>(), field<&T::wear_stems>(),
                  field<&T::advice_stems>(), field<&T::others_stems>(), field<&T::rivals_stems>(),
                  field<&T::numbers>(), field<&T::second>(), field<&T::sectors>(), field<&T::negations>(),
                  field<&T::before_orders>(), field<&T::owning>(), field<&T::with_words>(),
                  field<&T::wishes>(), field<&T::between_aid_and_step>(), field<&T::negations_behind>(),
                  field<&T::verbs_behind>(), field<&T::taking_back>(), field<&T::corrections>(),
                  field<&T::back_references>(), field<&T::requests>(), field<&T::beside_requests>(),
                  field<&T::once_more>(), field<&T::thanks>(), field<&T::acknowledgements>(),
                  field<&T::aids>(), field<&T::steps>(), field<&T::quick_questions>(), field<&T::keywords>());
}

// One sound of Hindi is spelled in several ways, of borrowed words also the vowels: "लैप" and "लेप".
std::string in_one_spelling(std::string text) {
    constexpr std::pair<std::string_view, std::string_view> spellings[] = {
        {"\u095B", "\u091C"}, {"\u095C", "\u0921"}, {"\u095D", "\u0922"}, {"\u095E", "\u092B"},
        {"\u093C", ""},       {"\u0901", "\u0902"}, {"\u0940", "\u093F"}, {"\u0942", "\u0941"},
        {"\u0948", "\u0947"}, {"\u094C", "\u094B"}, {"\u0949", "\u094B"}};
    for (const auto& [spelled, plain] : spellings) text = replace_all(text, spelled, plain);
    return text;
}

const Table& table() {
    static const Table loaded = [] {
        const auto read = asset("questions/phrases.json").and_then(from_json<Table>);
        if (!read) log_error("Failed to read the phrases of spoken questions: {}", read.error().text);
        Table found = read.value_or(Table{});
        for (Phrases* stems : {&found.pressure_stems, &found.wear_stems, &found.advice_stems,
                               &found.others_stems, &found.rivals_stems, &found.thanks})
            std::ranges::transform(*stems, stems->begin(), normalize_stem);
        for (Phrases* phrases : {&found.numbering, &found.second, &found.beside_corners, &found.beside_losses,
                                 &found.requests, &found.beside_requests, &found.once_more,
                                 &found.acknowledgements, &found.corrections, &found.back_references})
            std::ranges::transform(*phrases, phrases->begin(), normalize_for_matching);
        for (Phrases* phrases : {&found.corner_words, &found.between_aid_and_step, &found.taking_back})
            std::ranges::transform(*phrases, phrases->begin(), in_one_spelling);
        for (std::vector<Phrases>* lists : {&found.numbers, &found.sectors})
            for (Phrases& list : *lists) std::ranges::transform(list, list.begin(), normalize_for_matching);
        for (std::vector<Row>* rows : {&found.quick_questions, &found.keywords})
            for (Row& row : *rows)
                std::ranges::transform(row.phrases, row.phrases.begin(), normalize_for_matching);
        return found;
    }();
    return loaded;
}

bool contains(std::string_view text, std::string_view part) { return text.find(part) != text.npos; }
bool is_one_of(std::string_view word, const Phrases& list) {
    return std::ranges::find(list, word) != list.end();
}
std::string with_single_blanks(std::string_view text) {
    return fmt::format("{}", fmt::join(words(text), " "));
}

// The speech model leaves accents out: "cuando", "presion". But on the last letter, and in a French
// participle, they make another word: "cambió", "changée".
std::string without_accents(std::string_view text) {
    constexpr char latin_1_lead = '\xC3';
    constexpr names::LetterGroup accents[] = {
        {"áàâã", 'a'}, {"èê", 'e'}, {"íìî", 'i'}, {"óòôõ", 'o'}, {"úùû", 'u'}};
    std::string plain;
    for (const std::string_view word : words(text)) {
        const std::size_t end =
            word.size() > 2 && word[word.size() - 2] == latin_1_lead ? word.size() - 2 : word.size();
        plain.append(plain.empty() ? "" : " ");
        plain.append(names::fold_letters(word.substr(0, end), accents)).append(word.substr(end));
    }
    return plain;
}

bool is_question(std::string_view text, const Words& said) {
    return text.ends_with('?')
           || std::ranges::any_of(said, [](auto word) { return is_one_of(word, table().question_words); })
           || std::ranges::any_of(table().question_parts, [&](auto& part) { return contains(text, part); });
}

// The speech model spells: "t.c." is "tc", and "t-c-up" is "tc up".
std::string with_joined_letters(const Words& said) {
    const auto is_letter = [](char c) { return c >= 'a' && c <= 'z'; };
    const auto join = [&](std::string_view word) {
        std::string letters;
        std::string_view rest = word;
        while (!rest.empty() && is_letter(rest[0])
               && (rest.size() == 1 || rest[1] == '.' || rest[1] == '-')) {
            letters += rest[0];
            rest.remove_prefix(std::min<std::size_t>(rest.size(), 2));
        }
        return letters.size() < 2 ? std::string(word) : letters.append(rest.empty() ? "" : " ").append(rest);
    };
    std::string text;
    for (const std::string_view word : said) text.append(text.empty() ? "" : " ").append(join(word));
    return text;
}

// A mark between them ends the negation: "No, more tc!" is an order.
bool is_negated(std::string_view before) {
    const Words said = words(before);
    const auto last = std::find_if(said.rbegin(), said.rend(),
                                   [](auto word) { return !is_one_of(word, table().before_orders); });
    return last != said.rend() && is_one_of(*last, table().negations);
}

// "Do I need | more tc"
bool begins_question(std::string_view before) {
    const std::size_t mark = before.find_last_of(",.:;!?");
    const std::string_view clause = trim(mark == before.npos ? before : before.substr(mark + 1));
    return std::ranges::any_of(table().openings, [&](const std::string& opening) {
        return clause == opening || (contains(opening, " ") && clause.starts_with(opening + " "));
    });
}

bool tells_how_it_is(std::string_view before, std::string_view text) {
    const std::string padded = " " + with_single_blanks(before) + " ";
    const auto ends_with = [&](const std::string& phrase) { return padded.ends_with(" " + phrase + " "); };
    const std::string bare = normalize_for_matching(text);
    const auto is_wish = [](auto word) { return is_one_of(word, table().wishes); };
    return std::ranges::any_of(table().owning, ends_with)
           || (std::ranges::any_of(table().with_words, ends_with)
               && std::ranges::none_of(words(bare), is_wish));
}

// "More tc helped." But "More tc. Was that a yellow?" begins with an order.
bool has_verb_behind(std::string_view rest) {
    std::string padded = fmt::format("{} ", rest);
    std::ranges::replace_if(
        padded, [](char c) { return c == ',' || c == '.' || c == '!'; }, ' ');
    return std::ranges::any_of(table().verbs_behind, [&](const std::string& verb) {
        return padded.starts_with(fmt::format(" {} ", verb));
    });
}

// With a comma for each mark
std::string in_clauses(std::string_view text) {
    std::string clauses = replace_all(text, "।", ",");
    std::ranges::replace_if(
        clauses, [](char c) { return c == '.' || c == '!'; }, ',');
    return clauses;
}

// Whether the words from `at` to `end`, "more tc", are meant as one.
bool is_order(std::string_view text, std::size_t at, std::size_t end) {
    const std::string_view before = text.substr(0, at), rest = text.substr(end);
    const bool ends_there = rest.empty() || rest[0] < 'a' || rest[0] > 'z';
    const std::size_t mark = rest.find_first_of("?!.");  // "Does it need more tc? It keeps sliding."
    const bool is_asked = mark != rest.npos && rest[mark] == '?';
    const Words behind = words(rest);
    const bool is_denied_behind =
        !behind.empty() && is_one_of(normalize_for_matching(behind[0]), table().negations_behind);
    return ends_there && !is_asked && !is_denied_behind && !has_verb_behind(rest) && !is_negated(before)
           && !begins_question(before) && !tells_how_it_is(before, text);
}

bool is_taken_back(std::string_view behind) {
    const std::string padded = fmt::format(" {},", in_clauses(behind));
    return std::ranges::any_of(table().taking_back,
                               [&](const std::string& phrase) { return contains(padded, " " + phrase); });
}

struct Order {
    std::string words, bare;  // "plus d'abs", "plus d abs"
    As as = As::words;
    AidStep step;
};

const std::vector<Order>& orders() {
    static const std::vector<Order> all = [] {
        std::vector<Order> found;
        for (const Aid& aid : table().aids)
            for (const std::string& name : aid.names)
                for (const Step& step : table().steps)
                    for (const std::string& wording : step.wordings) {
                        const std::string words = in_one_spelling(replace_all(wording, "{}", name));
                        const std::string bare = normalize_for_matching(words);
                        const bool is_sign = bare == normalize_for_matching(name);  // "tc +"
                        found.push_back({words, is_sign ? words : bare, step.as, {aid.tc, step.up}});
                    }
        return found;
    }();
    return all;
}

// In the form for matching, with blanks around it
std::string without_phrases(std::string_view text, std::initializer_list<const Phrases*> lists) {
    std::string left = " " + normalize_for_matching(text) + " ";
    for (const Phrases* phrases : lists)
        for (const std::string& phrase : *phrases)
            while (contains(left, " " + phrase + " ")) left = replace_all(left, " " + phrase + " ", " ");
    return left;
}

// "More tc, uh, less", "More tc, I mean abs": what he wants is not clear. But in "More tc, less understeer"
// and "More tc, not abs" it is.
bool is_corrected(AidStep step, std::string_view behind) {
    const std::string aid = step.tc ? "tc" : "abs", clauses = in_clauses(behind);
    return std::ranges::any_of(split(clauses, ','), [&](std::string_view clause) {
        const std::string left = without_phrases(clause, {&table().corrections, &table().beside_requests});
        const std::string wanted(trim(left));
        return std::ranges::any_of(orders(), [&](const Order& other) {
            if (other.step.tc != step.tc) return other.bare == "more " + wanted;
            return other.step.up != step.up
                   && (other.bare == wanted + " " + aid || other.bare == aid + " " + wanted);
        });
    });
}

std::optional<AidStep> aid_step(Words said) {
    std::erase_if(said, [](auto word) {
        return is_one_of(in_one_spelling(std::string(word)), table().between_aid_and_step);
    });
    const std::string text = in_one_spelling(replace_all(with_joined_letters(said), "’", "'"));
    const std::string bare = normalize_for_matching(text);
    std::optional<AidStep> last;  // "More tc. No, less tc."
    std::size_t last_end = 0;
    for (const Order& order : orders()) {
        if (order.as == As::all && order.bare == bare) return order.step;
        if (order.as != As::words) continue;
        const std::string& words = order.words;
        for (std::size_t at = text.find(words, last_end); at != text.npos; at = text.find(words, at + 1)) {
            if (!is_order(text, at, at + words.size())) continue;
            last = order.step;
            last_end = at + words.size();
        }
    }
    const std::string_view behind = std::string_view(text).substr(last_end);
    return !last || is_taken_back(behind) || is_corrected(*last, behind) ? std::nullopt : last;
}

// "Could you give me a bit more tc, please?", "Tc one step down". In "Could you tell me what more tc does?"
// other words remain.
std::optional<AidStep> requested_step(const Words& said) {
    std::string asked =
        without_phrases(with_joined_letters(said),
                        {&table().once_more, &table().beside_requests, &table().between_aid_and_step});
    const auto begins_it = [&](const std::string& request) { return asked.starts_with(" " + request + " "); };
    const auto request = std::ranges::find_if(table().requests, begins_it);
    if (request != table().requests.end())
        asked.erase(0, request->size() + 1);
    else if (std::ranges::any_of(said, [](auto word) { return word.ends_with('?'); }))
        return std::nullopt;
    const std::string_view wanted = trim(asked);
    const auto order = std::ranges::find_if(
        orders(), [&](const Order& each) { return each.as != As::all && each.bare == wanted; });
    return order == orders().end() ? std::nullopt : std::optional(order->step);
}

bool fits(const Row& row, const std::string& padded) {
    return std::ranges::any_of(row.phrases, [&](const std::string& phrase) {
        const std::string wanted = " " + phrase + (row.as == As::beginning ? "" : " ");
        return row.as == As::all ? padded == wanted : contains(padded, wanted);
    });
}

std::optional<VoiceCommand> first_that_fits(const std::vector<Row>& rows, const std::string& padded) {
    const auto row = std::ranges::find_if(rows, [&](const Row& each) { return fits(each, padded); });
    if (row == rows.end()) return std::nullopt;
    return VoiceCommand{.kind = row->kind, .words = row->question};
}

bool asks_for(Kind kind, const std::string& padded) {
    return std::ranges::any_of(table().quick_questions,
                               [&](const Row& row) { return row.kind == kind && fits(row, padded); });
}

// `padded`: with blanks around it. A stem begins a word.
bool has_any(const Phrases& stems, std::string_view padded) {
    return std::ranges::any_of(stems, [&](const std::string& stem) { return contains(padded, " " + stem); });
}

std::optional<std::uint64_t> number_of(std::string_view word) {
    const std::string bare = normalize_for_matching(word);
    for (const Phrases& numbers : table().numbers)
        if (const auto found = std::ranges::find(numbers, bare); found != numbers.end())
            return static_cast<std::uint64_t>(found - numbers.begin()) + 1;
    return number_from<std::uint64_t>(bare);
}

// "How was T5?", "How was turn number 5 ?"
Words with_plain_corners(const Words& said) {
    Words plain;
    for (const std::string_view word : said) {
        const std::string bare = normalize_for_matching(word);
        if (bare.empty() || is_one_of(bare, table().numbering)) continue;
        const bool is_short = bare.size() > 1 && bare[0] == 't' && number_from<std::uint64_t>(bare.substr(1));
        if (is_short) plain.emplace_back("turn");
        plain.push_back(is_short ? word.substr(1) : word);
    }
    return plain;
}

struct NamedCorner {
    std::uint64_t number = 0;
    // "How was turn 5?" In "Oil in turn 5?" the corner is only the place of something else, and an answer on
    // how he takes it would tell him that the road is clear.
    bool is_all_he_asks_for = false;
    bool is_all_but_where = false;  // "Where?" alone is also asked of a wreck
};

std::optional<NamedCorner> named_corner(const Words& heard) {
    const Words said = with_plain_corners(heard);
    const auto is_beside_it = [](std::string_view word) {
        const std::string bare = normalize_for_matching(word);
        return std::ranges::all_of(words(bare),
                                   [](auto part) { return is_one_of(part, table().beside_corners); });
    };
    const auto is_beside_a_loss = [&](std::string_view word) {
        return is_beside_it(word) || is_one_of(normalize_for_matching(word), table().beside_losses);
    };
    for (std::size_t i = 1; i < said.size(); ++i) {
        if (!is_one_of(in_one_spelling(std::string(said[i - 1])), table().corner_words)) continue;
        const auto number = number_of(said[i]);
        if (!number) continue;
        const auto corner = said.begin() + static_cast<std::ptrdiff_t>(i) - 1;
        const bool may_go_on = number == 20 || number == 30;  // "turn twenty one", "virage vingt et un"
        if (may_go_on && std::any_of(corner + 2, said.end(), number_of)) return std::nullopt;
        const auto are_all_others = [&](const auto& beside) {
            return std::all_of(said.begin(), corner, beside) && std::all_of(corner + 2, said.end(), beside);
        };
        return NamedCorner{*number, are_all_others(is_beside_it), are_all_others(is_beside_a_loss)};
    }
    return std::nullopt;
}

// Where the question behind a remark begins: "Thanks for the fuel. How far is he behind me?" At 0 when there
// is no remark, or one that asks, too.
std::size_t end_of_remark(std::string_view text) {
    const std::size_t mark_of_question = text.find('?');
    if (mark_of_question == text.npos || mark_of_question < text.find_last_not_of("? ")) return 0;
    std::size_t end = 0;
    for (const std::string_view mark : {". ", "! ", "। "})
        if (const std::size_t at = text.rfind(mark); at != text.npos) end = std::max(end, at + mark.size());
    return end;
}

// "The tires are sliding. And behind?" and "Fuel is low. Will it last until the end?" still ask for the same.
// But what he gives thanks for is done with.
bool is_about_something_else(std::string_view asked, std::string_view remark) {
    using enum Topic;
    const std::string padded = " " + normalize_for_matching(remark) + " ";
    const bool is_done = has_any(table().thanks, padded);
    return asks_for_one_of({leader, penalty, damage, rain, weather, temperatures}, asked)
           || (is_done && asks_for_one_of({place, stop, to_go}, asked))
           || (!asks_for(Kind::tires, padded) && asks_for_one_of({place}, asked));
}

}

std::string clean_transcript(std::string_view transcript) {
    std::string kept;
    for (std::size_t opener = 0; (opener = transcript.find_first_of("[(*")) != transcript.npos;) {
        const char mark = transcript[opener];
        const std::size_t closer = transcript.find(mark == '[' ? ']' : mark == '(' ? ')' : '*', opener + 1);
        const bool is_closed = closer != transcript.npos;
        kept += transcript.substr(0, is_closed ? opener : opener + 1);
        transcript.remove_prefix((is_closed ? closer : opener) + 1);
    }
    return lower(with_single_blanks(kept.append(transcript)));
}

std::string normalize_for_matching(std::string_view text) {
    constexpr std::string_view ascii_marks = R"(!"#$%&()*+,-./:;<=>?@[\]^_`{|}~)";
    std::string folded = in_one_spelling(lower(text));
    for (const std::string_view quote : {"’", "‘"}) folded = replace_all(folded, quote, "'");
    for (const std::string_view mark : {"¿", "¡", "«", "»", "“", "”", "।"})
        folded = replace_all(folded, mark, " ");
    std::ranges::replace_if(
        folded, [&](char byte) { return ascii_marks.find(byte) != ascii_marks.npos; }, ' ');
    std::string padded = " " + with_single_blanks(folded) + " ";
    for (const Contraction& contraction : contractions())
        for (const std::string& said : contraction.said)
            padded = replace_all(padded, " " + said + " ", " " + contraction.means + " ");
    return without_accents(replace_all(padded, "'", " "));
}

std::string normalize_stem(std::string_view stem) {
    return normalize_for_matching(stem) + (stem.ends_with(' ') ? " " : "");
}

std::optional<std::size_t> asked_sector(std::string_view text) {
    const std::string padded = " " + normalize_for_matching(text) + " ";
    for (const Phrases& names : table().sectors)
        for (const std::string& name : names) {
            if (!contains(padded, " " + name + " ")) continue;
            // He may ask of it whatever he may ask of a corner.
            const std::string on_corner = replace_all(padded, " " + name + " ", " turn 1 ");
            if (match_voice_command(on_corner).kind != Kind::corner) return std::nullopt;
            return static_cast<std::size_t>(&names - table().sectors.data());
        }
    return std::nullopt;
}

std::string with_any_number(std::string_view text) {
    std::string plain;
    for (const std::string_view word : words(text)) {
        const bool is_number = number_of(word).has_value();
        if (is_number && plain.ends_with(" n")) continue;  // "vingt-cinq"
        plain.append(" ").append(is_number ? "n" : word);
    }
    return plain.empty() ? plain : plain.substr(1);
}

std::vector<std::string> spoken_with_number(const std::string& name, std::uint64_t number) {
    std::vector<std::string> found;
    for (const Phrases& numbers : table().numbers)
        if (number > 0 && number <= numbers.size()) found.push_back(name + " " + numbers[number - 1]);
    if (number == 2)
        for (const std::string& second : table().second) found.push_back(second + " " + name);
    return found;
}

bool asks_for_advice(std::string_view text) {
    const std::string padded = " " + normalize_for_matching(text) + " ";
    return has_any(table().advice_stems, padded) || has_any(table().others_stems, padded);
}

// But "His tires are gone. And mine?" is about the driver's own.
static bool asks_with_one_of(const Phrases& stems, std::string_view text) {
    const std::string_view asked = text.substr(end_of_remark(text));
    return has_any(stems, " " + normalize_for_matching(asked) + " ");
}
bool asks_for_a_rivals(std::string_view text) { return asks_with_one_of(table().rivals_stems, text); }
bool asks_what_others_do(std::string_view text) { return asks_with_one_of(table().others_stems, text); }

// But "Noch mal, bitte?" and "Hey?" want an answer: courtesy alone is none.
bool only_acknowledges(std::string_view text) {
    const std::string said = without_phrases(text, {}),
                      rest = without_phrases(text, {&table().acknowledgements});
    const bool does_it = rest != said || has_any(table().thanks, said);
    return does_it && trim(without_phrases(rest, {&table().beside_requests})).empty();
}

bool asks_for_wear(std::string_view text) {
    return has_any(table().wear_stems, " " + normalize_for_matching(text) + " ");
}

// "More tc. How's my fuel?" But "More tc. Does that save fuel?" is no order.
static std::optional<VoiceCommand> question_behind_order(std::string_view text) {
    using enum Topic;
    const std::size_t end = end_of_remark(text);
    if (end == 0) return std::nullopt;
    const auto order = requested_step(words(text.substr(0, end)));
    const std::string_view asked = text.substr(end);
    const std::string padded = " " + normalize_for_matching(asked) + " ";
    const bool asks_for_its_effect = std::ranges::any_of(
        table().back_references, [&](const std::string& word) { return contains(padded, " " + word + " "); });
    if (!order || asks_for_its_effect) return std::nullopt;
    VoiceCommand question = match_voice_command(asked);
    const bool is_understood =
        question.kind != Kind::free_form
        || asks_for_one_of({leader, place, penalty, damage, rain, weather, temperatures, stop, to_go}, asked);
    if (question.kind == Kind::electronics || !is_understood) return std::nullopt;
    question.and_step = order;
    return question;
}

VoiceCommand match_voice_command(std::string_view text) {
    const Words said = words(text);
    const std::string padded = " " + normalize_for_matching(text) + " ";
    if (auto question = question_behind_order(text)) return *question;
    if (const auto step = requested_step(said)) return {.kind = Kind::electronics, .step = *step};
    // "Should I raise tc?" changes nothing.
    if (const auto step = aid_step(said); step && !is_question(text, said))
        return {.kind = Kind::electronics, .step = *step};
    const VoiceCommand free_form{.kind = Kind::free_form, .words = std::string(text)};
    if (asks_for_a_rivals(text)) return free_form;
    const auto corner = named_corner(said);
    const VoiceCommand on_corner{.kind = Kind::corner, .corner = corner.value_or(NamedCorner{}).number};
    if (auto quick = first_that_fits(table().quick_questions, padded)) {
        if (const std::size_t end = end_of_remark(text)) {
            VoiceCommand question = match_voice_command(text.substr(end));
            if (question.kind != Kind::free_form
                || is_about_something_else(text.substr(end), text.substr(0, end)))
                return question;
        }
        const bool answers_with_figures = quick->kind == Kind::tires || quick->kind == Kind::fuel;
        // "Why am I slow in turn 5?" is not answered with another corner.
        const bool asks_for_faults = quick->kind == Kind::focus || quick->kind == Kind::why_slow;
        if (corner && (asks_for_faults || corner->is_all_he_asks_for)) return on_corner;
        if (quick->is_on_his_driving()) quick->words = text;
        if (answers_with_figures && asks_for(Kind::tires, padded)) {
            quick->and_tires = asks_for(Kind::fuel, padded);
            if (quick->and_tires) quick->kind = Kind::fuel;
            if (has_any(table().pressure_stems, padded))
                quick->words = "pressures";
            else if (asks_for_wear(text))
                quick->words = "wear";
        }
        const bool wants_others = (quick->words == "pressures" && asks_for_pressures_to_set(text))
                                  || asks_for_one_of({Topic::tires_to_fit}, text);
        if (!answers_with_figures || (!wants_others && !asks_for_advice(text))) return *quick;
    }
    if (corner
        && (corner->is_all_he_asks_for || asks_for_one_of({Topic::focus}, text)
            || (corner->is_all_but_where && asks_for_one_of({Topic::lost_time}, text))))
        return on_corner;
    if (auto meant = first_that_fits(table().keywords, padded); meant && said.size() <= 2) return *meant;
    return free_form;
}

}
