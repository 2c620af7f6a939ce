/*
 * Turns an exception thrown by a piece of work into a returned text, a log line and a report. With
 * a KnownFailures, a repeated failure is still returned to the caller but neither logged nor
 * reported again.
 */
#include "base/contain.h"

#include "base/log.h"
#include "base/record/json.h"
#include "base/reports.h"
#include "base/throw_site.h"

#include <algorithm>
#include <exception>

bool KnownFailures::is_news(std::string_view name, std::string_view thrown) {
    constexpr std::ptrdiff_t most_of_one = 10;  // a text may hold a number that changes each time
    // The line break closes the name, so failures of "load" do not count those of "loader".
    const std::string of_this = fmt::format("{}\n", name);
    const auto so_far =
        std::ranges::count_if(known_, [&](const std::string& text) { return text.starts_with(of_this); });
    // The tenth different text for a name is still news; the eleventh is not, and is not stored
    // either, which bounds the set.
    return so_far < most_of_one && known_.insert(of_this + std::string(thrown)).second;
}

std::optional<std::string> run_contained(std::string_view name, const std::function<void()>& work,
                                         KnownFailures* known) {
    std::string thrown;
    try {
        work();
        return std::nullopt;
    } catch (const ThrowSiteProbe&) {  // only sees where it was thrown
    } catch (const std::exception& error) {
        thrown = error.what();
    } catch (...) {
        thrown = "an unknown exception";
    }
    if (known && !known->is_news(name, thrown)) return thrown;
    const std::string place = place_of_throw();
    log_error("[FAILURE] {} ended by: {} ({})", name, thrown, place);
    Report report{.message = fmt::format("{} ended by: {}", name, thrown)};
    file_report(report.tag("panic.thread", std::string(name)).extra("panic.location", json_quoted(place)));
    return thrown;
}
