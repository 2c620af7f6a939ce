#include "ai_coach/speech/vocabulary.h"

#include "base/record/json.h"
#include "base/text.h"
#include "base/unicode.h"
#include "platform/read_file.h"

#include <array>

namespace ai_coach {
namespace {

struct AddedToken {
    std::uint32_t id = 0;
    std::string content;
};
constexpr auto description(Of<AddedToken>) {
    return record("AddedToken", field<&AddedToken::id>(required), field<&AddedToken::content>(required));
}

struct Model {
    std::map<std::string, std::uint32_t> vocab;
};
constexpr auto description(Of<Model>) { return record("Model", field<&Model::vocab>(required)); }

struct Tokenizer {
    std::vector<AddedToken> added_tokens;
    Model model;
};
constexpr auto description(Of<Tokenizer>) {
    return record("Tokenizer", field<&Tokenizer::added_tokens>(), field<&Tokenizer::model>(required));
}

// A token is spelt with one character for each of its bytes. Those that Latin-1 can print stand for
// themselves; the 68 others follow from U+0100 on, so a blank is "Ġ".
constexpr auto byte_of_character = [] {
    std::array<char, 256 + 68> bytes{};
    std::size_t next = 256;
    for (std::size_t byte = 0; byte < 256; ++byte) {
        const bool is_printable = (byte > 32 && byte < 127) || (byte > 160 && byte != 173);
        bytes[byte] = static_cast<char>(byte);
        if (!is_printable) bytes[next++] = static_cast<char>(byte);
    }
    return bytes;
}();

}

Result<Vocabulary> Vocabulary::read(const std::filesystem::path& tokenizer_json) {
    const auto file = platform::read_file(tokenizer_json).and_then(from_json<Tokenizer>);
    if (!file)
        return fail("Failed to load whisper tokenizer {}: {}", tokenizer_json.string(), file.error().text);
    Vocabulary vocabulary;
    for (const auto& [spelling, id] : file->model.vocab) vocabulary.spellings_.emplace(id, spelling);
    for (const auto& [id, content] : file->added_tokens) {
        vocabulary.special_.emplace(content, id);
        vocabulary.spellings_.erase(id);
    }
    return vocabulary;
}

std::optional<Token> Vocabulary::special_token_id(std::string_view name) const {
    const auto found = special_.find(name);
    return found == special_.end() ? std::nullopt : std::optional(found->second);
}

std::string Vocabulary::decode(std::span<const Token> tokens) const {
    std::string bytes;  // a character may be split over two tokens
    for (const Token token : tokens) {
        const auto found = spellings_.find(token);
        if (found == spellings_.end()) continue;
        for (const char32_t character : code_points(found->second))
            if (character < byte_of_character.size()) bytes += byte_of_character[character];
    }
    return repair_utf8(bytes);
}

}
