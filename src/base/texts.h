#pragma once
#include "base/guarded.h"

#include <concepts>
#include <cstdint>
#include <map>
#include <optional>
#include <random>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// A number as it is said: "2.4"
struct Figure {
    std::string text;
    float number = 0;

    [[nodiscard]] static Figure rounded(float number, int decimals);
};

// The value that a text's {name} stands for. A figure travels beside its words, so that nobody reads it back
// out of them.
struct NamedValue {
    std::string name, value;
    std::optional<float> figure;

    NamedValue() = default;
    NamedValue(std::string called, std::string text) : name(std::move(called)), value(std::move(text)) {}
    NamedValue(std::string called, const std::optional<Figure>& said) : name(std::move(called)) {
        if (said) value = said->text, figure = said->number;
    }
    NamedValue(std::string called, std::integral auto count)
        : name(std::move(called)), value(std::to_string(count)), figure(static_cast<float>(count)) {}

    bool operator==(const NamedValue& other) const { return name == other.name && value == other.value; }
};
using NamedValues = std::vector<NamedValue>;

// Language, key, the wordings of that key: assets/texts/<language>.json
using TextCatalogs = std::map<std::string, std::map<std::string, std::vector<std::string>>>;
// The built-in ones. A language whose file is broken is logged and left out.
[[nodiscard]] TextCatalogs built_in_texts();

// What the pages show, by key: assets/texts/pages/<locale>.json, in English what a language lacks.
[[nodiscard]] std::map<std::string, std::string> ui_texts_for_locale(std::string_view locale);
// Why something is refused, in English: the pages find their own words for these texts.
[[nodiscard]] std::string refusal(std::string_view key);

// What the program says, by key. A key that a language lacks is said in English; one that English lacks too
// stands for itself. Several wordings of a key take turns by chance: equal seeds give equal turns.
//
//     texts.translate("fuel.laps_left", {{"n", "3"}})      // "Fuel for 3 laps."
class Texts {
public:
    static constexpr std::string_view english = "en-us";

    explicit Texts(std::uint64_t seed, TextCatalogs catalogs = built_in_texts());

    [[nodiscard]] std::string language() const { return *language_.get(); }
    void set_language(std::string language) { language_.set(std::move(language)); }
    // Values are always metric. This says them in miles, gallons and degrees Fahrenheit.
    void set_imperial(bool imperial) { is_imperial_.set(imperial); }

    // A value of "1" takes the text under the key's name with "_one" behind it, where there is one, and "0"
    // that with "_none".
    [[nodiscard]] std::string translate(std::string_view key, const NamedValues& values = {}) const;
    [[nodiscard]] std::string translate_in(std::string_view language, std::string_view key,
                                           const NamedValues& values = {}) const;

    // For a caller that keeps the turns itself. The number wraps around; there is no "_one" or "_none".
    [[nodiscard]] std::size_t variant_count(std::string_view language, std::string_view key) const;
    [[nodiscard]] std::string pick_variant(std::string_view language, std::string_view key,
                                           std::size_t number, const NamedValues& values = {}) const;

private:
    using Wordings = std::vector<std::string>;
    struct Turns {
        std::mt19937_64 chance;
        std::map<std::string, std::size_t, std::less<>> last;  // by key
    };
    [[nodiscard]] const Wordings* find(std::string_view language, std::string_view key) const;
    [[nodiscard]] const std::string& next_wording(std::string_view key, const Wordings& wordings) const;
    [[nodiscard]] std::string key_for_count(std::string_view key, const NamedValues& values) const;
    [[nodiscard]] std::string expand(std::string_view text, std::string_view language, std::string_view key,
                                     NamedValues values) const;
    [[nodiscard]] std::string in_his_units(std::string_view text, std::string_view language,
                                           std::string_view key, NamedValues& values) const;
    void say_sides_and_gears(std::string_view language, std::string_view key, NamedValues& values) const;

    TextCatalogs catalogs_;
    Snapshot<std::string> language_{std::string(english)};
    Snapshot<bool> is_imperial_{false};
    mutable Guarded<Turns> turns_;
};
