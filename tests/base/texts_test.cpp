/*
 * Checks how spoken lines are chosen and filled in, first on a small catalog and then on the
 * built-in ones. A Texts takes a seed and catalogs of language, key and wordings. translate looks
 * up the key, takes a singular or zero wording where the count asks for one, falls back to
 * English, fills in the values and avoids the wording said last. The tests on the built-in texts
 * walk through the languages and compare their lines with English or with rules for length and
 * repetition, so a new line needs its counterpart in the other languages.
 */
#include "base/texts.h"

#include "base/assets.h"
#include "base/log.h"
#include "base/sentences.h"
#include "base/text.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <set>

namespace {

// The German part has gaps that show when English steps in: an empty list for gap, no greeting and
// no fuel.left_one.
Texts small_catalog(std::uint64_t seed = 1) {
    return Texts(seed, {{"en-us",
                         {{"fuel.left", {"{n} laps of fuel."}},
                          {"fuel.left_one", {"One lap of fuel."}},
                          {"fuel.left_none", {"Less than a lap of fuel."}},
                          {"gap", {"P{n}, {gap} behind."}},
                          {"gap_one", {"P{n}, one second behind."}},
                          {"greeting", {"Hello.", "Hi.", "Good day."}},
                          {"loop.exit", {"Run {side}, {gear} gear."}},
                          {"loop.frag.gear_3", {"third"}},
                          {"loop.side.left", {"left"}}}},
                        {"de",
                         {{"gap", {}},
                          {"fuel.left", {"Sprit für {n} Runden."}},
                          {"loop.exit", {"Nach {side}, im {gear} Gang."}},
                          {"exit_spin_gear", {"Im {gear} Gang."}},
                          {"loop.frag.gear_3", {"dritten"}},
                          {"loop.side.left", {"links"}}}}});
}

TEST(Texts, fills_in_values_and_falls_back_to_english) {
    const LogCapture log;
    const Texts texts = small_catalog();
    // n = 1 picks fuel.left_one and n = 0 fuel.left_none, but for gap the gap is counted. German
    // lacks fuel.left_one, so the whole line is English. A side or gear is itself looked up: 3
    // goes through loop.frag.gear_3 to "third", while 11 has no such entry and stays a number. A
    // placeholder without a value remains in the text.
    const struct {
        std::string_view language, key;
        NamedValues values;
        std::string_view said;
    } cases[] = {
        {"en-us", "fuel.left", {{"n", "3"}}, "3 laps of fuel."},
        {"en-us", "fuel.left", {{"n", "1"}}, "One lap of fuel."},
        {"en-us", "fuel.left", {{"n", "0"}}, "Less than a lap of fuel."},
        {"de", "fuel.left", {{"n", "3"}}, "Sprit für 3 Runden."},
        {"de", "fuel.left", {{"n", "1"}}, "One lap of fuel."},
        {"en-us",
         "gap",
         {{"n", "1"}, {"gap", "2 s"}},
         "P1, 2 s behind."},  // the position is not what is counted
        {"en-us", "gap", {{"n", "4"}, {"gap", "1"}}, "P4, one second behind."},
        {"de", "gap", {{"n", "{gap}"}}, "P{gap}, {gap} behind."},
        {"en-us", "loop.exit", {{"side", "left"}, {"gear", "3"}}, "Run left, third gear."},
        {"de", "loop.exit", {{"side", "left"}, {"gear", "3"}}, "Nach links, im dritten Gang."},
        {"de", "exit_spin_gear", {{"gear", "3"}}, "Im dritten Gang."},
        {"de", "exit_spin_gear", {{"gear", "11"}}, "Im 11 Gang."},
        {"xx", "no.such.key", {}, "no.such.key"},
    };
    for (const auto& [language, key, values, said] : cases)
        EXPECT_EQ(texts.translate_in(language, key, values), said) << language << ' ' << key;
    // Falling back to English is not logged, only a key that English lacks too.
    EXPECT_EQ(log.text(), "INFO [i18n] missing key 'no.such.key' for lang 'xx'\n");
    // A brace that never closes is plain text, even if there is a value of that name.
    EXPECT_EQ(Texts(1, {{"en-us", {{"a", {"{x} {open"}}}}}).translate("a", {{"open", "y"}}), "{x} {open");
}

TEST(Texts, speaks_the_language_that_is_set) {
    Texts texts = small_catalog();
    EXPECT_EQ(texts.translate("fuel.left", {{"n", "2"}}), "2 laps of fuel.");
    texts.set_language("de");
    EXPECT_EQ(texts.translate("fuel.left", {{"n", "2"}}), "Sprit für 2 Runden.");
}

TEST(Texts, say_a_driver_with_imperial_units_what_his_pages_show) {
    Texts texts(1);
    texts.set_imperial(true);
    // 60 degrees become 60 times 1.8 plus 32 = 140, but a difference of 10 becomes 18, without the
    // 32. Fuel to add is rounded up, as 39 liters are 10.3 gallons, while a rate keeps two digits:
    // 3.0 liters are 0.79. 300 meters are 328 yards, said as 330. The energy rate is a percentage
    // and fuel_add_mfd stays in liters, so both keep their figures.
    const struct {
        std::string_view language, key;
        NamedValues values;
        std::string_view said;
    } cases[] = {
        {"en-us", "warmup.trans_cold", {{"temp", "60"}}, "Tires are getting cold, 140 degrees."},
        {"en-us",
         "risk.tire_hot",
         {{"wheel", "Front"}, {"deg", "10"}},
         "Front tire is 18 degrees hotter than the others."},
        {"en-us", "pitctx.entry_in", {{"m", "300"}}, " Pit entry in 330 yards."},
        {"en-us", "reason.fuel.less_than_lap", {{"rate", "3.0"}}, "A lap takes 0.79 gallons."},
        {"en-us",
         "fuel.post_sc_save",
         {{"save", "0.04"}},
         "Even after the safety car, save 0.011 gallons a lap."},
        {"en-us", "reason.fuel.energy_less_than_lap", {{"rate", "3.0"}}, "A lap takes 3.0 percent."},
        {"en-us", "voice.fuel_to_add", {{"liters", "39"}}, "Add 11 gallons at the stop."},
        {"en-us", "voice.fuel_to_add", {{"liters", "3"}}, "Add 1 gallon at the stop."},
        {"de", "pitctx.entry_in", {{"m", "300"}}, " Boxeneinfahrt in 330 Yards."},
        {"en-us",
         "diff.big_speed",
         {{"corner", "Turn 1"}, {"speed", "16"}, {"delta", "0.4"}},
         "0.4 off your best. In Turn 1 you were 10 mph slower."},
        {"en-us",
         "pitwin.fuel_add_mfd",
         {{"add", "38"}, {"mfd", "52"}},
         "Set 38 liters for the stop. It's set to 52 now."},
    };
    for (const auto& [language, key, values, said] : cases)
        EXPECT_EQ(texts.translate_in(language, key, values), said) << language << ' ' << key;
}

TEST(Texts, never_says_the_same_wording_twice_running_and_repeats_itself_with_the_same_seed) {
    // Equal seeds must give the same sequence, although each object remembers for itself what it
    // said last.
    const Texts texts = small_catalog(7), again = small_catalog(7);
    std::set<std::string> heard;
    std::string last;
    for (int i = 0; i < 100; ++i) {
        const std::string said = texts.translate("greeting");
        EXPECT_NE(said, last);
        EXPECT_EQ(said, again.translate("greeting"));
        heard.insert(last = said);
    }
    EXPECT_EQ(heard.size(), 3U);
    EXPECT_EQ(texts.variant_count("de", "greeting"), 3U);
    // The index wraps around: 4 with 3 wordings is 1, the second one. German has no greeting, so
    // the English ones are counted.
    EXPECT_EQ(texts.pick_variant("de", "greeting", 4), "Hi.");
}

using Names = std::set<std::string>;

// The names keep their braces: "P{n}, {gap} behind." gives {gap} and {n}. The set is sorted, which
// std::ranges::includes needs.
Names names_in(std::string_view text) {
    Names names;
    for (auto open = text.find('{'); open != std::string_view::npos; open = text.find('{', open + 1))
        names.emplace(text.substr(open, text.find('}', open) - open + 1));
    return names;
}

TEST(BuiltInTexts, say_in_every_language_what_english_says) {
    const LogCapture log;
    const TextCatalogs catalogs = built_in_texts();
    EXPECT_EQ(log.text(), "");
    ASSERT_TRUE(catalogs.contains("en-us"));
    EXPECT_FALSE(asset("texts/en-us"));
    const auto& english = catalogs.at("en-us");
    for (const auto& [language, texts] : catalogs) {
        for (const auto& [key, wordings] : english)
            EXPECT_TRUE(texts.contains(key)) << "assets/texts/" << language << ".json lacks " << key;
        for (const auto& [key, wordings] : texts) {
            SCOPED_TRACE(fmt::format("{} {}", language, key));
            ASSERT_FALSE(wordings.empty());
            // This stops the test, since english.at(key) below throws for a key that English
            // lacks.
            ASSERT_TRUE(english.contains(key));
            // English decides whether there is a singular: a language without it would change to English.
            EXPECT_TRUE(!english.contains(key + "_one") || texts.contains(key + "_one"));

            // in_any gathers what at least one English wording names, in_all what each of them
            // names. With "{a} {b}" and "{a}" a translation must name a, may name b and nothing
            // else.
            Names in_any, in_all = names_in(english.at(key).front());
            for (const std::string& text : english.at(key)) {
                const Names names = names_in(text);
                in_any.insert(names.begin(), names.end());
                std::erase_if(in_all, [&](const std::string& name) { return !names.contains(name); });
            }
            for (const std::string& text : wordings) {
                const Names names = names_in(text);
                const std::pair<std::string_view, bool> faults[] = {
                    {"is empty", trim(text).empty()},
                    {"has an odd brace", std::ranges::count(text, '{') != std::ranges::count(text, '}')},
                    {"names what nobody fills in", !std::ranges::includes(in_any, names)},
                    {"leaves out what English always says", !std::ranges::includes(names, in_all)},
                };
                for (const auto& [fault, found] : faults)
                    EXPECT_FALSE(found) << '"' << text << "\" " << fault;
            }
        }
    }
}

// Whoever adds a line with a figure in metric units is told that imperial_units.cpp needs its row.
TEST(BuiltInTexts, leave_no_metric_figure_to_a_driver_with_imperial_units) {
    Texts metric(1), imperial(1);
    imperial.set_imperial(true);
    const auto stays_metric = [](const std::string& key) {
        return key.starts_with("setup.") || key.starts_with("delta.") || key == "pitwin.fuel_add_mfd"
               || key == "voice.tire_pressures";
    };
    for (const auto& [language, texts] : built_in_texts())
        for (const auto& [key, wordings] : texts) {
            // No values are given, so the placeholders stay in the text and "} km/h" finds the
            // unit behind a figure. English decides for the other languages too.
            const auto english = metric.pick_variant("en-us", key, 0);
            const bool has_unit = std::ranges::any_of(
                std::initializer_list<std::string_view>{" degrees", " liters", " meters", "} km/h", "{kmh}"},
                [&](std::string_view unit) { return english.find(unit) != english.npos; });
            if (!has_unit || names_in(english).empty() || stays_metric(key)) continue;
            NamedValues values;
            for (const std::string& text : wordings)
                for (const std::string& name : names_in(text))
                    values.push_back({name.substr(1, name.size() - 2), "50"});
            // A fixed index compares the same wording in both units; translate would choose one by
            // itself.
            for (std::size_t i = 0; i < wordings.size(); ++i) {
                const std::string said = imperial.pick_variant(language, key, i, values);
                EXPECT_NE(said, metric.pick_variant(language, key, i, values)) << language << ' ' << key;
                // The catalog itself holds the language's words for the metric units. The space in
                // front ties a match to the start of a word.
                for (const std::string unit : {"unit.liters", "unit.meters", "unit.kmh"})
                    for (const std::string& word : texts.at(unit))
                        EXPECT_EQ(said.find(" " + word), said.npos) << language << ' ' << key << ": " << said;
            }
        }
}

// The line before a corner is left out rather than said in the same words as on the lap before.
TEST(BuiltInTexts, have_other_words_for_the_next_lap) {
    for (const auto& [language, texts] : built_in_texts())
        for (const auto& [key, wordings] : texts)
            if (key.starts_with("loop.action.") || key == "loop.call.apex_gear") {
                // A set counts a wording entered twice only once. translate can avoid the last
                // wording only if there is another.
                EXPECT_GE(std::set(wordings.begin(), wordings.end()).size(), 2U) << language << ' ' << key;
            }
}

// The queue reckons with 13 characters a second, and a line that is due at a corner has no more time.
TEST(BuiltInTexts, are_short_enough_before_a_corner) {
    constexpr std::size_t longest = 46;  // with the names of what is filled in
    for (const auto& [language, texts] : built_in_texts())
        for (const auto& [key, wordings] : texts)
            for (const std::string_view due : {"loop.action.", "loop.practice.", "loop.feel."})
                for (const std::string& text : wordings)
                    if (key.starts_with(due)) {
                        // 46 characters at 13 a second are about 3.5 seconds of speech.
                        EXPECT_LE(character_count(text), longest) << language << ' ' << key << ": " << text;
                    }
}

// On a straight the driver hears why, and behind it how it feels.
TEST(BuiltInTexts, do_not_say_a_reason_twice_in_one_breath) {
    constexpr std::string_view reason = "loop.why.";
    // Words are cut at the first full stop or comma, so "Grip," and "grip." are one word. The
    // pieces are views into small, which has to live as long as the loop.
    const auto words_of = [](const std::string& text) {
        const std::string small = lower(text);
        std::set<std::string> words;
        for (const std::string_view word : split(small, ' '))
            words.emplace(word.substr(0, word.find_first_of(".,")));
        return words;
    };
    for (const auto& [language, texts] : built_in_texts())
        for (const auto& [key, reasons] : texts) {
            if (!key.starts_with(reason)) continue;
            // loop.why.x is held against loop.feel.x; at throws if that key is missing.
            for (const std::string& why : reasons)
                for (const std::string& feeling : texts.at("loop.feel." + key.substr(reason.size()))) {
                    const auto told = words_of(why), then = words_of(feeling);
                    const auto again = std::ranges::count_if(
                        then, [&](const std::string& word) { return told.contains(word); });
                    // Measured by the feeling: of its 5 different words 3 may repeat, as 4 is not
                    // below 0.8 times 5.
                    EXPECT_LT(static_cast<double>(again), 0.8 * static_cast<double>(then.size()))
                        << language << ": " << why << ' ' << feeling;
                }
        }
}

TEST(Sentences, are_joined_and_capitalized) {
    // A full stop is added only where the text has no end mark, and the Hindi one counts as well.
    // The added sentence is trimmed but not capitalized, and behind an empty text it gets no
    // space.
    const std::tuple<std::string, std::string, std::string> joined[] = {
        {"Box now", " fuel is low. ", "Box now. fuel is low."},
        {"Box now!  ", "Go", "Box now! Go"},
        {"", " Go ", "Go"},
        {"ब्रेक गरम हैं।", "ठंडा करो।", "ब्रेक गरम हैं। ठंडा करो।"},
    };
    for (auto [text, sentence, whole] : joined) {
        append_sentence(text, sentence);
        EXPECT_EQ(text, whole);
    }
    // A capital comes at the start and after an end mark with a space. So the dots inside 0.4 and
    // e.g. do nothing, and laps stays small because its sentence begins with the 3.
    EXPECT_EQ(capitalize_sentences("...über 0.4 s. go! 3 laps? yes,e.g. now"),
              "...Über 0.4 s. Go! 3 laps? Yes,e.g. Now");
}

}
