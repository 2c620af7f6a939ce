#include "ai_coach/language_model/chat_format.h"

#include "base/log.h"
#include "base/text.h"

#include <utf8proc.h>

#include <algorithm>
#include <array>

namespace ai_coach {
namespace {

constexpr std::string_view default_system_prompt =
    "You are a professional racing coach AI. Provide clear, concise feedback. IMPORTANT: Never use emojis or "
    "special Unicode characters in your responses. Use plain text only.";

constexpr PromptPiece system_turn{"<|begin_of_text|><|start_header_id|>system<|end_header_id|>\n\n", true};
constexpr PromptPiece user_turn{"<|eot_id|><|start_header_id|>user<|end_header_id|>\n\n", true};
constexpr PromptPiece assistant_turn{"<|eot_id|><|start_header_id|>assistant<|end_header_id|>\n\n", true};

// Of our own prompts.
constexpr std::array<std::string_view, 10> headings{
    "DRIVER'S QUESTION", "RESPONSE INSTRUCTIONS", "SESSION CONTEXT",       "COMPREHENSIVE TELEMETRY",
    "HOW TO HANDLE",     "WHICH DATA ANSWERS",    "Speak your answer now", "LAP PERFORMANCE",
    "TOP WEAKNESS",      "RECENT COACHING"};

constexpr std::array<std::string_view, 5> sentence_ends{".", "!", "?", "\u0964", "\u3002"};

std::string_view without_quotes(std::string_view text) {
    while (text.starts_with('"')) text.remove_prefix(1);
    while (text.ends_with('"')) text.remove_suffix(1);
    return trim(text);
}

std::string before_scaffolding(std::string_view text) {
    std::string kept;
    for (std::string_view line : split(text, '\n')) {
        const auto is_in_line = [&](std::string_view heading) {
            return line.find(heading) != std::string_view::npos;
        };
        if (trim(line).starts_with("Q:") || trim(line).starts_with("A:")
            || std::ranges::any_of(headings, is_in_line))
            break;
        if (line.ends_with('\r')) line.remove_suffix(1);
        kept.append(line).push_back('\n');
    }
    return std::string(trim(kept));
}

// Up to the last word that ends a sentence, if one does. "3." alone is the number of the next point.
std::string_view whole_sentences(std::string_view text) {
    std::string_view whole = text;
    bool begins = true;
    for (const std::string_view word : words(text)) {
        const bool ends =
            std::ranges::any_of(sentence_ends, [&](std::string_view end) { return word.ends_with(end); });
        const bool is_number = begins && word.find_first_not_of("0123456789.") == word.npos;
        if (ends && !is_number) whole = {text.data(), word.data() + word.size()};
        begins = ends;
    }
    return whole;
}

// A reply that ends with its last token may end in the middle of a character: that goes too.
std::string without_symbols(std::string_view text) {
    std::string kept;
    while (!text.empty()) {
        utf8proc_int32_t code = 0;
        const auto length =
            utf8proc_iterate(reinterpret_cast<const utf8proc_uint8_t*>(text.data()), std::ssize(text), &code);
        const bool is_symbol = (code >= 0x2600 && code <= 0x27BF) || (code >= 0x1F300 && code <= 0x1FAFF);
        const std::size_t step = length > 0 ? static_cast<std::size_t>(length) : 1;
        if (length > 0 && !is_symbol) kept += text.substr(0, step);
        text.remove_prefix(step);
    }
    return kept;
}

}

std::vector<PromptPiece> build_chat_prompt(const std::optional<std::string>& system_prompt,
                                           std::span<const Exchange> history, std::string_view prompt) {
    std::vector<PromptPiece> pieces{system_turn, {system_prompt ? *system_prompt : default_system_prompt}};
    for (const auto& [question, answer] : history)
        pieces.insert(pieces.end(), {user_turn, {trim(question)}, assistant_turn, {trim(answer)}});
    pieces.insert(pieces.end(), {user_turn, {trim(prompt)}, assistant_turn});
    return pieces;
}

std::string clean_reply(std::string_view reply) {
    reply = without_quotes(trim(reply));
    const std::size_t length = reply.size();
    if (reply.starts_with("A:")) reply = trim(reply.substr(2));
    std::string clean = without_symbols(whole_sentences(before_scaffolding(reply)));
    if (clean.size() != length)
        log_info("Response sanitization: {} chars -> {} chars (scaffolding/partial-sentence removed)", length,
                 clean.size());
    return clean;
}

}
