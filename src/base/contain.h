#pragma once
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>

// What has been reported already, for work that may fail in the same way thirty times a second.
class KnownFailures {
public:
    [[nodiscard]] bool is_news(std::string_view name, std::string_view thrown);

private:
    std::set<std::string> known_;
};

[[nodiscard]] std::optional<std::string> run_contained(std::string_view name,
                                                       const std::function<void()>& work,
                                                       KnownFailures* known);

// Runs `work`. When it throws: logs and reports that with `name` and the place that threw, unless it is
// `known`, and answers what was thrown.
template <class Work>
std::optional<std::string> contain(std::string_view name, Work&& work, KnownFailures* known = nullptr) {
    return run_contained(name, std::ref(work), known);  // a reference allocates nothing
}
