/*
 * Checks that a stored corner is found again under today's name, from its number and the name it
 * had then.
 */
#include "coaching/practice/stored_lesson.h"

#include <gtest/gtest.h>

namespace coaching {
namespace {

TEST(StoredLesson, knows_its_corner_under_another_name) {
    const std::vector<Segment> segments{{.name = "Les Combes rechts", .corner_number = 7},
                                        {.name = "Malmedy", .corner_number = 8},
                                        {.name = "To line"}};
    // The number decides while the stored name is merely another spelling or a plain "Turn 8". If
    // the name now belongs to a different number, nothing is returned.
    const std::tuple<std::int64_t, const char*, std::optional<std::string>> cases[] = {
        {7, "Les Combes rechts", "Les Combes rechts"},
        {7, "Les Combes Right", "Les Combes rechts"},
        {8, "Turn 8", "Malmedy"},
        {7, "Malmedy", {}},  // the track's data has a corner more by now
        {9, "Pouhon", {}},
    };
    for (const auto& [number, stored, today] : cases)
        EXPECT_EQ(name_today({.segment = number, .corner_name = stored}, segments), today) << stored;
}

}
}
