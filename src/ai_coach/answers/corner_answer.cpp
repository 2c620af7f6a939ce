/*
 * Understands corners by their spoken names and words the advice on one corner. To find a corner,
 * the names of the numbered segments are expanded into spoken variants, the longest one heard in
 * the question is replaced with "turn" and the number, and the sentence is parsed again as a voice
 * command. The advice compares the usual pass with the best in three phases and speaks of the one
 * with the highest band. Names and questions meet in the form of normalize_for_matching, and the
 * two name lists are read from assets once, at first use.
 */
#include "ai_coach/answers/corner_answer.h"

#include "ai_coach/questions/phrases.h"
#include "base/assets.h"
#include "base/log.h"
#include "base/numbers.h"
#include "base/record/json.h"
#include "base/text.h"
#include "base/texts.h"
#include "coaching/segments/segment.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>

namespace ai_coach {
namespace {

using Speeds = SessionSummary::Speeds;

constexpr std::string_view fine = "voice.corner_ok", brake_later = "loop.practice.brake_later";

struct Phase {
    float Speeds::*speed;
    std::array<float, 3> bands;  // km/h off the best pass: above these it is minor, moderate, significant
    std::array<std::string_view, 3> too_fast, too_slow;
};

// Of equal bands the first is spoken of: who is slow at the apex still is behind it.
constexpr std::array phases{
    Phase{&Speeds::entry,
          {2, 5, 10},
          {"entry.minor_brake_harder", "entry.moderate_brake_harder", "entry.significant_brake_harder"},
          {"entry.minor_brake_softer", "entry.moderate_brake_softer", "entry.significant_brake_softer"}},
    Phase{&Speeds::apex,
          {1, 3, 6},
          {"apex.minor_underslowing", "apex.moderate_underslowing", "apex.significant_poorline"},
          {"apex.minor_overslowing", "apex.moderate_overslowing", "apex.significant_overslowing"}},
    Phase{&Speeds::exit,
          {2, 4, 8},
          {fine, "exit.moderate_aggressive", "exit.significant_poor_line"},
          {"exit.minor_late_throttle", "exit.moderate_timid", "exit.significant_late"}}};

struct Finding {
    std::size_t band = 0;
    std::string_view key = fine;
    float gap = 0;  // km/h, to either side
};

// Compares the usual speed with that of the best pass. An entry at 112 km/h against 104 is 8 too
// fast, above 2 and 5 but not 10: band 2 and "entry.moderate_brake_harder", if enough time was
// lost and both braked at about the same place.
Finding judge(const Phase& phase, const SessionSummary::Corner& passes) {
    constexpr float noticeable_s = 0.2F, noticeable_m = 3;
    const float faster = passes.usual.*phase.speed - passes.best.*phase.speed, gap = std::fabs(faster);
    // Written as a negation so that a gap that is not a number ends here, too.
    if (!(gap >= 1)) return {};
    const auto band =
        static_cast<std::size_t>(std::ranges::count_if(phase.bands, [&](float from) { return gap > from; }));
    // No two passes are the same, and only a poor exit costs its time behind the corner.
    const bool is_poor_exit = phase.speed == &Speeds::exit && faster < 0 && band > 1;
    // With 0.1 s lost, an exit 5 km/h too slow is still reported, but an entry 5 km/h too slow is
    // not.
    if (passes.lost < noticeable_s && !is_poor_exit) return {};
    // Where the best pass braked at another place, the pressure did not make the difference.
    if (phase.speed == &Speeds::entry) {
        // A best pass that braked more than 3 m earlier explains its lower entry speed by itself.
        // In the opposite case, an entry that is too slow, the advice is to brake later rather
        // than softer.
        if (faster > 0 && passes.best_braked_later < -noticeable_m) return {};
        if (faster < 0 && passes.best_braked_later > noticeable_m) return {band, brake_later, gap};
    }
    // A gap from 1 km/h up to the first limit is in band 0 but takes the first text; subtracting
    // from 0 would run past the array.
    std::string_view key = (faster > 0 ? phase.too_fast : phase.too_slow)[band > 0 ? band - 1 : 0];
    // Splits the moderate band, 3 to 6 km/h: 4 too slow keeps its text, 5 gets the other one.
    if (key == "apex.moderate_overslowing" && gap > 4.5F) key = "apex.moderate_tooslow";
    // An exit 3 km/h too fast is in band 1, but its text says that all is well. Band 0 keeps it
    // from being chosen over a finding that has something to say.
    return {key == fine ? 0 : band, key, gap};
}

// "les combes right": nobody says which of the two he means.
std::string without_part(const std::string& name, const Texts& texts) {
    for (const char* part : {"left", "right", "entry", "mid", "apex", "exit"}) {
        const std::string word =
            " " + normalize_for_matching(texts.translate(fmt::format("corner.part.{}", part)));
        if (name.ends_with(word)) return name.substr(0, name.size() - word.size());
    }
    return name;
}

// What people call the corner of this name or number: "Ascari" for "Variante Ascari", "the first corner"
std::vector<std::string> aliases_of(const std::string& corner) {
    using Aliases = std::map<std::string, std::vector<std::string>>;
    static const Aliases loaded = [] {
        const auto read = asset("questions/corner_aliases.json").and_then(from_json<Aliases>);
        if (!read) log_error("Failed to read the other names of corners: {}", read.error().text);
        Aliases all = read.value_or(Aliases{});
        for (auto& [name, others] : all)
            std::ranges::transform(others, others.begin(), normalize_for_matching);
        return all;
    }();
    // Only the aliases were normalized above; the keys must be in that form in the asset already.
    const auto found = loaded.find(corner);
    return found == loaded.end() ? std::vector<std::string>{} : found->second;
}

// "Cosa sbaglio alla Source?", "Je suis lent aux Combes": the article has melted into the word before it.
void add_with_melted_article(std::vector<std::string>& names) {
    constexpr std::pair<std::string_view, std::string_view> melted[] = {
        {"la ", "alla "}, {"la ", "nella "}, {"la ", "na "}, {"les ", "aux "}, {"les ", "alle "}};
    // The count is taken before the loop, as it appends to the list that it walks; the new forms
    // are not expanded again. "la source" adds "alla source", "nella source" and "na source".
    for (std::size_t i = 0, all = names.size(); i < all; ++i)
        for (const auto& [article, with_it] : melted)
            if (names[i].starts_with(article))
                names.push_back(std::string(with_it) + names[i].substr(article.size()));
}

// "Bus Stop 2" is also "bus stop two", and may be "the bus stop". Where the name is only the number, that is
// understood without it.
std::vector<std::string> names_of(const coaching::Segment& corner, const Texts& texts) {
    // Needs a corner with a number; both callers check for it.
    const std::string number = std::to_string(*corner.corner_number);
    std::string name = normalize_for_matching(corner.name);
    // Strips the number's own phrase in the driver's language and in English: "Turn 5 Ascari"
    // leaves "ascari", a bare "Turn 5" leaves nothing.
    for (const std::string& turn : {texts.translate("corner.turn_n", {{"n", number}}), "Turn " + number})
        if (const std::string only_number = normalize_for_matching(turn); name.starts_with(only_number))
            name = trim(name.substr(only_number.size()));
    if (name.empty()) return {};
    std::vector<std::string> names{name};
    // Without a blank, rfind gives npos, which is cut to the length; the last word is then empty
    // and no number is found.
    const std::size_t last = std::min(name.rfind(' '), name.size());
    if (const auto which = number_from<std::uint64_t>(name.substr(std::min(last + 1, name.size())))) {
        name.resize(last);
        std::ranges::move(spoken_with_number(name, *which), std::back_inserter(names));
        names.push_back(name);
    }
    const std::string whole = without_part(name, texts);
    names.push_back(whole);
    std::ranges::move(aliases_of(whole), std::back_inserter(names));
    // Last, so that the aliases get these forms as well.
    add_with_melted_article(names);
    return names;
}

// What other games call their corners, as it is spoken
const std::vector<std::string>& names_elsewhere() {
    static const std::vector<std::string> loaded = [] {
        const auto read = asset("questions/corner_names.json").and_then(from_json<std::vector<std::string>>);
        if (!read) log_error("Failed to read the names of corners: {}", read.error().text);
        std::vector<std::string> names = read.value_or(std::vector<std::string>{});
        std::ranges::transform(names, names.begin(), normalize_for_matching);
        add_with_melted_article(names);
        return names;
    }();
    return loaded;
}

bool may_name_a_corner(const VoiceCommand& question) {
    return question.kind == VoiceCommand::Kind::free_form || question.is_on_his_driving();
}

// `asked`: in the form for matching, with blanks around it
VoiceCommand with_number_for(const std::string& name, std::uint8_t number, const std::string& asked) {
    return match_voice_command(replace_all(asked, " " + name + " ", fmt::format(" turn {} ", number)));
}

}

VoiceCommand with_number_of_corner(const VoiceCommand& question, std::span<const coaching::Segment> corners,
                                   const Texts& texts) {
    if (!may_name_a_corner(question)) return question;
    // The blanks at both ends let a name match as whole words at the start and end of the
    // sentence, too.
    const std::string asked = " " + normalize_for_matching(question.words) + " ";
    std::string said;  // the longest: "les combes right" is not the left one
    std::uint8_t number = 0;
    const auto look_for = [&](const auto& names_of_one) {
        for (const coaching::Segment& corner : corners) {
            if (!corner.corner_number) continue;
            for (const std::string& name : names_of_one(corner)) {
                // Of names equally long the first corner keeps its place: "bus stop" belongs to
                // both "Bus Stop 1" and "Bus Stop 2" and gives the first in the list.
                if (name.size() <= said.size() || asked.find(" " + name + " ") == asked.npos) continue;
                said = name;
                number = *corner.corner_number;
            }
        }
    };
    look_for([&](const coaching::Segment& corner) { return names_of(corner, texts); });
    // "The first corner", but not "the first corner of Les Combes"
    if (said.empty())
        look_for([](const coaching::Segment& corner) {
            return aliases_of(std::to_string(*corner.corner_number));
        });
    if (said.empty()) return question;
    const VoiceCommand by_number = with_number_for(said, number, asked);
    // A sentence that does not become a corner question stays as it was asked.
    return by_number.kind == VoiceCommand::Kind::corner ? by_number : question;
}

bool asks_by_name_not_on_list(const VoiceCommand& question, std::span<const coaching::Segment> corners,
                              const Texts& texts) {
    const auto has_name = [&](const coaching::Segment& corner) {
        return corner.corner_number && !names_of(corner, texts).empty();
    };
    if (!may_name_a_corner(question) || corners.empty() || std::ranges::any_of(corners, has_name))
        return false;
    const std::string asked = " " + normalize_for_matching(question.words) + " ";
    return std::ranges::any_of(names_elsewhere(), [&](const std::string& name) {
        // The 1 stands for any corner: it only tests whether the sentence would be a question
        // about a corner.
        return asked.find(" " + name + " ") != asked.npos
               && with_number_for(name, 1, asked).kind == VoiceCommand::Kind::corner;
    });
}

std::string corner_answer(std::uint64_t number, const std::optional<SessionSummary::Corner>& passes,
                          const Texts& texts) {
    const NamedValue corner{"corner", texts.translate("corner.turn_n", {{"n", std::to_string(number)}})};
    if (!passes) return texts.translate("voice.no_corner_data", {corner});
    std::array<Finding, phases.size()> findings;
    std::ranges::transform(phases, findings.begin(),
                           [&](const Phase& phase) { return judge(phase, *passes); });
    // If every phase has band 0, the entry's finding is taken, which says that all is well unless
    // its small gap was worth a hint.
    const Finding worst = std::ranges::max(findings, {}, &Finding::band);

    const std::string gap = fmt::format("{:.0f}", worst.gap);
    const std::string gap_text = worst.gap >= 25 ? texts.translate("fmt.a_lot") : gap + " km/h";
    const auto speed = [](float kmh) { return fmt::format("{} km/h", saturated<std::uint32_t>(kmh)); };
    constexpr float boldest_m = 25;  // nobody dares more from one lap to the next
    // A best pass that braked 40 m later is thus told as 25.
    const float later_m = std::min(passes->best_braked_later, boldest_m);
    return texts.translate(worst.key, {corner,
                                       {"m", fmt::format("{:.0f}", later_m)},
                                       {"val", gap_text},
                                       {"speed", gap_text},
                                       {"diff", gap},
                                       {"cur", speed(passes->usual.apex)},
                                       {"opt", speed(passes->best.apex)},
                                       {"adv", ""}});
}

}
