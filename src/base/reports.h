#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// What the maker's crash-report service should hear about. Filing never fails visibly, and does nothing while
// no service listens. Tags group and search the reports; extras are JSON values.
struct Report {
    enum class Level : std::uint8_t { info, warning, error };

    Level level = Level::error;
    std::string message;
    std::vector<std::pair<std::string, std::string>> tags;
    std::vector<std::pair<std::string, std::string>> extras;  // name, JSON text
    std::vector<std::string> fingerprint;                     // reports with equal ones are one issue

    Report& tag(std::string name, std::string value) {
        tags.emplace_back(std::move(name), std::move(value));
        return *this;
    }
    Report& extra(std::string name, std::string json) {
        extras.emplace_back(std::move(name), std::move(json));
        return *this;
    }
};

void file_report(const Report& report);
// One listener for the whole process. Called from whatever thread files a report.
void set_report_listener(std::function<void(const Report&)> listener);
