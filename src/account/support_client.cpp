/*
 * Sends problem reports and ticket queries to the support service and turns the outcome into data
 * or a SupportError. Both requests pass through one shared routine, which refuses keys already
 * known as rejected, sends the call and reads the JSON envelope; failures told by a reply's text
 * end in refusal, which picks the error code from the status. A 401 is recorded in the
 * RejectedKeys that the client only references, so other clients built on the same object skip
 * these keys too.
 */
#include "account/support_client.h"

#include "account/envelope.h"
#include "base/digest.h"
#include "base/log.h"

namespace account {
namespace {

using namespace std::chrono_literals;

constexpr LogTarget log{"corvex_lumora_lib::support::api"};

struct TicketList {
    std::vector<SupportTicket> tickets;
};
constexpr auto description(Of<TicketList>) { return record("TicketList", field<&TicketList::tickets>()); }

// Only this hash is kept, not the keys. The byte 0xFF cannot occur in UTF-8 text, so it marks
// where each key ends: without it, "ab" with "c" and "a" with "bc" would hash alike.
std::string keys_fingerprint(const AccountKeys& keys) {
    return sha256_hex(keys.key_1 + '\xFF' + keys.key_2 + '\xFF');
}

// Gives nothing for a status without a text of its own, such as 400, and the caller then adds its
// own fallback. The range 502 to 504 must be tested before the wider 5xx.
std::optional<std::string> server_trouble_text(long status) {
    if (status == 404) return "The support endpoint is unavailable right now. Please try again later.";
    if (status >= 502 && status <= 504)
        return "The support server is temporarily unavailable. Please try again in a few minutes.";
    if (status >= 500) return "The support server hit an error. Please try again later.";
    return std::nullopt;
}

std::string upload_error_text(long status) {
    if (status == 429) return "Too many uploads. Please wait a bit before trying again.";
    // A status below 400 gets here when the body could not be read as an envelope, or reported a
    // failure without a reason, as with a 200 carrying HTML.
    if (status < 400) return "Unexpected error uploading logs. Please try again later.";
    return server_trouble_text(status).value_or("The upload was rejected. Please try again later.");
}

std::string list_error_text(long status) {
    if (status == 429) return "Too many requests. Please wait a bit before trying again.";
    return server_trouble_text(status).value_or(
        "Couldn't load your reports right now. Please try again later.");
}

std::vector<platform::FormPart> form_of(const ProblemReport& report, const std::optional<AccountKeys>& keys,
                                        std::string_view bundle) {
    std::vector<platform::FormPart> form{{"appName", report.app_name}, {"appVersion", report.app_version}};
    // Absent values are left out of the form instead of being sent empty; an anonymous client thus
    // sends no key parts at all.
    if (keys) form.insert(form.end(), {{"key_1", keys->key_1}, {"key_2", keys->key_2}});
    if (report.email) form.push_back({"email", *report.email});
    if (report.os) form.push_back({"os", *report.os});
    if (report.title) form.push_back({"bugTitle", *report.title});
    if (report.description) form.push_back({"bugDescription", *report.description});
    form.push_back(
        {.name = "logBundle", .content = bundle, .file_name = "logs.zip", .content_type = "application/zip"});
    return form;
}

tl::unexpected<SupportError> keys_rejected() {
    return tl::unexpected(SupportError{.code = SupportErrorCode::keys_rejected});
}

}

bool RejectedKeys::are_keys_rejected(const AccountKeys& keys) const {
    return *fingerprint_.get() == keys_fingerprint(keys);
}

void RejectedKeys::mark_keys_rejected(const AccountKeys& keys) { fingerprint_.set(keys_fingerprint(keys)); }

// How the log speaks of a call, and what the driver is told when the service gives no reason.
struct SupportClient::Endpoint {
    std::string_view name, skipped, doing, body;
    std::string (*error_text)(long status);
};

// Without keys, a 401 has nothing to record but still returns keys_rejected. That error drops the
// message, even one from the service.
tl::unexpected<SupportError> SupportClient::refusal(long status, std::string message) const {
    if (status == 429) return tl::unexpected(SupportError{SupportErrorCode::throttled, std::move(message)});
    if (status != 401) return support_failure(std::move(message));
    if (keys_) {
        log.info("[support] Server rejected the account keys (401); not sending them again this session");
        rejected_.mark_keys_rejected(*keys_);
    }
    return keys_rejected();
}

// The body decides; the status only says what kind of failure it is.
template <class Data>
SupportResult<std::optional<Data>> SupportClient::call(const Endpoint& endpoint, ServiceCall request,
                                                       std::string email) const {
    // Checked before anything is sent, so a rejected pair costs no request. A client without keys
    // goes on.
    if (keys_ && rejected_.are_keys_rejected(*keys_)) {
        log.info("[support] Skipping {}: these keys were rejected earlier this session", endpoint.skipped);
        return keys_rejected();
    }
    request.time_limit = 60s;
    request.connect_limit = 10s;
    const auto reply = call_service(service_, std::move(request));
    if (!reply) {
        log.info("[support] Network error {}: {}", endpoint.doing, reply.error().text);
        return support_failure("Couldn't reach the support server. Check your internet and try again.");
    }
    if (!reply->body) {
        log.info("[support] Failed to read {}: {}", endpoint.body, reply->body.error().text);
        return support_failure("The support server returned an unexpected response. Please try again later.");
    }
    auto answer = from_json<Envelope<Data>>(*reply->body);
    if (!answer) {
        // An error page may echo the request, so the keys and the reply address go along as
        // secrets for both excerpts.
        const AccountKeys keys = keys_.value_or(AccountKeys());
        const std::vector secrets{keys.key_1, keys.key_2, std::move(email)};
        log.info("[support] Non-JSON response from {} endpoint (status {}): {} | body: {}", endpoint.name,
                 status_text(reply->status), excerpt_for_log(answer.error().text, secrets),
                 excerpt_for_log(*reply->body, secrets));
        // The status still counts here: a 401 with an HTML page marks the keys as rejected.
        return refusal(reply->status, endpoint.error_text(reply->status));
    }
    // Success in the body wins over the status, and the data may still be missing; each caller
    // decides what that means.
    if (answer->success) return std::move(answer->data);
    return refusal(reply->status, answer->error.value_or(endpoint.error_text(reply->status)));
}

SupportResult<LogUploadResponse> SupportClient::upload_logs(std::string_view bundle,
                                                            const ProblemReport& report) const {
    constexpr Endpoint upload{"support", "keyed upload", "on log upload", "response body", upload_error_text};
    ServiceCall request{.path = "/cxl/support/upload", .form = form_of(report, keys_, bundle)};
    auto ticket = TRY(call<LogUploadResponse>(upload, std::move(request), report.email.value_or("")));
    if (!ticket)
        return support_failure(
            "The server accepted the upload but didn't return a ticket. Please try again.");
    return std::move(*ticket);
}

SupportResult<std::vector<SupportTicket>> SupportClient::list_tickets() const {
    constexpr Endpoint list{"list", "ticket list", "listing tickets", "list response body", list_error_text};
    if (!keys_)
        return support_failure("Link your Corvex Durevarudu account in Settings to see your reports.");
    ServiceCall request{.path = "/cxl/support/list", .json = to_json(*keys_)};
    // Success without data counts as no reports, whereas an upload without data is a failure.
    return TRY(call<TicketList>(list, std::move(request), "")).value_or(TicketList()).tickets;
}

}
