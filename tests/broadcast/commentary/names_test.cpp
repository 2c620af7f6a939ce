/*
 * Checks how names and numbers become words that a voice can speak: a raw name is made fit, a car
 * is called by its name, its number or both, and two drivers of one name are told apart by their
 * numbers. The last two tests cover the comparing of names without accents and the English words
 * for places and gaps.
 */
#include "broadcast/commentary/names.h"

#include "broadcast/commentary/lines/english.h"
#include "broadcast/commentary/made_up_field.h"

#include <gmock/gmock.h>

namespace commentary {
namespace {

using settings::CarNaming;

TEST(Names, are_made_fit_to_be_spoken) {
    // The flag may stay behind a name but makes no name by itself, so "the car" is said instead. A
    // long name is cut to 64 characters.
    const std::vector<std::pair<std::string, std::string>> cases{
        {"\tAnn \u00A0 Lee\n", "Ann Lee"},
        {"Ann\u200E\u202E Lee\x01", "Ann Lee"},  // direction marks
        {"J. R. 4", "the car"},
        {"", "the car"},
        {"\xF0\x9F\x8F\x81 \xFF", "the car"},
        {"Bj\xC3\xB6rn \xF0\x9F\x8F\x81", "Björn 🏁"},
        {std::string(500, 'x'), std::string(64, 'x')},
        {"Иван", "Иван"},
    };
    for (const auto& [raw, spoken] : cases) EXPECT_EQ(spoken_driver_name(raw), spoken) << raw;
}

TEST(Names, refer_to_a_car_as_the_settings_say) {
    struct Case {
        CarNaming naming;
        std::string name, number, expected;
    };
    // With a zero in front the digits are read one by one, so that 007 and 7 stay two cars. 7A and
    // 70000 give no spoken number, and the name takes its place.
    const std::vector<Case> cases{
        {CarNaming::names, "Ann", "7", "Ann"},
        {CarNaming::numbers, "Ann", " 7 ", "car seven"},
        {CarNaming::numbers, "Ann", "007", "car zero zero seven"},  // not the one with a 7
        {CarNaming::numbers, "Ann", "00", "car zero zero"},
        {CarNaming::numbers, "Ann", "7A", "Ann"},
        {CarNaming::both, "Ann", "+21", "car twenty one, Ann"},
        {CarNaming::both, "Ann", "70000", "Ann"},
        {CarNaming::both, "A1", "7", "car seven"},     // no name that could be added
        {CarNaming::names, "Иван", "7", "car seven"},  // an English voice cannot say it
        {CarNaming::names, "Иван", "", "Иван"},
        {CarNaming::numbers, "", "", "the car"},
    };
    for (const Case& each : cases)
        EXPECT_EQ(driver_reference(each.naming, each.name, each.number), each.expected)
            << each.name << each.number;
}

TEST(Names, that_two_drivers_share_come_with_their_numbers) {
    const std::vector<CarEntry> order{{"5", "Bea", 1}, {"43", "Ann", 7}, {"13", "Ann", 3}};
    // Labels the drivers of one call against the order that the job carries. The second argument
    // is null, so that order has to tell the two called Ann apart.
    const auto on_air = [&](Happening what, CarNaming naming = CarNaming::names) {
        const CommentaryJob job{.what = std::move(what),
                                .cars = std::make_shared<const std::vector<CarEntry>>(order)};
        return label_job_drivers(job, nullptr, naming).what;
    };
    EXPECT_EQ(std::get<Finisher>(on_air(Finisher{"Ann", 3, 3})).driver, "car thirteen, Ann");
    EXPECT_EQ(std::get<Finisher>(on_air(Finisher{"Bea", 1, 1})).driver, "Bea");
    // The call gives no id for the passed car: the Ann who is second in the order, where Bea came
    // from, has number 43.
    EXPECT_EQ(std::get<Overtake>(on_air(Overtake{"Bea", "Ann", 1, 2, 1})).passed, "car forty three, Ann");
    const auto contact = on_air(Accident{.driver = "Bea", .other = "Ann", .car = 1}, CarNaming::numbers);
    EXPECT_EQ(std::get<Accident>(contact).other, "Ann") << "which of the two is not told";

    overlays::Field field = cars_in_order({0, 1, 2});
    field.cars[2].name = field.cars[0].name;
    field.cars[2].car_number = "13";
    FieldLooks looks;
    looks.record_field_look(0, field);
    const auto& cars = looks.latest()->cars;
    EXPECT_EQ(standings_driver_reference(cars[2], CarNaming::names), "car thirteen, DriverA");
    EXPECT_EQ(standings_driver_reference(cars[1], CarNaming::names), "DriverB");
}

TEST(Names, are_compared_without_accents) {
    EXPECT_EQ(fold_name_text("\u00C9lise O\u2019Łuş\u0301ß"), "elise o'lusß");
    std::set<std::string, std::less<>> tokens;
    // The name with a hyphen goes in whole and in its parts, so that either spelling can match.
    add_name_tokens(tokens, "J\u00FCrgen de Saint\u2011Just 7");
    EXPECT_THAT(tokens, testing::ElementsAre("7", "de", "jurgen", "just", "saint", "saint-just"));
}

TEST(English, says_places_and_gaps) {
    // 0 and 100 have no words here and come out as P with the digits.
    const std::vector<std::pair<std::uint16_t, std::string>> ordinals{
        {1, "first"},      {12, "twelfth"},      {19, "nineteenth"}, {20, "twentieth"}, {21, "twenty-first"},
        {90, "ninetieth"}, {99, "ninety-ninth"}, {0, "P0"},          {100, "P100"}};
    for (const auto& [place, words] : ordinals) EXPECT_EQ(english_ordinal_words(place), words);
    EXPECT_EQ(place_count_words(1), "one place");
    EXPECT_EQ(place_count_words(0), "zero places");
    EXPECT_EQ(place_count_words(12), "12 places");
    EXPECT_EQ(gap_seconds_text(10'049), "10.0");
    EXPECT_EQ(gap_seconds_text(-500), "-0.5");
    EXPECT_EQ(join_with_and({"A", "B", "C"}), "A, B and C");
}

}
}
