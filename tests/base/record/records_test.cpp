/*
 * Describes a set of small types and checks that JSON, TOML and TypeScript follow from the
 * descriptions. A description is chosen by the type's tag and lists the names, options and order
 * under which the members are written. Everything gathers the kinds of field and full() gives it
 * awkward values; tests write them and read them back or compare the text. Others feed faulty
 * input to the readers and compare exact messages, so a changed wording breaks them.
 */
#include "base/record/json_tree.h"
#include "base/record/toml.h"
#include "base/record/typescript.h"

#include <clocale>
#include <gtest/gtest.h>

#include <limits>

namespace {

enum class Mood : std::uint8_t { calm, tense, tilt };
// The names go by position: calm is written Calm. Whoever adds or moves a value has to change both
// lists.
constexpr auto description(Of<Mood>) { return enumeration("Mood", "Calm", "Tense", "Tilt"); }

struct Key {
    std::uint32_t code = 0;
    std::string label;
};
constexpr auto description(Of<Key>) {
    return record("Keyboard", field<&Key::code>("key_code", required),
                  field<&Key::label>("key_name", required));
}
struct Off {};
using Button = std::variant<Key, Off>;
// One name for each alternative, in order: a Key is written {"Keyboard":{...}}, while Off, which
// holds nothing, is the bare string "Disabled".
constexpr auto description(Of<Button>) { return choice("Button", "Keyboard", "Disabled"); }

struct Corner {
    double x = 100;
    float scale = 1;
    bool on = false;
};
constexpr auto description(Of<Corner>) {
    return record("Corner", field<&Corner::x>(required), field<&Corner::scale>(), field<&Corner::on>());
}
struct Corners {
    std::array<Corner, 2> all;
};
struct KeyRow {
    std::string_view key, also_read_as = {};
    bool required = false;
};
// Each row names the array element at its own position, so the array is written as a table with
// the keys entry and exit. "in" is a second name for entry that is accepted when reading.
constexpr std::array<KeyRow, 2> corner_rows{{{"entry", "in", true}, {"exit", {}, false}}};
constexpr auto description(Of<Corners>) { return record_of_rows<&Corners::all>("Corners", corner_rows); }

struct Everything {
    bool flag = true;
    std::uint8_t u8 = 7;
    std::int64_t i64 = -5'000'000'000;
    float f32 = 0.8F;
    double f64 = 0.1;
    std::string text = "a \"b\"\n\\ ü";
    std::string pin;
    std::optional<std::int32_t> maybe;
    std::vector<std::string> words;
    std::array<float, 4> wheels{};
    std::map<std::string, double> levels;
    std::vector<Key> keys;
    Mood mood = Mood::tense;
    Button button = Off{};
    // The 20 differs from Corner's own 100, so a test can tell which default was kept.
    Corners corners{{{{.x = 20}, {}}}};
    // Not in the description, so it is neither written nor read.
    int only_in_memory = 0;
};
constexpr auto description(Of<Everything>) {
    using E = Everything;
    return record("Everything", field<&E::flag>(), field<&E::u8>(), field<&E::i64>(), field<&E::f32>(),
                  field<&E::f64>(), field<&E::text>(also("old_text")), field<&E::pin>(secret),
                  field<&E::maybe>(), field<&E::words>(), field<&E::wheels>(), field<&E::levels>(),
                  field<&E::keys>(), field<&E::mood>(), field<&E::button>(), field<&E::corners>());
}

Everything full() {
    // pin must stay empty here: TOML writes a secret as "", and a filled one would not read back
    // equal.
    Everything e;
    e.maybe = -3;
    e.words = {"one", "two"};
    e.wheels = {27.5F, 0.1F, 1e20F, 3};
    e.levels = {{"per game:race", 0.5}, {"plain", 2}};
    e.keys = {{65, "KeyA"}, {66, "KeyB"}};
    e.button = Key{120, "F9"};
    e.corners.all[1] = {.x = -10.25, .scale = 1.5F, .on = true};
    return e;
}

struct Verdict {
    std::optional<bool> ok;
    std::optional<std::string> error;
};
constexpr auto description(Of<Verdict>) {
    return record("Verdict", field<&Verdict::ok>(only_if_present), field<&Verdict::error>(only_if_present));
}

TEST(Records, a_marked_member_is_left_out_while_it_is_absent) {
    EXPECT_EQ(to_json(Verdict{}), "{}");
    EXPECT_EQ(to_json(Verdict{.error = "no"}), R"({"error":"no"})");
    EXPECT_EQ(to_json(Verdict{false, "no"}), R"({"ok":false,"error":"no"})");
}

TEST(Records, every_kind_of_field_reads_back_equal_whatever_the_locale) {
    // GTK sets the user's locale, and in German 0.8 is 0,8.
    ASSERT_TRUE(setlocale(LC_ALL, "de_DE.UTF-8") || setlocale(LC_ALL, "German"))
        << "the test script makes it with localedef";
    // Everything defines no ==, so the written texts stand in for the values. The default object
    // alone would not do: a field that was never read would still hold its default and look right.
    for (const Everything& e : {Everything{}, full()}) {
        EXPECT_EQ(to_json(from_json<Everything>(to_json(e)).value()), to_json(e));
        const std::string toml = to_toml(e).value();
        EXPECT_EQ(to_json(from_toml<Everything>(toml).value()), to_json(e)) << toml;
    }
    // The locale belongs to the whole process, so later tests would inherit the German one.
    setlocale(LC_ALL, "C");
}

TEST(Records, json_keeps_the_order_and_the_shortest_numbers) {
    const std::string json = to_json(full());
    EXPECT_TRUE(json.starts_with(
        R"({"flag":true,"u8":7,"i64":-5000000000,"f32":0.8,"f64":0.1,"text":"a \"b\"\n\\ ü")"))
        << json;
    EXPECT_NE(json.find(R"("button":{"Keyboard":{"key_code":120,"key_name":"F9"}})"), std::string::npos);
    EXPECT_NE(to_json(Everything{}).find(R"("maybe":null)"), std::string::npos);
    Everything e;
    e.f64 = std::numeric_limits<double>::quiet_NaN();
    EXPECT_NE(to_json(e).find(R"("f64":null)"), std::string::npos);
    // 0xFF is no UTF-8 and becomes the replacement character, in bytes EF BF BD; the control
    // character 1 is escaped.
    EXPECT_EQ(to_json(std::string("\xFF\x01")), "\"\xEF\xBF\xBD\\u0001\"");
}

// In TOML a plain key belongs to the table header above it. mood is described after levels and
// keys, so it has to be written before them or it would be read as part of a table.
TEST(Records, toml_puts_plain_values_before_tables) {
    Everything e = full();
    e.pin = "4711";
    const std::string toml = to_toml(e).value();
    EXPECT_EQ(toml.find("4711"), std::string::npos);
    // A float is widened to double for TOML, so 0.8F shows its rounding error where JSON writes
    // 0.8.
    EXPECT_TRUE(
        toml.starts_with("flag = true\nu8 = 7\ni64 = -5000000000\nf32 = 0.800000011920929\nf64 = 0.1\n"))
        << toml;
    EXPECT_NE(toml.find("pin = \"\"\nmaybe = -3\nwords = [\n    \"one\",\n    \"two\",\n]\n"),
              std::string::npos);
    EXPECT_NE(toml.find("\n[levels]\n\"per game:race\" = 0.5\nplain = 2.0\n\n[[keys]]\nkey_code = 65\n"),
              std::string::npos);
    EXPECT_NE(toml.find("\n[button.Keyboard]\nkey_code = 120\n"), std::string::npos);
    EXPECT_NE(toml.find("\n[corners.entry]\nx = 20.0\n"), std::string::npos);
    // corners holds nothing but tables, so it needs no header of its own.
    EXPECT_EQ(toml.find("[corners]"), std::string::npos);
}

TEST(Records, a_member_starts_fresh_even_where_the_record_around_it_does_not) {
    const auto e = from_json<Everything>(R"({"corners":{"in":{"x":5}}})").value();
    EXPECT_EQ(e.corners.all[0].x, 5);
    EXPECT_EQ(e.corners.all[1].x, 100);
    // Without corners in the text the 20 that Everything sets stays; Corner's own default would be
    // 100.
    EXPECT_EQ(from_json<Everything>("{}")->corners.all[0].x, 20);
}

TEST(Records, refusals_name_the_fault) {
    // 1e39 is above the largest float, about 3.4e38. A secret's value is kept out of the message:
    // pin says only "integer" where u8 quotes `-1`. A record may also come as an array by
    // position, so [[1]] is refused for its length and not for its type.
    const std::pair<const char*, const char*> cases[] = {
        {"5", "invalid type: integer `5`, expected struct Everything"},
        {R"({"flag":null})", "invalid type: null, expected a boolean"},
        {R"({"u8":-1})", "invalid value: integer `-1`, expected u8"},
        {R"({"u8":256})", "invalid value: integer `256`, expected u8"},
        {R"({"u8":90.5})", "invalid type: floating point `90.5`, expected u8"},
        {R"({"f32":1e39})", "invalid value: floating point `1e+39`, expected f32"},
        {R"({"text":"a","old_text":"b"})", "duplicate field `text`"},
        {R"({"keys":[{"key_code":1,"key_name":"a","key_code":1}]})", "duplicate field `key_code`"},
        {"\xEF\xBB\xBF{}", "a byte-order mark is no JSON"},
        {R"({"pin":4711})", "invalid type: integer, expected a string"},
        {R"({"wheels":[1,2]})", "invalid length 2, expected an array of length 4"},
        {R"({"keys":[{"key_code":1}]})", "missing field `key_name`"},
        {R"({"keys":[[1]]})", "invalid length 1, expected struct Keyboard with 2 elements"},
        {R"({"keys":[[1,"a",3]]})", "invalid length 3, expected fewer elements in array"},
        {R"({"mood":"calm"})", "unknown variant `calm`, expected one of `Calm`, `Tense`, `Tilt`"},
        {R"({"mood":{"Calm":1}})", "invalid type: integer `1`, expected unit"},
        {R"({"button":"None"})", "unknown variant `None`, expected `Keyboard` or `Disabled`"},
        {R"({"button":"Keyboard"})", "invalid type: unit variant, expected struct variant"},
        {R"({"button":{"Keyboard":{},"Disabled":null}})",
         "invalid value: map, expected map with a single key"},
        {R"({"button":true})", "invalid type: boolean `true`, expected string or map"},
        {R"({"corners":{"exit":[1]}})", "missing field `entry`"},
    };
    for (const auto& [json, text] : cases) {
        const auto read = from_json<Everything>(json);
        ASSERT_FALSE(read) << json;
        EXPECT_EQ(read.error().text, text) << json;
    }
    // The brackets are nested 100'000 deep: a reader that calls itself for each level must stop
    // with an error before the stack runs out.
    EXPECT_FALSE(from_json<JsonText>(std::string(100'000, '[')));
}

TEST(Records, only_a_field_may_not_stand_twice) {
    // Unknown keys such as "new" are passed over, with whatever repeats inside them, and of a
    // map's two values the last one stays. u8 counts once, as the others are not at its level.
    const auto e = from_json<Everything>(R"({"new":{"u8":1,"u8":2},"new":3,"levels":{"a":1,"a":2},"u8":4})");
    EXPECT_EQ(e.value().levels.at("a"), 2);
}

TEST(Records, toml_numbers_that_are_not_finite_leave_the_default) {
    records::FileNotes notes;
    const auto e =
        from_toml<Everything>("f64 = nan\nlevels = { a = inf, b = 1 }\n[corners.entry]\nx = -inf\n", &notes);
    ASSERT_TRUE(e) << e.error().text;
    EXPECT_EQ(e->f64, 0.1);
    // An entry of a map has no default to fall back on, so a is left out.
    EXPECT_EQ(e->levels, (std::map<std::string, double>{{"b", 1}}));
    // x is required, but -inf counts as given: x keeps the 100 of a fresh Corner, not the 20 of
    // Everything.
    EXPECT_EQ(e->corners.all[0].x, 100);
    // The order is that of the sorted top-level keys corners, f64, levels, not that of the lines.
    EXPECT_EQ(notes.not_finite, (std::vector<std::string>{"x", "f64", "a"}));
    EXPECT_EQ(from_toml<Everything>("[corners]\nentry = { x = \"4\" }").error().text,
              "invalid type: string \"4\", expected f64 in `corners.entry.x`");
    // The message has to give the place but may not quote the line, which holds a secret.
    const auto broken = from_toml<Everything>("pin = 12\npin = 4711x");
    EXPECT_EQ(broken.error().text.find("4711"), std::string::npos);
    EXPECT_NE(broken.error().text.find("line 2"), std::string::npos);
}

struct Named {
    int other = 0;
};
constexpr auto description(Of<Named>) { return record("Keyboard", field<&Named::other>()); }

TEST(Records, typescript_follows_the_description) {
    TypeScript types;
    // The parentheses matter: Mood | null[] would be a Mood or a list of nulls.
    EXPECT_EQ(types.type(records::type_of<std::vector<std::optional<Mood>>>), "(Mood | null)[]");
    EXPECT_EQ(types.type(records::type_of<std::vector<std::array<std::string, 2>>>), "[string, string][]");
    // arguments spells the fields out, while type gives the name and notes the type for
    // declarations.
    EXPECT_EQ(types.arguments(records::type_of<Key>), "{ key_code: number; key_name: string }");
    EXPECT_EQ(types.type(records::type_of<Button>), "Button");
    EXPECT_EQ(types.type(records::type_of<Key>), "Keyboard");
    EXPECT_EQ(
        types.declarations().value(),
        "export type Button = { \"Keyboard\": { key_code: number; key_name: string } } | \"Disabled\";\n"
        "export interface Keyboard {\n  key_code: number;\n  key_name: string;\n}\n"
        "export type Mood = \"Calm\" | \"Tense\" | \"Tilt\";\n");
    EXPECT_EQ(types.type(records::type_of<Named>), "Keyboard");
    EXPECT_FALSE(types.declarations()) << "two records of one name";
}

}
