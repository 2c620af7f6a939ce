#include "platform/key_codes.h"

#include <fmt/core.h>
#include <gtest/gtest.h>

#include <map>
#include <set>

namespace platform {
namespace {

// The three rows of letters, with a dot for what is none, and some more keys.
std::map<std::string, int> codes_of(const std::array<std::string_view, 3>& rows,
                                    const std::vector<std::string>& more = {}) {
    Keyboard keyboard;
    std::size_t keys = 0;
    for (std::size_t row = 0; row < rows.size(); ++row)
        for (std::size_t i = 0; i < rows[row].size(); ++i)
            keyboard[keys++] = {fmt::format("A{}{:02}", "DCB"[row], i + 1),
                                rows[row][i] == '.' ? '\0' : rows[row][i]};
    for (const std::string& place : more) keyboard[keys++] = {place};
    const auto codes = key_codes(keyboard);
    std::map<std::string, int> by_place;
    while (keys-- > 0) by_place[keyboard[keys].place] = codes[keys];
    return by_place;
}

TEST(KeyCodes, keys_go_by_their_place) {
    const std::map<std::string, int> expected{{"FK09", 0x78}, {"FK13", 0x7C}, {"FK24", 0x87}, {"FK25", 0},
                                              {"FK00", 0},    {"KP0", 0x60},  {"KP7", 0x67},  {"KPEN", 0x0D},
                                              {"KPEQ", 0},    {"AE10", '0'},  {"AE12", 0xBB}, {"LSGT", 0xE2},
                                              {"LVL3", 0},    {"A", 0},       {"", 0}};
    for (const auto& [place, code] : expected) EXPECT_EQ(codes_of({}, {place})[place], code) << place;
}

TEST(KeyCodes, letters_go_by_what_is_printed_and_no_two_keys_share_a_code) {
    auto french = codes_of({"AZERTYUIOP..", "QSDFGHJKLM.", "WXCVBN...."});
    EXPECT_EQ(french["AD01"], 'A');
    EXPECT_EQ(french["AC10"], 'M');
    EXPECT_EQ(french["AB07"], 0xBA) << "the comma gets what M has left";
    auto russian = codes_of({"............", "...........", ".........."});
    EXPECT_EQ(russian["AD01"], 'Q');

    for (const auto& layout : {french, russian, codes_of({"...PYFGCRL..", "AOEUIDHTNS.", ".QJKXBMWVZ"}),
                               codes_of({"AAB.........", "..........Z", ".........."})}) {
        std::set<int> codes{0};
        for (const auto& [place, code] : layout) EXPECT_TRUE(codes.insert(code).second) << place;
    }
}

}
}
