/*
 * Checks that advice stored as a finished sentence can be read again in another language or in
 * other units. The sentences are made with `Texts` itself, so they match its wording, and are then
 * given to the two functions that turn them into what the driver reads now.
 */
#include "database/setups/advice.h"

#include "base/texts.h"

#include <gtest/gtest.h>

using database::advice_in_imperial_units;
using database::advice_in_todays_language;

namespace {

TEST(Advice, of_another_day_is_read_in_todays_language) {
    Texts texts(1);
    // The side is itself translated before it goes into the sentence, so reading it in another
    // language means replacing that word too, not just the words around it.
    const auto in = [&](const char* language, const char* key, const char* side) {
        return texts.translate_in(
            language, key,
            {{"side", texts.translate_in(language, side)}, {"diff", "9"}, {"hot", "98.5"}, {"cold", "89.5"}});
    };
    const char *const key = "setup.desc.tire_hot_side", *const side = "setup.side.left";
    const std::string english = in("en-us", key, side), german = in("de", key, side),
                      hindi = in("hi", key, side);
    EXPECT_EQ(advice_in_todays_language(texts, english), english);
    EXPECT_EQ(advice_in_todays_language(texts, german), english);
    texts.set_language("hi");
    EXPECT_EQ(advice_in_todays_language(texts, english), hindi);
    const auto once = [&](const char* language) {
        return texts.translate_in(language, "setup.desc.abs_can_lower_one", {{"level", "3"}});
    };
    EXPECT_EQ(advice_in_todays_language(texts, once("fr")), once("hi"));
    // What matches no known sentence comes back unchanged, the empty text included.
    for (const char* strange : {"", "20 times a lap.", "The left tires once had other words."})
        EXPECT_EQ(advice_in_todays_language(texts, strange), strange);
}

TEST(Advice, is_stored_in_metric_units_and_read_in_the_drivers) {
    Texts texts(1);
    texts.set_imperial(true);
    // The text is metric although imperial units are set; only reading converts it. 300 m are 328
    // yards, shown as 330, and 250 km/h are 155.3 mph, shown as 155.
    const std::string stored = texts.translate("setup.desc.drag_limited", {{"m", "300"}, {"kmh", "250"}});
    EXPECT_EQ(stored, "The car stops gaining speed 300 meters before the end of the straight, at 250 km/h.");
    EXPECT_EQ(advice_in_imperial_units(texts, stored),
              "The car stops gaining speed 330 yards before the end of the straight, at 155 mph.");
    texts.set_language("de");
    // Language first, then units: the conversion has to work on the German sentence as well.
    const std::string german = advice_in_imperial_units(texts, advice_in_todays_language(texts, stored));
    EXPECT_TRUE(german.find("330 Yards") != german.npos && german.find("155 mph") != german.npos) << german;
}

}
