/*
 * Packs texts and tables, opens them again and checks the content or, for damaged input, the error
 * code. Single texts go through open_embedded_asset and tables through decrypt_embedded_asset.
 * Hand-built table bytes are packed like good ones, so that the faults met are those inside the
 * table. The last test reads the program's own assets by name.
 */
#include "base/assets.h"
#include "base/text.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

namespace {

// What a number looks like in a table: little-endian.
std::string u16(unsigned value) { return {char(value & 0xFF), char(value >> 8)}; }
// The low half comes first: u32(1) gives the bytes 1, 0, 0, 0.
std::string u32(unsigned value) { return u16(value & 0xFFFF) + u16(value >> 16); }

// An empty string stands for success, so one list of cases can hold good and bad input.
std::string error_of(const auto& result) { return result ? "" : result.error().text; }

TEST(PackedAssets, give_back_what_was_packed) {
    const std::string large(300'000, 'x');  // more than one piece of the stream
    for (const std::string& text : {""s, "Kerb\n"s, large})
        EXPECT_EQ(open_embedded_asset(pack_asset(text)), text);
    const StringTable table{{"monza/gt3", "{}"}, {"spa", large}, {"", ""}};
    EXPECT_EQ(decrypt_embedded_asset(pack_asset(table)), table);
    EXPECT_EQ(pack_asset(table), pack_asset(table)) << "the same sources must make the same program";
}

TEST(PackedAssets, name_by_a_code_what_is_damaged) {
    std::string flipped = pack_asset("text");
    flipped[14] ^= 1;
    EXPECT_EQ(error_of(open_embedded_asset(std::string(11, 'x'))), "ED-1002");
    EXPECT_EQ(error_of(open_embedded_asset(std::string(12, 'x'))), "ED-1004");
    EXPECT_EQ(error_of(open_embedded_asset(flipped)), "ED-1004");
    EXPECT_EQ(error_of(open_embedded_asset(pack_asset("\xff"))), "ED-1006");
}

TEST(PackedAssets, read_a_table_up_to_its_first_fault) {
    // One whole entry: the key's length in 2 bytes, the key, the text's length in 4 bytes, the
    // text.
    const std::string first = u16(1) + "a" + u32(1) + "A";
    // A number behind the colon is the entry at fault, counted from 0: in u32(2) + first + u16(2)
    // + "b" the second key claims 2 bytes and has 1, hence ":1". Bytes behind the last counted
    // entry are ignored.
    const struct {
        std::string content, error;
    } cases[] = {
        {"abc", "ED-2001"},
        {u32(0) + "whatever", ""},
        {u32(1) + first + "more", ""},
        {u32(0xFFFFFFFF), "ED-3002"},  // reserves nothing for what is not there
        {u32(2) + first + "x", "ED-3002"},
        {u32(2) + first + u16(2) + "b", "ED-2002:1"},
        {u32(1) + u16(1) + "\xff", "ED-2003:0"},
        {u32(1) + u16(1) + "b" + "123", "ED-3001"},
        {u32(2) + first + u16(1) + "b" + u32(2) + "B", "ED-2004:1"},
        {u32(1) + u16(1) + "b" + u32(1) + "\xff", "ED-2005:0"},
    };
    for (const auto& [content, error] : cases)
        EXPECT_EQ(error_of(decrypt_embedded_asset(pack_asset(content))), error);
    const std::string again = u16(1) + "a" + u32(1) + "Z";
    // Of a key that stands twice the later text wins.
    EXPECT_EQ(decrypt_embedded_asset(pack_asset(u32(2) + first + again)), (StringTable{{"a", "Z"}}));
}

TEST(Assets, are_the_files_of_the_source_tree) {
    EXPECT_TRUE(asset("texts/en-us.json"));
    EXPECT_EQ(error_of(asset("texts/en-us")), "No asset named texts/en-us");
    EXPECT_TRUE(asset_table("tracks/sections").value().contains("imola"));
    for (const std::string_view name : asset_names("texts/")) EXPECT_TRUE(name.ends_with(".json")) << name;
}

}
