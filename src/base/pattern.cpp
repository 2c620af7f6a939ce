#include "base/pattern.h"

#include "base/text.h"

#include <fmt/core.h>
#include <oniguruma.h>

#include <mutex>
#include <stdexcept>

namespace {

const OnigUChar* bytes_of(std::string_view text) { return reinterpret_cast<const OnigUChar*>(text.data()); }

}

Pattern::Pattern(std::string_view pattern) {
    static std::mutex compiling;  // the library fills tables of its own when it first meets a class
    const std::lock_guard guard(compiling);
    OnigEncoding utf8 = ONIG_ENCODING_UTF8;
    onig_initialize(&utf8, 1);
    OnigRegex compiled = nullptr;
    OnigErrorInfo where{};
    if (onig_new(&compiled, bytes_of(pattern), bytes_of(pattern) + pattern.size(), ONIG_OPTION_NONE, utf8,
                 ONIG_SYNTAX_ONIGURUMA, &where)
        != ONIG_NORMAL)
        throw std::invalid_argument(fmt::format("not a regular expression: {}", pattern));
    compiled_.reset(compiled, onig_free);
}

std::vector<Pattern::Match> Pattern::matches(std::string_view text) const {
    std::vector<Match> found;
    search(text, found);
    return found;
}

Result<std::vector<Pattern::Match>> Pattern::checked_matches(std::string_view text) const {
    std::vector<Match> found;
    const int end = search(text, found);
    if (end != ONIG_MISMATCH) return fail("A search for a pattern was given up (error {})", end);
    return found;
}

// Answers how the last search ended: without a match, or with an error.
int Pattern::search(std::string_view text, std::vector<Match>& found) const {
    if (text.empty()) return ONIG_MISMATCH;
    const std::unique_ptr<OnigRegion, void (*)(OnigRegion*)> region(
        onig_region_new(), [](OnigRegion* used) { onig_region_free(used, 1); });
    const OnigUChar *const first = bytes_of(text), *const last = first + text.size();
    for (std::size_t from = 0; from < text.size();) {
        const int at =
            onig_search(compiled_.get(), first, last, first + from, last, region.get(), ONIG_OPTION_NONE);
        if (at < 0) return at;
        Match& match = found.emplace_back();
        for (int i = 0; i < region->num_regs; ++i)
            match.groups.push_back(region->beg[i] < 0 ? std::string_view()
                                                      : std::string_view(text.begin() + region->beg[i],
                                                                         text.begin() + region->end[i]));
        from = static_cast<std::size_t>(region->end[0]);
        match.before = text.substr(0, static_cast<std::size_t>(region->beg[0]));
        match.after = text.substr(from);
        if (match[0].empty()) from += first_characters(match.after, 1).size();
    }
    return ONIG_MISMATCH;
}

std::string Pattern::replace(std::string_view text, const Rule& rule) const {
    std::string result;
    std::size_t copied = 0;
    for (const Match& match : matches(text)) {
        result += match.before.substr(copied);
        result += rule(match);
        copied = text.size() - match.after.size();
    }
    return result += text.substr(copied);
}

std::string Pattern::replace(std::string_view text, std::string_view replacement) const {
    return replace(text, [&](const Match& match) {
        return match.groups.size() > 1 ? replace_all(replacement, "$1", match[1]) : std::string(replacement);
    });
}
