/*
 * Checks the helpers for UTF-8 text, the writing and reading of numbers, and the form of a log
 * line. The text tests mix in letters and spaces of more than one byte, where code that counts or
 * folds single bytes would go wrong. The number tests look at the limits: leftover characters,
 * overflow, width and NaN.
 */
#include "base/text.h"

#include "base/log.h"
#include "base/numbers.h"

#include <gtest/gtest.h>

namespace {

TEST(Text, repairs_only_what_is_no_utf8) {
    EXPECT_EQ(repair_utf8("Nürburgring \xF0\x9F\x8F\x81"), "Nürburgring \xF0\x9F\x8F\x81");
    // 0xFF can start nothing and 0xC3 lacks its second byte; each gets a replacement character of
    // its own.
    EXPECT_EQ(repair_utf8("a\xFF\xC3"), "a\xEF\xBF\xBD\xEF\xBF\xBD");
    EXPECT_FALSE(is_utf8("\xED\xA0\x80"));  // half a surrogate pair
}

TEST(Text, folds_letters) {
    EXPECT_EQ(lower("ÄÖ Interlagos"), "äö interlagos");
    EXPECT_TRUE(equal_ignoring_ascii_case("AC2-Win64.EXE", "ac2-win64.exe"));
    EXPECT_EQ(trim(" \t a b\n"), "a b");
    EXPECT_EQ(trim("\u00A0 Spa\u2003"), "Spa");
    EXPECT_EQ(trim("\u3000"), "");
    EXPECT_EQ(words(" Le\u00A0Mans \t24h"), (std::vector<std::string_view>{"Le", "Mans", "24h"}));
    EXPECT_EQ(first_characters("Österreich", 1), "Ö");
    EXPECT_EQ(capitalised("österreich Ring"), "Österreich Ring");
    EXPECT_TRUE(starts_with_capital("Österreich") && !starts_with_capital("24h") && !starts_with_capital(""));
    EXPECT_EQ(split("a,,b", ','), (std::vector<std::string_view>{"a", "", "b"}));
    // What was put in is not searched again, or the "-" in "+-" would be replaced without end.
    EXPECT_EQ(replace_all("a--b-", "-", "+-"), "a+-+-b+-");
}

TEST(Numbers, have_the_shortest_text_of_their_width) {
    EXPECT_EQ(number_text(0.8F), "0.8");
    EXPECT_EQ(number_text(double{0.8F}), "0.800000011920929");
    EXPECT_EQ(number_text(3.0), "3.0");
    EXPECT_EQ(number_text(1e300), "1e+300");
    EXPECT_EQ(number_from<int>("12 "), std::nullopt);
    EXPECT_EQ(number_from<double>("-0.5"), -0.5);
    EXPECT_EQ(number_from<std::uint8_t>("256"), std::nullopt);
    EXPECT_EQ(saturated<std::uint8_t>(255.9F), 255);
    // A plain cast of a number that the target cannot hold is undefined; this one stops at the
    // nearest limit, and NaN becomes 0.
    EXPECT_EQ(saturated<std::uint32_t>(5e9F), 4294967295U);
    EXPECT_EQ(saturated<std::uint32_t>(-1.0F), 0U);
    EXPECT_EQ(saturated<int>(-2.9), -2);
    EXPECT_EQ(saturated<int>(std::numeric_limits<double>::quiet_NaN()), 0);
}

TEST(Log, one_record_is_one_line) {
    EXPECT_EQ(
        format_log_line(WallTime(std::chrono::seconds(0)), LogLevel::warning, "corvex_lumora_lib", "a\nb")
            .substr(20),
        " WARN corvex_lumora_lib] a b");
}

}
