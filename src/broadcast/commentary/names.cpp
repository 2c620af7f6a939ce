/*
 * Decides what a car is called on air and prepares names for comparison. Raw names are first
 * cleaned to something that can be said, then joined with or replaced by the car's number, as the
 * naming setting asks. For a job, events first get the spelling of the entry list, then their
 * names are overwritten with labels; the other order would put the plain names back. Folding and
 * tokens serve comparison only and never go on air.
 */
#include "broadcast/commentary/names.h"

#include "base/numbers.h"
#include "base/pattern.h"
#include "base/text.h"
#include "base/unicode.h"
#include "voice/text/number_words.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <map>

namespace commentary {
namespace {

// Wants two letters in a row: "Al" will do, "A 1 B" will not.
bool has_a_word(std::string_view text) {
    std::size_t letters = 0;
    for (const char32_t character : code_points(text)) {
        letters = is_unicode_letter(character) ? letters + 1 : 0;
        if (letters == 2) return true;
    }
    return false;
}

bool has_ascii_letter(std::string_view text) {
    return std::ranges::any_of(text, [](char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); });
}

// Spaces and one leading plus are dropped, and each leading zero is said: "007" gives "car zero
// zero seven". The last digit is left out of that loop, so "0" is not said twice. Text that yields
// no 16-bit number gives an empty phrase, which callers take as having no number.
std::string number_phrase(std::string_view car_number) {
    std::string_view digits = trim(car_number);
    if (digits.starts_with('+')) digits.remove_prefix(1);
    const auto number = number_from<std::uint16_t>(digits);
    if (!number) return "";
    // 007 and 7 may be in one race.
    std::string phrase = "car ";
    for (std::size_t i = 0; i + 1 < digits.size() && digits[i] == '0'; ++i) phrase += "zero ";
    return phrase + voice::english_number_words(*number);
}

// Two of one name are told apart by their numbers.
settings::CarNaming naming_of(bool shares_name, settings::CarNaming naming) {
    return shares_name && naming == settings::CarNaming::names ? settings::CarNaming::both : naming;
}

// A number of blanks alone counts as missing.
std::string_view first_filled(std::string_view a, std::string_view b) { return trim(a).empty() ? b : a; }

// What each car of one job is called
class Labels {
public:
    // Keeps a reference to the list and a pointer to the look, so both must outlive the labels.
    // The list must keep the drivers' own names, as sharing and numbers are looked up by them.
    Labels(const CarList& cars, const FieldLook* latest, settings::CarNaming naming)
        : cars_(cars), latest_(latest), naming_(naming) {}

    void put(std::string& driver, std::optional<std::uint16_t> car, std::string_view own_number = {}) const {
        // Naming and number are both worked out from the old name before it is overwritten.
        // Labelling twice would look up the label instead of the name.
        driver = driver_reference(naming_of(shares_name(driver), naming_), driver,
                                  first_filled(own_number, number_of(driver, car)));
    }
    void put(CarEntry& entry) const { put(entry.driver, entry.car, entry.car_number); }
    void put(GridEntry& entry) const { put(entry.driver, entry.car, entry.car_number); }
    template <class Entry>
    void put(std::optional<Entry>& entry) const {
        if (entry) put(*entry);
    }
    template <class Entry>
    void put(std::vector<Entry>& entries) const {
        for (Entry& entry : entries) put(entry);
    }
    // The passed driver comes without a car, so it is worked out from the order and handed on;
    // this tells apart two drivers of one name.
    void put(Overtake& overtake) const {
        put(overtake.driver, overtake.car);
        if (overtake.passed) put(*overtake.passed, passed_by(overtake));
    }

private:
    // Compares exact spelling, which is why events are spelled as listed beforehand. Without an
    // entry list nobody shares a name.
    [[nodiscard]] bool shares_name(const std::string& driver) const {
        return cars_ && std::ranges::count(*cars_, driver, &CarEntry::driver) > 1;
    }

    // Events tell only his name. In the race's order he is the next one.
    [[nodiscard]] std::optional<std::uint16_t> passed_by(const Overtake& overtake) const {
        // Places count from 1 and the list from 0, so a car now third (to = 3) finds the fourth at
        // index 3. After a move to the last place of the list there is none behind.
        if (!cars_ || overtake.to >= cars_->size()) return std::nullopt;
        const CarEntry& next = (*cars_)[overtake.to];
        return next.driver == overtake.passed ? std::optional(next.car) : std::nullopt;
    }

    // Asks the entry list by car first, then the latest look by car, then the look by name. The
    // view returned points into one of these, not into a copy.
    [[nodiscard]] std::string_view number_of(const std::string& driver,
                                             std::optional<std::uint16_t> car) const {
        if (car && cars_) {
            const auto listed = std::ranges::find(*cars_, *car, &CarEntry::car);
            if (listed != cars_->end() && !trim(listed->car_number).empty()) return listed->car_number;
        }
        if (!latest_ || (!car && shares_name(driver))) return {};  // whose would it be?
        const auto& rows = latest_->cars;
        auto row = car ? std::ranges::find(rows, *car, &StandingsEntry::car_id) : rows.end();
        if (row == rows.end()) row = std::ranges::find(rows, driver, &StandingsEntry::name);
        return row == rows.end() ? std::string_view() : row->car_number;
    }

    const CarList& cars_;
    const FieldLook* latest_;
    settings::CarNaming naming_;
};

}

std::string spoken_driver_name(std::string_view name) {
    // Control characters, direction marks, what no font has
    static const Pattern unspeakable(R"([\p{C}&&\S]+)");
    // Whitespace control characters such as tabs survive the pattern, so that they still part
    // words; the join then leaves single spaces between them.
    const std::string spoken =
        fmt::to_string(fmt::join(words(unspeakable.replace(repair_utf8(name), "")), " "));
    // Trimmed again, as the cut at 64 characters may fall right after a space.
    const std::string_view cut = trim(first_characters(spoken, 64));
    return std::string(has_a_word(cut) ? cut : nameless_car);
}

// For "Ann Lee" with number 7, names gives "Ann Lee", both gives "car seven, Ann Lee", and
// otherwise it is "car seven". A name without an ASCII letter gives way to the number under any
// setting. With no number the cleaned name stays, whatever its script.
std::string driver_reference(settings::CarNaming naming, std::string_view name, std::string_view car_number) {
    std::string spoken = spoken_driver_name(name);
    const std::string number = number_phrase(car_number);
    // The English voice cannot read a name in another script.
    const bool has_name = spoken != nameless_car && has_ascii_letter(name);
    if (number.empty() || (naming == settings::CarNaming::names && has_name)) return spoken;
    return naming == settings::CarNaming::both && has_name ? number + ", " + spoken : number;
}

// Here the row itself says whether its name is shared, so no entry list is needed.
std::string standings_driver_reference(const StandingsEntry& car, settings::CarNaming naming) {
    return driver_reference(naming_of(car.shares_name, naming), car.name, car.car_number);
}

// Returns a pointer into the look, good only as long as its cars stay unchanged, or null when no
// car on track holds the place.
const StandingsEntry* find_standings_row_by_position(const FieldLook& look, std::uint16_t position) {
    const auto found = std::ranges::find_if(
        look.cars, [&](const StandingsEntry& car) { return car.race_position == position && car.on_track; });
    return found == look.cars.end() ? nullptr : &*found;
}

// Matches by car, never by name. A car that is not listed, or is listed without a name, keeps the
// event's spelling.
void spell_drivers_as_listed(CommentaryJob& job) {
    if (!job.cars) return;
    const auto spell = [&](auto& event) {
        const auto listed = std::ranges::find(*job.cars, event.car, &CarEntry::car);
        if (listed != job.cars->end() && !listed->driver.empty()) event.driver = listed->driver;
    };
    std::visit(
        [&](auto& event) {
            // Checked at compile time for each kind of event, so a kind without these fields is
            // passed over. A new kind is covered once it uses the same field names.
            if constexpr (requires { event.driver; }) spell(event);
            if constexpr (requires { event.overtakes; }) std::ranges::for_each(event.overtakes, spell);
        },
        job.what);
}

// Works on its own copy of the job. Only the event is relabelled; the entry list keeps the own
// names, which the lookups need to the end.
CommentaryJob label_job_drivers(CommentaryJob job, const FieldLook* latest, settings::CarNaming naming) {
    const Labels labels(job.cars, latest, naming);
    std::visit(
        [&]<class Event>(Event& event) {
            // Overtakes go first, as they have a driver too and the general branch would leave out
            // the one passed.
            if constexpr (std::is_same_v<Event, Overtake>) {
                labels.put(event);
            } else if constexpr (requires { event.driver; }) {
                labels.put(event.driver, event.car);
            }
            // No car is known for the other driver, so his number is found by name, and not at all
            // if two share it.
            if constexpr (requires { event.other; })
                if (event.other) labels.put(*event.other, std::nullopt);
            if constexpr (requires { event.overtakes; }) labels.put(event.overtakes);
            if constexpr (requires { event.pole; }) labels.put(event.pole), labels.put(event.front_row);
            if constexpr (requires { event.classification; })
                labels.put(event.classification), labels.put(event.winner), labels.put(event.fastest_lap),
                    labels.put(event.retired);
            if constexpr (requires { event.finishers; }) labels.put(event.finishers);
            if constexpr (requires { event.grid; }) labels.put(event.grid);
        },
        job.what);
    return job;
}

std::string fold_name_text(std::string_view text) {
    static const auto letters = [] {
        // The keys are views into string literals, which last as long as the program.
        std::map<std::string_view, char, std::less<>> folded;
        const auto fold = [&](std::string_view from, char to) {
            for (; !from.empty(); from.remove_prefix(first_characters(from, 1).size()))
                folded[first_characters(from, 1)] = to;
        };
        fold("àáâãäåāăą", 'a');
        fold("çćĉċč", 'c');
        fold("ďđ", 'd');
        fold("èéêëēĕėęě", 'e');
        fold("ĝğġģ", 'g');
        fold("ìíîïĩīĭį", 'i');
        fold("ķ", 'k');
        fold("ĺļľŀł", 'l');
        fold("ñńņň", 'n');
        fold("òóôõöøōŏő", 'o');
        fold("ŕŗř", 'r');
        fold("śŝşšș", 's');
        fold("ţťŧț", 't');
        fold("ùúûüũūŭůűų", 'u');
        fold("ýÿŷ", 'y');
        fold("źżž", 'z');
        fold("\u2010\u2011", '-');
        fold("\u2019", '\'');
        return folded;
    }();
    // Letters written as a base letter plus a combining accent lose the accent here; those that
    // are one character go through the table. Lowering comes first because the table has small
    // letters only. "Müller" gives "muller" either way.
    static const Pattern accents(R"([\x{300}-\x{36F}]+)");
    const std::string lowered = accents.replace(lower(repair_utf8(text)), "");
    std::string folded;
    for (std::string_view rest = lowered; !rest.empty();) {
        const std::string_view letter = first_characters(rest, 1);
        const auto found = letters.find(letter);
        // A character the table does not know is kept as it is.
        found == letters.end() ? folded.append(letter) : folded.append(1, found->second);
        rest.remove_prefix(letter.size());
    }
    return folded;
}

// "Ann Smith-Jones" adds "ann", "smith", "jones" and "smith-jones". Tokens already in the set
// stay, so several names can be gathered in one.
void add_name_tokens(std::set<std::string, std::less<>>& tokens, std::string_view name) {
    static const Pattern word(R"([\p{L}\p{M}]+(?:['’\-‐‑][\p{L}\p{M}]+)*)");
    const std::string readable = repair_utf8(name);
    // The last word goes in as written, with digits and signs the pattern would leave out: "Lee2"
    // adds "lee2" here and "lee" below.
    if (const auto parts = words(readable); !parts.empty()) tokens.insert(fold_name_text(parts.back()));
    for (const Pattern::Match& match : word.matches(readable)) {
        const std::string folded = fold_name_text(match[0]);
        // Split after folding, which has turned the other hyphens into '-'. Apostrophes do not
        // split: "O'Neil" stays one token.
        for (const std::string_view part : split(folded, '-')) tokens.emplace(part);
        tokens.insert(folded);
    }
}

}
