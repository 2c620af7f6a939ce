#include "voice/text/model_text.h"

#include "base/pattern.h"
#include "base/text.h"
#include "base/unicode.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

namespace voice {

namespace {

constexpr std::string_view languages[] = {"en", "ko", "ja", "ar", "bg", "cs", "da", "de", "el", "es", "et",
                                          "fi", "fr", "hi", "hr", "hu", "id", "it", "lt", "lv", "nl", "pl",
                                          "pt", "ro", "ru", "sk", "sl", "sv", "tr", "uk", "vi", "na"};

// clang-format off
constexpr std::pair<std::string_view, std::string_view> replacements[] = {
    {"–", "-"}, {"—", "-"}, {"_", " "}, {"“", "\""}, {"”", "\""}, {"‘", "'"}, {"’", "'"}, {"`", "'"},
    {"[", " "}, {"]", " "}, {"|", " "}, {"/", " "}, {"#", " "}, {"→", " "}, {"←", " "},
    {"©", ""}, {"\\", ""},
    {"@", " at "}, {"e.g.,", "for example, "}, {"i.e.,", "that is, "},
    {" ,", ","}, {" .", "."}, {" !", "!"}, {" ?", "?"}, {" ;", ";"}, {" :", ":"}, {" '", "'"}};
// clang-format on

constexpr std::u32string_view closing_marks = U".!?;:,'\")}。」』】\u3009\u300B›»";

}

Result<std::string> prepare_text(std::string_view text, std::string_view language) {
    static const Pattern emoji(
        R"([\x{1F300}-\x{1F64F}\x{1F680}-\x{1FAFF}\x{2600}-\x{27BF}\x{1F1E6}-\x{1F1FF}]+)"),
        repeated_quote(R"((["'])\1+)"), blanks(R"(\s+)");
    if (std::ranges::find(languages, language) == std::end(languages))
        return fail(R"(Invalid language: {}. Available: ["{}"])", language, fmt::join(languages, R"(", ")"));

    std::string plain = emoji.replace(nfkd(text), "");
    for (const auto& [from, to] : replacements) plain = replace_all(plain, from, to);
    plain = blanks.replace(repeated_quote.replace(plain, "$1"), " ");
    const std::string_view sentence = trim(plain);
    const bool closed =
        sentence.empty() || closing_marks.find(last_code_point(sentence)) != closing_marks.npos;
    return fmt::format("<{0}>{1}{2}</{0}>", language, sentence, closed ? "" : ".");
}

}
