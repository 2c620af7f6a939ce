#include "database/setups/advice.h"

#include "base/imperial_units.h"
#include "base/text.h"
#include "base/texts.h"
#include "names/languages.h"

#include <fmt/format.h>

#include <algorithm>
#include <optional>

namespace database {
namespace {

// Of the sentences of findings, then of the words in them. All languages have the same.
const std::vector<std::string>& keys() {
    static const std::vector<std::string> found = [] {
        TextCatalogs catalogs = built_in_texts();
        std::vector<std::string> keys;
        for (const std::string_view family :
             {"setup.desc.", "setup.rec.", "setup.voice_", "setup.side.", "setup.term.", "wheel_cap."})
            for (const auto& [key, wordings] : catalogs[std::string(Texts::english)])
                if (key.starts_with(family)) keys.push_back(key);
        // "{n} fois par tour" would take "une fois par tour" for its own, too.
        std::ranges::stable_partition(keys, [](const std::string& key) { return key.ends_with("_one"); });
        return keys;
    }();
    return found;
}

// The values that `wording` was filled with to give this text. None: it gives other texts.
std::optional<NamedValues> values_in(std::string_view text, std::string_view wording) {
    NamedValues values;
    for (;;) {
        const std::size_t open = std::min(wording.find('{'), wording.size());
        if (!text.starts_with(wording.substr(0, open))) return std::nullopt;
        text.remove_prefix(open);
        wording.remove_prefix(open);
        if (wording.empty()) return text.empty() ? std::optional(values) : std::nullopt;
        const std::size_t close = std::min(wording.find('}'), wording.size() - 1);
        const std::string_view name = wording.substr(1, close - 1);
        wording.remove_prefix(close + 1);
        const std::string_view next = wording.substr(0, wording.find('{'));
        const bool is_last = next.size() == wording.size();
        const std::size_t end = is_last ? text.size() - std::min(next.size(), text.size()) : text.find(next);
        if (end == std::string_view::npos) return std::nullopt;
        values.push_back({std::string(name), std::string(text.substr(0, end))});
        text.remove_prefix(end);
    }
}

struct Wording {
    std::string_view key;
    std::size_t number;  // of its wordings
    NamedValues values;
};
std::optional<Wording> wording_of(const Texts& texts, std::string_view language, std::string_view text) {
    for (const std::string& key : keys())
        for (std::size_t number = 0; number < texts.variant_count(language, key); ++number)
            if (auto values = values_in(text, texts.pick_variant(language, key, number)))
                return Wording{key, number, *std::move(values)};
    return std::nullopt;
}

// What is no text of `from` stays: a figure, a name.
std::string translated(const Texts& texts, std::string_view from, const std::string& text) {
    auto found = wording_of(texts, from, text);
    if (!found) return text;
    for (NamedValue& value : found->values)  // "Front left"
        if (value.value != text) value.value = translated(texts, from, value.value);
    return texts.pick_variant(texts.language(), found->key, found->number, found->values);
}

}

std::string advice_in_imperial_units(const Texts& texts, const std::string& advice) {
    auto found = wording_of(texts, texts.language(), advice);
    if (!found) return advice;
    const auto units = in_imperial_units(fmt::format("stored.{}", found->key), found->values);
    std::string text = texts.pick_variant(texts.language(), found->key, found->number, found->values);
    for (const auto& [metric, imperial] : units)
        for (std::size_t number = 0; number < texts.variant_count(texts.language(), metric); ++number)
            text = replace_all(text, " " + texts.pick_variant(texts.language(), metric, number),
                               " " + texts.pick_variant(texts.language(), imperial, 0));
    return text;
}

std::string advice_in_todays_language(const Texts& texts, const std::string& stored) {
    if (stored.empty() || wording_of(texts, texts.language(), stored)) return stored;
    for (const names::Language& other : names::languages) {
        if (!other.is_spoken) continue;
        std::string anew = translated(texts, other.code == "en" ? Texts::english : other.code, stored);
        if (anew != stored) return anew;
    }
    return stored;
}

}
