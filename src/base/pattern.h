#pragma once
#include "base/result.h"

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

struct re_pattern_buffer;

// A regular expression over UTF-8, with \d, \s and \b in the sense of Unicode. Compiling costs more than
// using: keep it in a `static const`. Any number of threads may use one. Texts must be valid UTF-8.
class Pattern {
public:
    struct Match {
        std::string_view before, after;        // the rest of the text
        std::vector<std::string_view> groups;  // 0 is the whole match; one that took no part is empty

        std::string_view operator[](std::size_t group) const { return groups.at(group); }
    };
    using Rule = std::function<std::string(const Match&)>;

    // Patterns are written by us: one that is not valid throws.
    explicit Pattern(std::string_view pattern);

    // From left to right, none overlapping another.
    [[nodiscard]] std::vector<Match> matches(std::string_view text) const;
    // For whoever must not take a search that was given up for a text without a match.
    [[nodiscard]] Result<std::vector<Match>> checked_matches(std::string_view text) const;
    [[nodiscard]] std::string replace(std::string_view text, const Rule& rule) const;
    // "$1" in the replacement stands for the first group.
    [[nodiscard]] std::string replace(std::string_view text, std::string_view replacement) const;

private:
    int search(std::string_view text, std::vector<Match>& found) const;

    std::shared_ptr<re_pattern_buffer> compiled_;
};
