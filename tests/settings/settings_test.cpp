/*
 * Checks the settings record on its own, without a store or a file: that it survives JSON and
 * TOML, that missing parts take defaults and that refusals say what was wrong. For the first, a
 * generator walks the type descriptions and fills every kind of field, so a new field is covered
 * without a change here. For the others, a helper builds the shortest valid JSON and swaps in one
 * section.
 */
#include "settings/settings.h"

#include "base/log.h"
#include "base/record/json.h"
#include "base/record/toml.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>

using records::Kind;

namespace settings {
namespace {

// Any value of any described type, from texts that files and pages stumble over.
class AnyRecord {
public:
    // The same seed gives the same record, so the number in a failure message is enough to repeat
    // it.
    explicit AnyRecord(unsigned seed) : random_(seed) {}

    // Begins with the defaults of T and lets fill() overwrite them by way of the type's
    // description.
    template <class T>
    T make() {
        T value{};
        fill(records::type_of<T>, &value);
        return value;
    }

private:
    // From 0 to limit - 1. The limit must not be 0, so a type without names or parts cannot be
    // filled.
    std::size_t below(std::size_t limit) { return random_() % limit; }
    // The texts need escaping, contain line breaks or control characters, look like TOML syntax or
    // take two to four bytes for a character. The last one is a single zero byte; as a plain
    // literal it would be read as an empty string.
    std::string text() {
        static const std::vector<std::string> texts{"",
                                                    "default",
                                                    "acc:race",
                                                    "a \"b\" 'c' \\ /",
                                                    "line\nline\r\n\ttab",
                                                    "\x7F\x01\b\f",
                                                    "Müller",
                                                    "\U0001F3CE!",
                                                    "\xEF\xBF\xBF",
                                                    "[table]",
                                                    "# comment",
                                                    std::string(1, '\0')};
        return texts[below(texts.size())];
    }
    template <class T>
    static void store(void* value, T made) {
        // Copies as many bytes as the argument's type has, so callers must pass exactly the type
        // of the field: a float for a real of 4 bytes, not a double.
        std::memcpy(value, &made, sizeof made);
    }

    // The value has to be a living object of the described type. Lists, maps, options, choices and
    // records call this again for their contents.
    void fill(const records::Type& type, void* value) {
        switch (type.kind) {
            case Kind::boolean: return store(value, below(2) == 1);
            case Kind::text: *static_cast<std::string*>(value) = text(); return;
            case Kind::json: return;
            case Kind::whole: {
                // Shifting by 0 to 63 bits gives small numbers as often as huge ones; a shift by
                // 64 would be undefined. Narrower types take only the first bytes, which are the
                // low ones on a little-endian machine.
                std::uint64_t bits = random_() >> below(64);
                if (type.bytes == 8) bits &= INT64_MAX;  // all that TOML can hold
                return void(std::memcpy(value, &bits, type.bytes));
            }
            case Kind::real: {
                // A whole number from -1,000,000 to 999,999 times a power of two between 2^20 and
                // 2^-39. It is always finite, and it fits a float exactly, so the narrowing below
                // loses nothing.
                const double number =
                    std::ldexp(static_cast<double>(below(2'000'000)) - 1e6, 20 - static_cast<int>(below(60)));
                return type.bytes == 4 ? store(value, static_cast<float>(number)) : store(value, number);
            }
            case Kind::enumeration:
                // Picks an index into the names and copies its low bytes, which relies on the
                // enumerators counting up from 0 in the order of the names.
                return void(std::memcpy(value, std::array{below(type.names.size())}.data(), type.bytes));
            case Kind::optional:
                // Half of the time the option stays as it was; otherwise add() creates the content
                // and returns its address.
                if (below(2) == 1) fill(*type.element, type.add(value, {}));
                return;
            case Kind::list:
            case Kind::map:
                // Adds up to three entries to what the default already holds. For a map the text
                // is the key, so keys need quoting too.
                for (std::size_t i = below(4); i > 0; --i) fill(*type.element, type.add(value, text()));
                return;
            case Kind::choice: {
                // The part has to be selected before it is filled, since the address belongs to
                // the selected one. A part without a type has nothing to fill.
                const std::size_t part = below(type.parts.size());
                void* chosen = type.select(value, part);
                if (type.parts[part]) fill(*type.parts[part], chosen);
                return;
            }
            case Kind::record:
                for (const records::Field& field : type.fields)
                    if (field.secret)
                        field.type->reset(field.member(value));  // files do not hold them
                    else
                        fill(*field.type, field.member(value));
        }
    }

    std::mt19937_64 random_;
};

TEST(Settings, whatever_they_hold_they_read_back_equal) {
    for (unsigned seed = 0; seed < 30; ++seed) {
        const Config config = AnyRecord(seed).make<Config>();
        const std::string json = to_json(config);
        // Records are compared through their JSON, which covers nested parts as well. JSON is
        // tested first, because the TOML check below relies on it.
        ASSERT_TRUE(to_json(from_json<Config>(json).value()) == json) << seed;
        const std::string toml = to_toml(config).value();
        const auto read = from_toml<Config>(toml);
        ASSERT_TRUE(read) << seed << ": " << read.error().text;
        ASSERT_TRUE(to_json(*read) == json) << seed;
    }
}

// As short as a record may be, with one section replaced or added.
std::string shortest(const std::string& section = "", const std::string& value = "") {
    std::map<std::string, std::string> sections{{"telemetry", "{}"},
                                                {"database", R"({"wal_enabled":true})"},
                                                {"ui", R"({"theme":"dark"})"},
                                                {"coaching", R"({"enabled":true,"intensity":"medium"})"},
                                                {"audio", R"({"voice_pack":"M13"})"}};
    // Replaces one of the five required sections or adds another. The value goes in unchecked, so
    // it can smuggle in a second key: {},"setup_advisor":{} for setup_engineer gives two sections.
    if (!section.empty()) sections[section] = value;
    std::string json;
    // The text is empty only for the first section, which gets the opening brace; the others get a
    // comma.
    for (const auto& [key, text] : sections)
        json += fmt::format("{}\"{}\":{}", json.empty() ? "{" : ",", key, text);
    return json + "}";
}

TEST(Settings, what_is_missing_takes_its_default) {
    Config expected;
    expected.coaching.levels.clear();  // the six levels are only for new users
    EXPECT_TRUE(same_record(from_json<Config>(shortest()).value(), expected));

    const std::string entry = R"({"enabled":true,"opacity":90,"x":120,"y":40,"scale":1})";
    const auto read = from_json<Config>(
        shortest("ui", R"({"theme":"dark","overlays":{"telemetry_hud":)" + entry + R"(,"coaching":)" + entry
                           + R"(,"delta":)" + entry + R"(,"compact":)" + entry + R"(,"tires":)" + entry
                           + R"(,"standings":)" + entry + "}}"));
    ASSERT_TRUE(read) << read.error().text;
    EXPECT_EQ(read->ui.overlays.find("session_coach")->x, 120);
    // The overlays are given but this one is not, so it takes 100. A Config without any overlays
    // section has 20 for it, as the next line shows.
    EXPECT_EQ(read->ui.overlays.find("timing_tower")->x, 100);
    EXPECT_EQ(expected.ui.overlays.find("timing_tower")->x, 20);
}

TEST(Settings, refusals_name_the_fault) {
    // Left open on purpose: each case adds the overlays and the closing brace.
    const std::string places = R"({"theme":"dark","overlays":)";
    // Arrays are read as the fields in their order, and the length in a message is the position of
    // the first required field that is missing. For audio that is 2, both for [] and for two given
    // values, because the first two have defaults. Five overlays lead to 6, since the one at
    // position 5 may be missing.
    const std::array<std::string, 3> cases[] = {
        {"database", "{}", "missing field `wal_enabled`"},
        {"database", "[]", "invalid length 0, expected struct DatabaseConfig with 7 elements"},
        {"database", R"({"wal_enabled":true,"telemetry_retention_days":-1})",
         "invalid value: integer `-1`, expected u32"},
        {"telemetry", R"({"acc_broadcasting_port":9000.5})",
         "invalid type: floating point `9000.5`, expected u16"},
        {"telemetry", R"({"acc_broadcasting_password":4711})", "invalid type: integer, expected a string"},
        {"audio", "[true,0.5]", "invalid length 2, expected struct AudioConfig with 6 elements"},
        {"audio", "[]", "invalid length 2, expected struct AudioConfig with 6 elements"},
        {"coaching", R"({"enabled":true,"intensity":"low","levels":{"1":{"enabled":true,"intensity":""}}})",
         "missing field `categories`"},
        {"ai_coach", R"({"tts_voice":"M13"})", "missing field `enabled`"},
        {"ai_coach", R"({"enabled":true,"model_path":"","model_size":"","ptt_button":null})",
         "invalid type: null, expected string or map"},
        {"livery", "null", "invalid type: null, expected struct LiveryConfig"},
        {"setup_engineer", R"({},"setup_advisor":{})", "duplicate field `setup_engineer`"},
        {"system", R"({"performance_mode":"Auto"})",
         "unknown variant `Auto`, expected one of `auto`, `ultra`, `full`, `balanced`, `efficiency`"},
        {"ui", "{}", "missing field `theme`"},
        {"ui", R"({"theme":"dark","units":"us"})", "unknown variant `us`, expected `metric` or `imperial`"},
        {"ui", R"({"theme":"dark","overlays_per_game":[]})", "invalid type: sequence, expected a map"},
        {"ui", places + "{}}", "missing field `session_coach`"},
        {"ui",
         places
             + R"([[true,100,1,1,1],[true,100,1,1,1],[true,100,1,1,1],[true,100,1,1,1],[true,100,1,1,1]]})",
         "invalid length 6, expected struct OverlaysConfig with 44 elements"},
        {"ui", places + R"({"session_coach":[true,256]}})", "invalid value: integer `256`, expected u8"},
        {"ui", places + R"({"session_coach":[true,100,1]}})",
         "invalid length 3, expected struct OverlayConfig with 6 elements"},
    };
    for (const auto& [section, value, text] : cases) {
        const auto read = from_json<Config>(shortest(section, value));
        ASSERT_FALSE(read) << section << value;
        EXPECT_EQ(read.error().text, text) << section << value;
    }
    // Several sections are missing here, and the message names the first one.
    EXPECT_EQ(from_json<Config>("{}").error().text, "missing field `telemetry`");
}

TEST(Settings, overlays_are_found_under_their_second_names) {
    Config config;
    // Both names have to lead to the same object, not to equal copies, so the pointers are
    // compared.
    EXPECT_EQ(config.ui.overlays.find("pit-weather"), config.ui.overlays.find("pit_weather"));
    // Old files may hold compact, but it is no name to search for. Case matters, and an unknown
    // name gives a null pointer that callers have to check.
    for (const char* unknown : {"compact", "Delta", ""}) EXPECT_EQ(config.ui.overlays.find(unknown), nullptr);
    EXPECT_EQ(config.ui.overlays.find("setup_advisor"), config.ui.overlays.find("setup_engineer"));

    // Has to exist before the lookups, or the warning about the unknown name would be missed.
    const LogCapture log;
    EXPECT_EQ(overlay_default_size("telemetry_hud").height, 360);
    EXPECT_EQ(overlay_default_size("nothing").width, 300);
    EXPECT_TRUE(log.has("Unknown overlay name 'nothing', using fallback size 300x300\n"));
}

}
}
