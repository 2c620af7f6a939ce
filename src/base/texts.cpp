#include "base/texts.h"

#include "base/assets.h"
#include "base/imperial_units.h"
#include "base/log.h"
#include "base/numbers.h"
#include "base/placeholders.h"
#include "base/record/json.h"
#include "base/text.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr LogTarget target{"corvex_lumora_lib::coaching::i18n"};

std::string placeholder(std::string_view name) { return fmt::format("{{{}}}", name); }

// The value of the first one of that name that is `wanted`; null when there is none.
std::string* find_value(NamedValues& values, std::string_view name, auto&& wanted) {
    const auto found = std::ranges::find_if(
        values, [&](const NamedValue& value) { return value.name == name && wanted(value.value); });
    return found == values.end() ? nullptr : &found->value;
}

}

std::string fill_placeholders(std::string_view text, const NamedValues& values) {
    std::string result;
    while (!text.empty()) {
        const std::size_t open = std::min(text.find('{'), text.size());
        result.append(text.substr(0, open));
        text.remove_prefix(open);
        const std::size_t close = text.find('}');
        if (close == std::string_view::npos) break;
        const auto value = std::ranges::find(values, text.substr(1, close - 1), &NamedValue::name);
        result.append(value == values.end() ? text.substr(0, 1) : value->value);
        text.remove_prefix(value == values.end() ? 1 : close + 1);
    }
    return result.append(text);
}

Figure Figure::rounded(float number, int decimals) {
    const double steps = std::pow(10.0, decimals);  // a unit
    return {fmt::format("{:.{}f}", number, decimals),
            static_cast<float>(std::nearbyint(double{number} * steps) / steps)};
}

TextCatalogs built_in_texts() {
    constexpr std::string_view folder = "texts/", ending = ".json";
    TextCatalogs catalogs;
    for (std::string_view name : asset_names(folder)) {
        if (name.find('/', folder.size()) != std::string_view::npos) continue;  // what pages show is not said
        auto texts = asset(name).and_then(from_json<TextCatalogs::mapped_type>);
        name.remove_prefix(folder.size());
        name.remove_suffix(ending.size());
        if (texts)
            catalogs.emplace(name, std::move(*texts));
        else
            target.error("[i18n] catalog '{}' is invalid JSON: {}", name, texts.error().text);
    }
    return catalogs;
}

std::map<std::string, std::string> ui_texts_for_locale(std::string_view locale) {
    using PageTexts = std::map<std::string, std::string>;
    PageTexts texts;
    for (const std::string_view wanted : {locale, Texts::english})
        if (auto found = asset(fmt::format("texts/pages/{}.json", wanted)).and_then(from_json<PageTexts>))
            texts.merge(*found);
    return texts;
}

std::string refusal(std::string_view key) {
    return ui_texts_for_locale(Texts::english)[fmt::format("refusal.{}", key)];
}

Texts::Texts(std::uint64_t seed, TextCatalogs catalogs)
    : catalogs_(std::move(catalogs)), turns_(std::in_place, Turns{std::mt19937_64(seed), {}}) {}

std::string Texts::translate(std::string_view key, const NamedValues& values) const {
    return translate_in(*language_.get(), key, values);
}

std::string Texts::translate_in(std::string_view language, std::string_view plain_key,
                                const NamedValues& values) const {
    const std::string key = key_for_count(plain_key, values);
    for (const std::string_view spoken : {language, english})
        if (const Wordings* wordings = find(spoken, key))
            return expand(next_wording(key, *wordings), spoken, key, values);
    target.info("[i18n] missing key '{}' for lang '{}'", key, language);
    return expand(key, language, key, values);
}

std::size_t Texts::variant_count(std::string_view language, std::string_view key) const {
    for (const std::string_view spoken : {language, english})
        if (const Wordings* wordings = find(spoken, key)) return wordings->size();
    return 0;
}

std::string Texts::pick_variant(std::string_view language, std::string_view key, std::size_t number,
                                const NamedValues& values) const {
    for (const std::string_view spoken : {language, english})
        if (const Wordings* wordings = find(spoken, key))
            return expand((*wordings)[number % wordings->size()], spoken, key, values);
    target.info("[i18n] missing key '{}' for lang '{}'", key, language);
    return expand(key, english, key, values);
}

const Texts::Wordings* Texts::find(std::string_view language, std::string_view key) const {
    const auto catalog = catalogs_.find(std::string(language));
    if (catalog == catalogs_.end()) return nullptr;
    const auto found = catalog->second.find(std::string(key));
    return found == catalog->second.end() || found->second.empty() ? nullptr : &found->second;
}

// Any wording but the last one.
const std::string& Texts::next_wording(std::string_view key, const Wordings& wordings) const {
    if (wordings.size() == 1) return wordings.front();
    return turns_.with([&](Turns& turns) -> const std::string& {
        const auto last = turns.last.find(key);
        const bool avoid = last != turns.last.end() && last->second < wordings.size();
        std::uniform_int_distribution<std::size_t> any(0, wordings.size() - (avoid ? 2 : 1));
        std::size_t next = any(turns.chance);
        if (avoid && next >= last->second) ++next;
        turns.last.insert_or_assign(std::string(key), next);
        return wordings[next];
    });
}

// "{n} laps", "one lap" and "less than a lap" are three keys. English decides which of a line's values is the
// counted one: the one that its singular no longer names.
std::string Texts::key_for_count(std::string_view key, const NamedValues& values) const {
    for (const auto& [count, ending] : {std::pair{"0", "_none"}, {"1", "_one"}}) {
        const auto is_counted = [&](const Wordings& words) {
            return std::ranges::any_of(values, [&](const NamedValue& value) {
                return value.value == count && std::ranges::none_of(words, [&](const std::string& text) {
                           return text.find(placeholder(value.name)) != std::string::npos;
                       });
            });
        };
        std::string own = std::string(key) + ending;
        if (const Wordings* words = find(english, own); words && is_counted(*words)) return own;
    }
    return std::string(key);
}

std::string Texts::expand(std::string_view text, std::string_view language, std::string_view key,
                          NamedValues values) const {
    say_sides_and_gears(language, key, values);
    const std::string worded = in_his_units(text, language, key, values);
    return fill_placeholders(worded, values);
}

std::string Texts::in_his_units(std::string_view text, std::string_view language, std::string_view key,
                                NamedValues& values) const {
    std::string worded(text);
    if (!*is_imperial_.get()) return worded;
    for (const auto& [metric, imperial] : in_imperial_units(key, values)) {
        const Wordings *from = find(language, metric), *to = find(language, imperial);
        if (!from || !to) continue;
        // With the space before it, a word is never taken for a placeholder's name.
        for (const std::string& word : *from) worded = replace_all(worded, " " + word, " " + to->front());
    }
    return worded;
}

// Gears come as data, and so do the sides of the segment loop's lines.
void Texts::say_sides_and_gears(std::string_view language, std::string_view key, NamedValues& values) const {
    constexpr std::size_t highest_gear = 10;
    const auto is_gear = [](std::string_view value) {
        const auto gear = number_from<std::size_t>(value);
        return gear && *gear >= 1 && *gear <= highest_gear;
    };
    if (std::string* gear = find_value(values, "gear", is_gear))
        *gear = pick_variant(language, "loop.frag.gear_" + *gear, 0);
    const auto is_side = [](std::string_view value) { return value == "left" || value == "right"; };
    if (std::string* side = key.starts_with("loop.") ? find_value(values, "side", is_side) : nullptr)
        *side = pick_variant(language, "loop.side." + *side, 0);
}
