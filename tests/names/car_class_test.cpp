/*
 * Checks how a car's class is found from the game, the car's name and the class that the game
 * tells, and which cars may lack wings. The second question takes the class that the name alone
 * gives, together with the name itself.
 */
#include "names/car_class.h"

#include <gtest/gtest.h>

using namespace names;

using enum names::CarClass;
using names::GameKind;

TEST(CarClass, is_read_from_the_class_or_the_car) {
    // A class that says something beats the name, so a 911 GT3 R entered as "GT4" is gt4, while
    // "Pro" says nothing and leaves it to the name. The Dallara in Forza goes the other way and
    // stays a formula car. Names are close to each other: gt3_r is a race car and gt3, gt3_rs is
    // unknown.
    const struct {
        GameKind game;
        const char *car, *class_name;
        names::CarClass expected;
    } cars[] = {
        {GameKind::ACC, "Porsche 911 GT3 R", "Pro", gt3},
        {GameKind::ACC, "Porsche 911 GT3 R", "GT4", gt4},
        {GameKind::ACC, "porsche_991ii_gt3_cup", "Silver Cup", cup},
        {GameKind::ACC, "bentley_continental", "", gt3},
        {GameKind::Forza, "Dallara F317", "GT4", formula},
        {GameKind::AC, "Ferrari F2004", "", formula},
        {GameKind::AC, "ks_ferrari_sf15t", "", formula},
        {GameKind::AC, "lotus_49", "", unknown},
        {GameKind::AMS2, "McLaren MP4/12", "F-V10_Gen1", formula},
        {GameKind::RaceRoom, "Audi R8 LMS", "GTR 3", gt3},
        {GameKind::LMU, "Toyota GR010 Hybrid", "Hypercar", hypercar},
        {GameKind::LMU, "Oreca 07", "LMP2", lmp2},
        {GameKind::AMS2, "Opala 1979", "Stock Car V8", stock_car},
        {GameKind::AMS2, "Ultima GTR", "", unknown},
        {GameKind::AC, "ks_ford_gt40", "", unknown},
        {GameKind::AC, "ks_porsche_911_gt3_rs", "", unknown},
        {GameKind::AC, "ks_porsche_911_gt3_r_2016", "", gt3},
        {GameKind::F1, "Racing Bulls", "", formula},
    };
    for (const auto& [game, car, class_name, expected] : cars)
        EXPECT_EQ(names::car_class(game, car, class_name), expected) << car << ", " << class_name;
}

TEST(CarClass, tells_of_wings) {
    for (const char* car : {"ks_mazda_mx5_cup", "Renault Clio Cup", "Ginetta G40 Cup", "Formula Vee",
                            "ks_ford_gt40", "ks_porsche_911_gt3_rs"})
        EXPECT_TRUE(may_lack_wings(car_class_from_car_name(car), car)) << car;
    for (const char* car : {"Porsche 911 GT3 Cup 4.0", "ferrari_488_challenge_evo", "Formula Ultimate Gen2",
                            "ks_porsche_911_gt3_r_2016"})
        EXPECT_FALSE(may_lack_wings(car_class_from_car_name(car), car)) << car;
}
