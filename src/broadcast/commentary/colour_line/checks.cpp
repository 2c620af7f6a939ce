/*
 * Decides whether a sentence from the language model may be spoken. The reply is first cut down to
 * its spoken part, then its shape, figures, names, spelled numbers and story words are held
 * against the facts of the prompt. The guard comes last and asks what the booth knows beyond those
 * facts: the cars, the track and a list of common words. The first check that fails ends the run,
 * and its error says what was refused. The patterns are shared by all checks, while the word lists
 * belong to the object that read() builds.
 */
#include "broadcast/commentary/colour_line/checks.h"

#include "base/assets.h"
#include "base/record/json.h"
#include "base/text.h"
#include "base/unicode.h"
#include "broadcast/commentary/lines/english.h"
#include "broadcast/commentary/names.h"
#include "tracks/track_briefings.h"
#include "voice/text/number_words.h"

#include <algorithm>
#include <map>
#include <span>

namespace commentary {
namespace {

using Words = std::set<std::string, std::less<>>;

constexpr std::size_t most_words = 20;
constexpr std::size_t most_characters = 500;  // far more than twenty words have: patterns need not read it
constexpr std::string_view sentence_ends = ".!?";

struct Patterns {
    // Letters with their combining marks, joined by apostrophes or hyphens, so a hyphenated
    // surname is one name. It brings the one capture group of subject, object and owner, which
    // check_name_claims reads as match[1]. It has to stay the first member, as later ones are
    // built from it.
    const std::string name = R"(([\p{L}\p{M}]+(?:['’\-‐‑][\p{L}\p{M}]+)*))";

    const Pattern number{R"(\d+(?:\.\d+)?)"}, decimal{R"(\d\.\d)"};
    // The word "car" or a "#" has to stand before the digits, so a bare figure is no car number.
    const Pattern car_number{R"((?i)(?:car\s+(?:no\.?\s*|nr\.?\s*|number\s+)?#?|#)(\d{1,4}))"};
    // It is tried on the text before a name, and the closing $ ties the lead-in to the place right
    // in front of that name.
    const Pattern place_lead_in{R"((?i)\b(?:at|through|around|into|towards?)\s+(?:the\s+)?$)"};
    // Case is ignored here, so the word before the verb may be anything, as in "who leads". The
    // capital letter is asked for later, in check_name_claims.
    const Pattern subject{
        R"((?i)\b)" + name
        + R"((?:,\s*|\s+)(?:(?:is|has)\s+)?(?:takes|gains|loses|moves|passes|overtakes|leads)"
          R"(|wins|finishes|enters|rejoins|pits|closes|follows|chases|defends|attacks|now)"
          R"(|currently|running|sits)\b)"};
    const Pattern object{R"((?i)\b(?:passes?|overtakes?|follows?|chases?|behind|ahead of|alongside|move on)"
                         R"(|move by|contact with)\s+)"
                         + name};
    const Pattern owner{R"((?i)\b)" + name
                        + R"(['’]s\s+(?:pace|move|position|race|lap|car|pass|lead|battle|finish|penalty)\b)"};
    const Pattern car_class{R"((?i)^(?:gt\d|lmp\d|lmh|gtp|gtc|tcx|cup|hypercar)$)"};
    const Pattern gap_or_stop{
        R"((?i)(gap of \d|\d+(?:\.\d+)?\s*seconds?\s+(?:ahead|behind|in front|clear|back))"
        R"(|\b(?:first|second|third|fourth|fifth)\s+pit\s*stop\b))"};
    // Other races, how this one began, and what happens in it besides the order
    const Pattern story{
        R"((?i)\b(?:seasons?|champions?|championships?|titles?|trophy|trophies|careers?|rookies?|debuts?)"
        R"(|records?|streaks?|points|in a row|return to form|won|home (?:crowd|race|hero|favou?rite))"
        R"(|last (?:year|month|week|weekend|round|race|time))"
        R"(|(?:another|maiden|first|second|third|fourth|fifth) (?:win|victory|podium))"
        R"(|pole|started|(?:at|from|since) the start|ever since|(?:opening|closing|final|last) laps?)"
        R"(|weather|rain|raining|wet|t[iy]res?|fuel|damaged?|penalty|penalties)\b)"};
    // Only places in figures are caught, as in "currently P3" or "running in 3rd".
    const Pattern running_position{R"((?i)\b(?:currently|now|running|sits?)\s+(?:in\s+)?)"
                                   R"((?:p\s?(\d{1,2})|(\d{1,2})(?:st|nd|rd|th))\b)"};
};
const Patterns& patterns() {
    // Built at the first call and kept, so the patterns are not compiled anew for each line.
    static const Patterns compiled_once;
    return compiled_once;
}

// ---- the line -------------------------------------------------------------------------------------------

// The engine has already taken a closing quote away, so an opening one may stand alone.
std::string_view without_quotes(std::string_view text) {
    if (!text.starts_with('"')) return text;
    text.remove_prefix(1);
    return trim(text.ends_with('"') ? text.substr(0, text.size() - 1) : text);
}

std::string_view without_label(std::string_view text) {
    // One label at most is taken away, and only at the very start. It goes before the quotes do,
    // so that a quoted line behind a label is unwrapped too.
    for (const std::string_view label : {"Commentator:", "Output:", "Response:"})
        if (text.starts_with(label)) return trim(text.substr(label.size()));
    return text;
}

std::string_view spoken_part(std::string_view reply) {
    const std::string_view line = without_quotes(without_label(trim(reply)));
    // What follows the last sentence end is dropped, such as the beginning of a second sentence:
    // "What a race. And the" becomes "What a race." A reply without an end is kept whole here, and
    // check_shape refuses it.
    const auto last_end = line.find_last_of(sentence_ends);
    return last_end == line.npos ? line : line.substr(0, last_end + 1);
}

Result<> check_shape(std::string_view line) {
    const auto refused = fail("colour line shape rejected: {}", line);
    // The order matters: characters are counted only in valid UTF-8, and the length is limited
    // before a pattern reads the line.
    if (!is_utf8(line) || character_count(line) > most_characters) return refused;
    const std::size_t count = words(line).size();
    if (count == 0 || count > most_words) return refused;
    const auto is_end = [](char character) { return sentence_ends.find(character) != sentence_ends.npos; };
    const auto ends = static_cast<std::size_t>(std::ranges::count_if(line, is_end));
    // A decimal point looks like a sentence end, so each decimal allows one more. "The gap is 1.5
    // seconds." has two points and one decimal, and 2 is 1 + 1. "Wow! What a race." has two ends
    // and no decimal, and is refused. The line cannot be empty at back(), since it has at least
    // one word.
    if (ends != 1 + TRY(patterns().decimal.checked_matches(line)).size() || !is_end(line.back()))
        return refused;
    for (const std::string_view unspeakable : {"—", "–", "\n"})
        if (line.find(unspeakable) != line.npos) return refused;
    return {};
}

Result<> check_numbers(std::string_view line, std::string_view facts) {
    // Figures are compared as text and as a whole: "3" is not covered by a "1.3" in the facts, nor
    // "1.50" by "1.5".
    const auto known = TRY(patterns().number.checked_matches(facts));
    for (const auto& number : TRY(patterns().number.checked_matches(line)))
        if (std::ranges::none_of(known, [&](const auto& fact) { return fact[0] == number[0]; }))
            return fail("colour line number {} is not in the facts", number[0]);
    return {};
}

bool is_ordinal(std::string_view word) {
    static const Words ordinals = [] {
        Words all;
        // The words for the places 1 to 99, made by the same function that writes the places into
        // the facts, so both spell them alike.
        for (std::uint16_t place = 1; place < 100; ++place) all.insert(english_ordinal_words(place));
        return all;
    }();
    return ordinals.contains(lower(word));
}

// Takes off whatever is neither letter nor digit on both sides, one code point at a time, and then
// a possessive ending: "leader's," becomes "leader". Signs inside the word stay, so "twenty-one"
// is still one word.
std::string_view bare_word(std::string_view word) {
    const auto is_outside = [](char32_t character) {
        return !is_unicode_letter(character) && !is_unicode_digit(character);
    };
    while (!word.empty() && is_outside(first_code_point(word)))
        word.remove_prefix(first_characters(word, 1).size());
    while (!word.empty() && is_outside(last_code_point(word))) word = without_last_character(word);
    if (word.ends_with("'s")) word.remove_suffix(2);
    return word;
}

// "twelve": 12. "Twenty one" is two words, and either would have to be a fact.
std::optional<int> spelled_number(std::string_view word) {
    static const std::map<std::string, int, std::less<>> numbers = [] {
        // "Half" counts as 0, so by itself it passes as a small count. In "half a second" a
        // measure follows, and then the facts need a 0.
        std::map<std::string, int, std::less<>> all{
            {"couple", 2}, {"dozen", 12}, {"half", 0}, {"hundred", 100}};
        for (int number = 0; number < 100; ++number) {
            const std::string words = voice::english_number_words(number);
            all.emplace(words, number);
            all.emplace(replace_all(words, " ", "-"), number);
        }
        return all;
    }();
    const auto found = numbers.find(lower(word));
    return found == numbers.end() ? std::nullopt : std::optional(found->second);
}

// What is measured, and not just counted by looking at the cars: "twelve more laps"
bool is_of_a_measure(std::span<const std::string_view> behind_number) {
    static const Pattern measure(
        R"((?i)^(?:laps?|seconds?|tenths?|hundredths?|thousandths?|minutes?|hours?|places?|positions?|points?)"
        R"(|(?:pit-?)?stops?|lit(?:er|re)s?|gallons?|degrees?|percent|kilomet(?:er|re)s?|met(?:er|re)s?|miles?)"
        R"(|wins?|podiums?|titles?|poles?|penalt(?:y|ies))$)");
    // Two words are looked at, so that one may stand between the number and its measure, as in
    // "twelve more laps". The min keeps the view inside the line when the number is at its end.
    const auto near = behind_number.first(std::min<std::size_t>(behind_number.size(), 2));
    return std::ranges::any_of(
        near, [&](std::string_view word) { return !measure.matches(bare_word(word)).empty(); });
}

// "These two" are cars that the facts name; other numbers have to stand there themselves.
Result<> check_spelled_numbers(std::string_view line, std::string_view facts) {
    const auto known = TRY(patterns().number.checked_matches(facts));
    // The facts have a line end after the heading and one after every car, so five cars give 6 - 1
    // = 5.
    const auto cars = std::ranges::count(facts, '\n') - 1;
    const std::vector<std::string_view> pieces = words(line);
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        const std::string_view word = bare_word(pieces[i]);
        const auto number = spelled_number(word);
        // With five cars, "these two" passes, as 2 is not above 5 and no measure follows. "Two
        // seconds" and "twelve cars" go on to the comparison, and need a 2 or a 12 among the
        // figures of the facts.
        if (!number || (*number <= cars && !is_of_a_measure(std::span(pieces).subspan(i + 1)))) continue;
        const std::string figure = std::to_string(*number);
        if (std::ranges::none_of(known, [&](const auto& fact) { return fact[0] == figure; }))
            return fail("colour line word {} is not in the facts", word);
    }
    return {};
}

Result<> check_words(std::string_view line, std::string_view facts) {
    bool is_first = true;
    for (const std::string_view piece : words(line)) {
        const std::string_view word = bare_word(piece);
        // The first word has a capital anyway, so it is not taken for a name here. If it is an
        // ordinal it is still looked up.
        const bool is_name = !is_first && starts_with_capital(word) && word != "I";
        if ((is_name || is_ordinal(word)) && facts.find(word) == facts.npos)
            return fail("colour line word {} is not in the facts", word);
        is_first = false;
    }
    return {};
}

// Colour is cheap to invent: "chasing her first win of the season".
Result<> check_story(std::string_view line, std::string_view facts) {
    // The pattern ignores case, but the lookup in the facts does not.
    for (const auto& told : TRY(patterns().story.checked_matches(line)))
        if (facts.find(told[0]) == facts.npos)  // it is no driver's name
            return fail("colour line word {} is not in the facts", told[0]);
    return {};
}

// ---- the guard --------------------------------------------------------------------------------------------

tl::unexpected<Error> rejected(std::string_view reason, std::string_view text) {
    // Gives a reason with the refused text in JSON quotes, such as UnknownCarNumber("99"). As an
    // unexpected value it can be returned from a function with any Result.
    return fail("{}({})", reason, json_quoted(text));
}

// Collects the parts of names that may make a claim in a sentence. Places and corners belong to
// them, because "Monza's lap" looks just like a driver who owns something. A missing car list or
// track adds nothing, which makes the guard stricter.
Words names_in(const KnownToTheBooth& known) {
    Words names;
    if (known.cars)
        for (const CarEntry& car : *known.cars) add_name_tokens(names, spoken_driver_name(car.driver));
    if (!known.track) return names;
    for (const std::string* text :
         {&known.track->name, &known.track->country, &known.track->location_city, &known.track->character})
        add_name_tokens(names, *text);
    for (const std::string& corner : known.track->signature_corners) add_name_tokens(names, corner);
    return names;
}

Result<> check_car_numbers(std::string_view text, const CarList& cars) {
    // Without a car list every car number is refused. The numbers are compared as text.
    for (const auto& number : TRY(patterns().car_number.checked_matches(text)))
        if (!cars || std::ranges::find(*cars, number[1], &CarEntry::car_number) == cars->end())
            return rejected("UnknownCarNumber", number[1]);
    return {};
}

// A word right after a class, as in "the Hypercar Ferrari", names a car and no driver.
bool stands_behind_a_class(std::string_view before) {
    // Only the last word before the name counts, and it has to be a class as a whole.
    const auto earlier = words(before);
    return !earlier.empty() && !patterns().car_class.matches(earlier.back()).empty();
}

// Whoever does something, has something done to him, or owns something in the sentence
template <class IsKnown>
Result<> check_name_claims(std::string_view text, const IsKnown& is_known) {
    for (const Pattern* claim : {&patterns().subject, &patterns().object, &patterns().owner})
        for (const auto& match : TRY(claim->checked_matches(text))) {
            const std::string_view word = match[1];
            // The patterns match small letters too, so this is where words such as "who" drop out.
            // A capitalised word that is no name, such as "She", must be in the common words to
            // pass.
            if (!starts_with_capital(word) || character_count(word) < 2) continue;
            std::string folded = fold_name_text(word);
            // The name pattern takes in an apostrophe and what follows, so a possessive can arrive
            // here with its ending, which the known names would not match.
            if (folded.ends_with("'s")) folded.resize(folded.size() - 2);
            // This works only because the match is a view into the text itself and no copy.
            const std::string_view before(text.begin(), word.begin());
            if (!is_known(folded) && !stands_behind_a_class(before)) return rejected("UnknownSurname", word);
        }
    return {};
}

// These claims are refused without any lookup, since the guard is given no gaps, stops or places
// to compare them with.
Result<> check_invented_facts(std::string_view text) {
    for (const Pattern* claim : {&patterns().gap_or_stop, &patterns().running_position})
        if (const auto found = TRY(claim->checked_matches(text)); !found.empty())
            return rejected("InventedFact", found.front()[0]);
    return {};
}

}

Result<ColourLineChecks> ColourLineChecks::read() {
    const std::string common = TRY(asset("commentary/guard/common_words.txt"));
    const std::string famous = TRY(asset("commentary/guard/famous_names.txt"));
    Words common_words;
    for (const std::string_view word : words(common)) common_words.emplace(word);
    // The famous names become the alternatives of one pattern, a line for each. Without the trim,
    // a line end at the close of the list would leave an empty alternative, which matches without
    // any name. The lines are not escaped, so they are read as pattern syntax.
    return ColourLineChecks(std::move(common_words), replace_all(trim(famous), "\n", "|"));
}

ColourLineChecks::ColourLineChecks(Words common_words, std::string_view famous_names)
    : common_words_(std::move(common_words)), famous_name_(fmt::format(R"((?i)\b(?:{})\b)", famous_names)) {}

Result<std::string> ColourLineChecks::check_colour_line(std::string_view reply, std::string_view facts,
                                                        const KnownToTheBooth& known) const {
    const std::string_view line = spoken_part(reply);
    TRY(check_shape(line));
    TRY(check_numbers(line, facts));
    TRY(check_words(line, facts));
    TRY(check_spelled_numbers(line, facts));
    TRY(check_story(line, facts));
    // The figures have been compared with the facts by now, so they are taken out first. Otherwise
    // the guard would refuse even a true "1.5 seconds behind" as an invented fact.
    if (const auto passed = hallucination_guard(trim(patterns().number.replace(line, "")), known); !passed)
        return fail("colour line rejected by the guard: {}", passed.error().text);
    return std::string(line);
}

Result<> ColourLineChecks::hallucination_guard(std::string_view text, const KnownToTheBooth& known) const {
    if (text.empty()) return fail("EmptyResponse");
    TRY(check_car_numbers(text, known.cars));
    const Words names = names_in(known);
    // Names and common words count alike: either one lets a word stand as the subject, object or
    // owner of a claim.
    const auto is_known = [&](const std::string& folded) {
        return names.contains(folded) || common_words_.contains(folded);
    };
    // A famous name is refused wherever it stands, unless it is known or a place. The check of
    // claims below sees a name only next to certain words.
    for (const auto& name : TRY(famous_name_.checked_matches(text))) {
        // "through the Senna": a corner that is called after a driver
        const bool is_a_place = !patterns().place_lead_in.matches(name.before).empty();
        if (!is_known(fold_name_text(name[0])) && !is_a_place) return rejected("UnknownSurname", name[0]);
    }
    TRY(check_name_claims(text, is_known));
    return check_invented_facts(text);
}

}
