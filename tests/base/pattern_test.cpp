/*
 * Gives a costly pattern texts with and without a match, and one too long to finish, which must
 * come back as an error and not as an empty list.
 */
#include "base/pattern.h"

#include <gtest/gtest.h>

namespace {

TEST(Pattern, tells_a_search_that_was_given_up_from_one_without_a_match) {
    const Pattern costly(R"((?:a|b|ab)*(?:a|b|ab)*(?:a|b|ab)*!)");
    const std::string endless(2000, 'a');
    EXPECT_TRUE(costly.checked_matches("aab").value().empty());
    EXPECT_EQ(costly.checked_matches("ab!").value().size(), 1U);
    EXPECT_FALSE(costly.checked_matches(endless + "?!" + endless + "?"));
}

}
