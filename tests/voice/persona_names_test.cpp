/*
 * Checks that a voice id and a language lead to a fixed first name, and that the lists behind them
 * hold names a voice can speak and a listener can tell apart.
 */
#include "voice/persona_names.h"

#include "has_pattern.h"

#include <gmock/gmock.h>

namespace voice {
namespace {

TEST(PersonaNames, every_voice_has_one_in_the_users_language) {
    // Letter case does not matter in the voice, but it does in the language: "m3" has a name, "EN"
    // has none. In "Mf2" the f decides, though an M stands before it. An id without a number still
    // gets a name.
    const struct {
        std::string_view voice, language;
        std::optional<std::string> name;
    } cases[] = {
        {"M13", "en", "Tev"},    {"M1", "en", "James"},     {"M45", "en", "Alfie"},
        {"F12", "en", "Amelia"}, {"F5", "en", "Charlotte"}, {"M1", "it", "Marco"},
        {"F45", "ja", "Yuka"},   {"m3", "en", "George"},    {"Mf2", "en", "Olivia"},
        {"M21", "en", "Edward"}, {"M6", "en", "Charlie"},   {"M123", "en", "William"},
        {"F", "en", "Sophie"},   {"M13", "xx", {}},         {"M13", "EN", {}},
    };
    for (const auto& [voice, language, name] : cases)
        EXPECT_EQ(voice_persona_name(voice, language), name) << voice << " " << language;
    EXPECT_TRUE(voice_persona_name("", "en"));
}

// The voices speak them: letters only, and nobody is called like somebody else.
TEST(PersonaNames, of_all_languages_can_be_told_apart) {
    for (const char* language :
         {"en", "de", "fr", "it", "es", "pt", "nl", "sv", "da", "fi", "et", "lt", "lv", "pl", "cs", "sk",
          "sl", "hr", "hu", "ro", "bg", "ru", "uk", "el", "tr", "ar", "hi", "id", "vi", "ja", "ko"}) {
        const PersonaNames* names = persona_names_for_language(language);
        ASSERT_TRUE(names) << language;
        // Copies the lists, since sorting is needed to bring equal names together. Men's and
        // women's names are not compared with each other.
        for (auto list : {names->male, names->female}) {
            // Scripts without upper and lower case can't match, so Arabic, Hindi and Japanese
            // names must be spelled in one that has them.
            EXPECT_THAT(list, testing::Each(HasPattern("^\\p{Lu}\\p{Ll}+$"))) << language;
            std::ranges::sort(list);
            EXPECT_EQ(std::ranges::adjacent_find(list), list.end()) << language;
        }
    }
}

}
}
