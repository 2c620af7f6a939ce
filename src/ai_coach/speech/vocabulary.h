#pragma once
#include "base/result.h"

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <span>
#include <unordered_map>

namespace ai_coach {

using Token = std::int64_t;

// The speech model's tokenizer, as far as reading its output takes.
class Vocabulary {
public:
    [[nodiscard]] static Result<Vocabulary> read(const std::filesystem::path& tokenizer_json);

    [[nodiscard]] std::optional<Token> special_token_id(std::string_view name) const;  // "<|en|>"
    // Valid UTF-8. Special tokens and unknown ones say nothing.
    [[nodiscard]] std::string decode(std::span<const Token> tokens) const;

private:
    std::unordered_map<Token, std::string> spellings_;
    std::map<std::string, Token, std::less<>> special_;
};

}
