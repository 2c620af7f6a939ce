#include "platform/key_codes.h"

#include "base/numbers.h"

#include <algorithm>
#include <bitset>
#include <string_view>
#include <utility>
#include <vector>

namespace platform {
namespace {

// Places that are numbered: "AD01" is the first key of the row AD.
struct Row {
    std::string_view name;
    std::size_t first;
    std::string_view codes;
};
constexpr std::array<Row, 6> rows{{{"AE", 1, "1234567890\xBD\xBB"},
                                   {"AD", 1, "QWERTYUIOP\xDB\xDD"},
                                   {"AC", 1, "ASDFGHJKL\xBA\xDE"},
                                   {"AB", 1, "ZXCVBNM\xBC\xBE\xBF\xC1"},
                                   {"KP", 0, "\x60\x61\x62\x63\x64\x65\x66\x67\x68\x69"},
                                   {"FK", 1,
                                    "\x70\x71\x72\x73\x74\x75\x76\x77\x78\x79\x7A\x7B"
                                    "\x7C\x7D\x7E\x7F\x80\x81\x82\x83\x84\x85\x86\x87"}}};

struct Single {
    std::string_view place;
    std::uint8_t code;
};
constexpr std::array<Single, 55> singles{
    {{"BKSP", 0x08}, {"TAB", 0x09},  {"RTRN", 0x0D}, {"KPEN", 0x0D}, {"PAUS", 0x13}, {"CAPS", 0x14},
     {"ESC", 0x1B},  {"SPCE", 0x20}, {"PGUP", 0x21}, {"PGDN", 0x22}, {"END", 0x23},  {"HOME", 0x24},
     {"LEFT", 0x25}, {"UP", 0x26},   {"RGHT", 0x27}, {"DOWN", 0x28}, {"PRSC", 0x2C}, {"INS", 0x2D},
     {"DELE", 0x2E}, {"LWIN", 0x5B}, {"RWIN", 0x5C}, {"COMP", 0x5D}, {"KPMU", 0x6A}, {"KPAD", 0x6B},
     {"KPSU", 0x6D}, {"KPDL", 0x6E}, {"KPDV", 0x6F}, {"NMLK", 0x90}, {"SCLK", 0x91}, {"LFSH", 0xA0},
     {"RTSH", 0xA1}, {"LCTL", 0xA2}, {"RCTL", 0xA3}, {"LALT", 0xA4}, {"RALT", 0xA5}, {"I166", 0xA6},
     {"I167", 0xA7}, {"I181", 0xA8}, {"STOP", 0xA9}, {"I225", 0xAA}, {"I164", 0xAB}, {"I180", 0xAC},
     {"MUTE", 0xAD}, {"VOL-", 0xAE}, {"VOL+", 0xAF}, {"I171", 0xB0}, {"I173", 0xB1}, {"I174", 0xB2},
     {"I172", 0xB3}, {"I163", 0xB4}, {"I179", 0xB5}, {"I148", 0xB7}, {"TLDE", 0xC0}, {"BKSL", 0xDC},
     {"LSGT", 0xE2}}};

std::uint8_t code_by_place(std::string_view place) {
    if (const auto* single = std::ranges::find(singles, place, &Single::place); single != singles.end())
        return single->code;
    const auto* row = std::ranges::find(rows, place.substr(0, 2), &Row::name);
    if (row == rows.end()) return 0;
    const auto number = number_from<std::size_t>(place.substr(2));
    if (!number || *number - row->first >= row->codes.size()) return 0;
    return static_cast<std::uint8_t>(row->codes[*number - row->first]);
}

}

std::array<std::uint8_t, 256> key_codes(const Keyboard& keyboard) {
    std::array<std::uint8_t, 256> codes{};
    std::bitset<256> printed, has_letter;  // by code, by key
    std::vector<std::uint8_t> left_over;
    for (std::size_t key = 0; key < keyboard.size(); ++key) {
        codes[key] = code_by_place(keyboard[key].place);
        const auto letter = static_cast<std::uint8_t>(keyboard[key].letter);
        if (codes[key] == 0 || letter == 0 || printed[letter]) continue;
        left_over.push_back(std::exchange(codes[key], letter));
        printed[letter] = has_letter[key] = true;
    }
    // Each letter that took another key's code has left one of its own.
    std::erase_if(left_over, [&](std::uint8_t code) { return printed[code]; });
    auto next = left_over.begin();
    for (std::size_t key = 0; key < keyboard.size(); ++key)
        if (!has_letter[key] && printed[codes[key]]) codes[key] = next == left_over.end() ? 0 : *next++;
    return codes;
}

}
