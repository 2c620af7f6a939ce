#include "driving/standings/rival_name.h"

#include <gtest/gtest.h>

namespace {

TEST(RivalName, is_spoken_whole) {
    const std::pair<const char*, const char*> cases[] = {{"Felipe Massa", "Felipe Massa"},
                                                         {"Chloé Bergström", "Chloé Bergström"},
                                                         {"Rubens Barrichello", "Barrichello"},
                                                         {"Evil-Noodle_[NRT]", "Evil-Noodle"},
                                                         {"Loz Archer_[SRGP]", "Archer"}};
    for (const auto& [name, spoken] : cases) EXPECT_EQ(driving::rival_name({.name = name}), spoken);
    EXPECT_EQ(driving::rival_name({.name = "Rubens Barrichello", .car_number = "27"}), "#27");
    EXPECT_EQ(driving::rival_name({.name = "Car 12"}), std::nullopt);
}

}
