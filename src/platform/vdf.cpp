#include "platform/vdf.h"

#include "base/text.h"
#include "platform/read_file.h"

#include <algorithm>

namespace platform {
namespace {

class Parser {
public:
    explicit Parser(std::string_view text) : rest_(text) {}

    Result<VdfEntry> entry() {
        skip_blanks();
        std::string key = TRY(quoted());
        return VdfEntry{std::move(key), TRY(value())};
    }

private:
    Result<VdfValue> value() {
        skip_blanks();
        if (rest_.empty()) return fail("Unexpected EOF");
        if (rest_.front() == '"') return VdfValue{.text = TRY(quoted())};
        if (rest_.front() == '{') return dictionary();
        return fail("Unexpected character: {}", next_character());
    }

    Result<VdfValue> dictionary() {
        constexpr int deepest = 64;
        if (++depth_ > deepest) return fail("nested too deeply");
        rest_.remove_prefix(1);
        VdfValue dictionary{.is_dictionary = true};
        for (skip_blanks(); !rest_.starts_with('}'); skip_blanks()) {
            if (rest_.empty()) return fail("Unexpected EOF in dict");
            if (rest_.front() != '"') return fail("Unexpected character in dict: {}", next_character());
            dictionary.entries.push_back(TRY(entry()));
        }
        rest_.remove_prefix(1);
        --depth_;
        return dictionary;
    }

    Result<std::string> quoted() {
        if (!rest_.starts_with('"')) return fail("Expected opening quote");
        std::string text;
        for (std::size_t i = 1; i < rest_.size(); ++i) {
            if (rest_[i] == '"') {
                rest_.remove_prefix(i + 1);
                return text;
            }
            if (rest_[i] == '\\' && ++i == rest_.size()) return fail("Unexpected EOF in escape sequence");
            text.push_back(rest_[i]);
        }
        return fail("Unexpected EOF in string");
    }

    void skip_blanks() { rest_ = trim(rest_); }
    [[nodiscard]] std::string_view next_character() const { return first_characters(rest_, 1); }

    std::string_view rest_;
    int depth_ = 0;
};

}

const VdfValue* VdfValue::find(std::string_view key) const {
    const auto found = std::find_if(entries.rbegin(), entries.rend(),
                                    [&](const VdfEntry& entry) { return entry.key == key; });
    return found == entries.rend() ? nullptr : &found->value;
}

const std::string* VdfValue::find_text(std::string_view key) const {
    const VdfValue* value = find(key);
    return value && !value->is_dictionary ? &value->text : nullptr;
}

Result<VdfValue> parse_vdf(std::string_view text) {
    constexpr std::size_t largest = 4 << 20;  // Steam's own are small, and a tree takes forty times its text
    if (text.size() > largest) return fail("too large: {} bytes", text.size());
    VdfValue document{.is_dictionary = true};
    document.entries.push_back(TRY(Parser(text).entry()));
    return document;
}

Result<VdfValue> read_vdf_dictionary(const std::filesystem::path& file,
                                     const std::array<std::string_view, 2>& names) {
    const auto text = read_file(file);
    if (!text) return fail("Failed to read file: {}", text.error().text);
    const auto document = parse_vdf(*text);
    if (!document) return fail("Failed to parse VDF file: {}", document.error().text);
    const VdfEntry& whole = document->entries.front();
    if (std::ranges::find(names, whole.key) == names.end())
        return fail("Failed to parse VDF file: Missing '{}' key", names[0]);
    if (!whole.value.is_dictionary)
        return fail("Failed to parse VDF file: '{}' is not a dictionary", names[0]);
    return whole.value;
}

}
