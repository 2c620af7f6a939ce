#include "app/crash_reports.h"

#include "app/app_context.h"
#include "app/build_settings.h"
#include "app/shutdown.h"
#include "base/random.h"
#include "base/record/json.h"
#include "base/row_for.h"
#include "base/text.h"
#include "platform/http_client.h"

#include <curl/curl.h>

#include <algorithm>
#include <cstdlib>
#include <map>
#include <random>

namespace app {
namespace {

using namespace std::chrono_literals;

double unix_seconds(WallTime time) { return std::chrono::duration<double>(time.time_since_epoch()).count(); }

std::string environment_or(const char* variable, std::string_view otherwise) {
    const char* value = std::getenv(variable);
    return std::string(value && *value ? value : otherwise);
}

struct Breadcrumbs {
    std::vector<Breadcrumb> values;
};
constexpr auto description(Of<Breadcrumbs>) { return record("Breadcrumbs", field<&Breadcrumbs::values>()); }

// The service's own form of a report.
struct ServiceEvent {
    std::string event_id = random_hex(16), platform = "native", server_name = "redacted";
    std::string release{release_name}, environment = environment_or("SENTRY_ENVIRONMENT", "production");
    std::string level, message;
    double timestamp = unix_seconds(std::chrono::system_clock::now());
    std::map<std::string, std::string> tags;
    std::map<std::string, JsonText> extra;
    Breadcrumbs breadcrumbs;
    std::optional<std::vector<std::string>> fingerprint;
};
constexpr auto description(Of<ServiceEvent>) {
    using E = ServiceEvent;
    return record("ServiceEvent", field<&E::event_id>(), field<&E::platform>(), field<&E::server_name>(),
                  field<&E::release>(), field<&E::environment>(), field<&E::level>(), field<&E::message>(),
                  field<&E::timestamp>(), field<&E::tags>(), field<&E::extra>(), field<&E::breadcrumbs>(),
                  field<&E::fingerprint>());
}

std::string envelope(std::string_view id, std::string_view type, std::string_view json) {
    return fmt::format("{{\"event_id\":\"{}\"}}\n{{\"type\":\"{}\"}}\n{}\n", id, type, json);
}

std::string event_of(const Report& report, const ReportScope& scope) {
    constexpr std::array<std::string_view, 3> levels{"info", "warning", "error"};
    ServiceEvent event{.level = std::string(row_for(levels, report.level)),
                       .message = report.message,
                       .tags = scope.tags,
                       .extra = scope.extra,
                       .breadcrumbs = {scope.breadcrumbs}};
    for (const auto& [name, value] : report.tags) event.tags[name] = value;
    for (const auto& [name, json] : report.extras) event.extra[name].text = json;
    if (!report.fingerprint.empty()) event.fingerprint = report.fingerprint;
    return envelope(event.event_id, "event", to_json(event));
}

// A start, as the service's "performance transaction".
struct Trace {
    std::string trace_id = random_hex(16), span_id = random_hex(8), op = "startup";
};
constexpr auto description(Of<Trace>) {
    return record("Trace", field<&Trace::trace_id>(), field<&Trace::span_id>(), field<&Trace::op>());
}
struct StartTransaction {
    std::string event_id = random_hex(16), type = "transaction", transaction = "app.startup";
    std::string platform = "native", server_name = "redacted", release{release_name};
    double start_timestamp = 0, timestamp = 0;
    std::map<std::string, Trace> contexts{{"trace", {}}};
};
constexpr auto description(Of<StartTransaction>) {
    using T = StartTransaction;
    return record("StartTransaction", field<&T::event_id>(), field<&T::type>(), field<&T::transaction>(),
                  field<&T::platform>(), field<&T::server_name>(), field<&T::release>(),
                  field<&T::start_timestamp>(), field<&T::timestamp>(), field<&T::contexts>());
}

std::string start_of(WallTime from, WallTime to) {
    const StartTransaction start{.start_timestamp = unix_seconds(from), .timestamp = unix_seconds(to)};
    return envelope(start.event_id, start.type, to_json(start));
}

bool is_failure(const Report& report) {
    return std::ranges::any_of(report.tags, [](const auto& tag) { return tag.first == "panic.thread"; });
}

void post(const ReportService& service, const std::string& envelope) {
    const std::string who =
        fmt::format("X-Sentry-Auth: Sentry sentry_version=7, sentry_client={}, sentry_key={}",
                    replace_all(release_name, "@", "/"), service.key);
    (void)platform::http_request({.address = service.address,
                                  .headers = {who, "Content-Type: application/x-sentry-envelope"},
                                  .body = envelope});
}

}

std::optional<ReportService> report_service(const std::string& dsn) {
    const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> url(curl_url(), curl_url_cleanup);
    if (curl_url_set(url.get(), CURLUPART_URL, dsn.c_str(), 0) != CURLUE_OK) return std::nullopt;
    const auto part = [&](CURLUPart which) {
        char* text = nullptr;
        if (curl_url_get(url.get(), which, &text, 0) != CURLUE_OK) return std::string();
        const std::unique_ptr<char, decltype(&curl_free)> owned(text, curl_free);
        return std::string(text);
    };
    const std::string key = part(CURLUPART_USER), path = part(CURLUPART_PATH), port = part(CURLUPART_PORT);
    const std::size_t project = path.rfind('/') + 1;
    if (key.empty() || project == path.size()) return std::nullopt;
    return ReportService{
        .address = fmt::format("{}://{}{}{}{}api/{}/envelope/", part(CURLUPART_SCHEME), part(CURLUPART_HOST),
                               port.empty() ? "" : ":", port, path.substr(0, project), path.substr(project)),
        .key = key};
}

std::optional<ReportService> chosen_report_service() {
    const char* chosen = std::getenv("SENTRY_DSN");  // empty: the user wants no reports sent
    return report_service(std::string(chosen ? chosen : build_settings::crash_reports));
}

CrashReports::CrashReports(std::optional<ReportService> service) : service_(std::move(service)) {
    set_report_listener([this](const Report& report) {
        const auto scope = scope_.lock();
        if (is_failure(report) && explain_failure(report, std::chrono::system_clock::now(), *scope)) leave(0);
        if (service_) send(event_of(report, *scope));
    });
    if (service_) fmt::print("[Sentry] Initialized - error tracking and performance monitoring enabled\n");
    std::fflush(stdout);
}

CrashReports::~CrashReports() { set_report_listener({}); }

void CrashReports::start_took(WallTime from, WallTime to) {
    constexpr double sent_share = 0.1;
    if (service_ && std::random_device()() < sent_share * std::random_device::max()) send(start_of(from, to));
}

void CrashReports::finish(std::chrono::milliseconds limit) {
    const auto last = last_.lock();
    if (last->valid()) last->wait_for(limit);
}

void CrashReports::send(std::string envelope) {
    // Sent one after another, so the last one's end is the end of all.
    *last_.lock() =
        sender_.run("crash-report", [this, envelope = std::move(envelope)] { post(*service_, envelope); });
}

}
