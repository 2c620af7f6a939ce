#pragma once
#include "app/failures.h"
#include "base/clock.h"
#include "base/guarded.h"
#include "base/reports.h"
#include "base/threads.h"

#include <chrono>
#include <future>
#include <optional>
#include <string>

namespace app {

// Where reports go: https://KEY@HOST/PROJECT. The key is never logged.
struct ReportService {
    std::string address, key;
};
[[nodiscard]] std::optional<ReportService> report_service(const std::string& dsn);

// Sends what the program files with file_report, if there is a service. Its thread starts with the first
// report.
class CrashReports {
public:
    explicit CrashReports(std::optional<ReportService> service);
    ~CrashReports();
    CrashReports(const CrashReports&) = delete;
    CrashReports& operator=(const CrashReports&) = delete;

    // How long the program took to start.
    void start_took(WallTime from, WallTime to);
    // Waits for what is on its way, but no longer than this.
    void finish(std::chrono::milliseconds limit);

private:
    void send(std::string envelope);

    std::optional<ReportService> service_;
    Guarded<ReportScope> scope_;
    BlockingPool sender_{1};
    Guarded<std::future<Result<>>> last_;
};

// The service that the environment names, or that of this build. None: no reports.
[[nodiscard]] std::optional<ReportService> chosen_report_service();

}
