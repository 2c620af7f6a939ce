#include "account/link.h"

#include "account/envelope.h"
#include "account/log.h"
#include "base/record/json.h"
#include "base/texts.h"

namespace account {
namespace {

struct VerifyData {
    bool verified = false;
};
constexpr auto description(Of<VerifyData>) {
    return record("VerifyData", field<&VerifyData::verified>(required));
}

// No envelope: an `error` of whatever kind is not looked at.
struct VerifyResponse {
    bool success = false;
    std::optional<VerifyData> data;
};
constexpr auto description(Of<VerifyResponse>) {
    return record("VerifyResponse", field<&VerifyResponse::success>(required),
                  field<&VerifyResponse::data>());
}

struct DriverInfoRequest {
    std::string key_1, key_2, app_version;
};
constexpr auto description(Of<DriverInfoRequest>) {
    using Self = DriverInfoRequest;
    return record("DriverInfoRequest", field<&Self::key_1>(), field<&Self::key_2>(),
                  field<&Self::app_version>());
}

std::string refusal_of_keys(long status) {
    switch (status) {
        case 400: return "Invalid request. Please check your keys.";
        case 405: return "Server error. Please try again later.";
        case 429: return "Too many attempts. Please wait a few minutes and try again.";
        default: return "Server error: " + status_text(status);
    }
}

Result<> verify(const Service& service, const AccountKeys& keys) {
    if (!is_valid_key_format(keys.key_1, "CXL")) return fail("Invalid Key 1 format. Expected CXL-XXXXXX");
    if (!is_valid_key_format(keys.key_2, "VAL"))
        return fail("Invalid Validation Key format. Expected VAL-XXXXXX");
    const auto reply = call_service(service, {.path = "/cxl/verify", .json = to_json(keys)});
    if (!reply) {
        account_log.info("CXM verification request failed: {}", reply.error().text);
        return fail("Network error: {}", reply.error().text);
    }
    if (!is_success(reply->status)) return fail("{}", refusal_of_keys(reply->status));
    const auto answer = reply->body.and_then(from_json<VerifyResponse>);
    if (!answer) {
        account_log.info("Failed to parse CXM response: {}", excerpt_for_log(answer.error().text));
        return fail("Invalid response from server");
    }
    if (!answer->success) return fail("Verification failed");
    if (!answer->data) return fail("Invalid response: missing data");
    if (!answer->data->verified) return fail("Invalid linking keys. Please check your keys and try again.");
    return {};
}

Result<> verify_and_link(const AccountLink& link, const AccountKeys& typed, const Texts& texts) {
    const AccountKeys keys{in_capitals(typed.key_1), in_capitals(typed.key_2)};
    TRY(verify(link.service, keys));
    const auto now =
        std::chrono::floor<std::chrono::seconds>(link.clock.wall_now().time_since_epoch()).count();
    if (!link.account.save({keys.key_1, keys.key_2, now < 0 ? 0 : static_cast<std::uint64_t>(now)})) {
        const std::string text = texts.translate("cmd.credentials_save_failed");
        account_log.info("Failed to save account data: {}", text);
        return fail("Failed to save credentials securely: {}", text);
    }
    if (link.reset_fetch_schedule) link.reset_fetch_schedule();
    account_log.info("CXM account linked successfully (stored securely)");
    return {};
}

tl::unexpected<Error> told(const Texts& texts, std::string_view key, const NamedValues& values = {}) {
    return fail("{}", texts.translate(key, values));
}

Result<DriverInfo> driver_in(const platform::HttpReply& reply, const Texts& texts) {
    const auto answer = reply.body.and_then(from_json<Envelope<DriverInfo>>);
    if (!answer) {
        account_log.info("Failed to parse CXM driver info response: {}",
                         excerpt_for_log(answer.error().text));
        return told(texts, "cmd.invalid_server_response");
    }
    if (!answer->success) {
        const std::string text = answer->error.value_or("Session expired. Please link your account again.");
        account_log.info("CXM API returned success=false: {}", excerpt_for_log(text));
        return fail("{}", text);
    }
    if (!answer->data) return told(texts, "cmd.no_data_returned");
    if (answer->data->verified) return *answer->data;
    account_log.info("CXM API returned verified=false");
    return told(texts, "cmd.session_expired");
}

}

LinkResult AccountLink::verify_cxm_keys(const AccountKeys& typed, const Texts& texts) const {
    log_info("Verifying CXM linking keys...");
    if (const auto linked = verify_and_link(*this, typed, texts); !linked) {
        log_info("CXM account linking failed: {}", linked.error().text);
        return {.success = false, .error = linked.error().text};
    }
    log_info("CXM account linked successfully");
    return {.success = true};
}

Result<DriverInfo> AccountLink::get_driver_info(const Texts& texts) const {
    const auto linked = account.current_account();
    if (!linked) return told(texts, "cmd.cxm_not_linked");
    const DriverInfoRequest request{linked->key_1, linked->key_2, app_version};
    const auto reply = call_service(service, {.path = "/cxl/driverinfo", .json = to_json(request)});
    if (!reply) {
        account_log.info("CXM driver info request failed: {}", reply.error().text);
        return told(texts, "cmd.network_error", {{"e", reply.error().text}});
    }
    if (reply->status == 401) {
        account_log.info("CXM API returned 401 - keys may be invalid or server-side delay");
        return told(texts, "cmd.session_expired");
    }
    if (reply->status == 429) return told(texts, "cmd.too_many_requests");
    if (!is_success(reply->status))
        return told(texts, "cmd.server_error", {{"status", status_text(reply->status)}});
    return driver_in(*reply, texts);
}

}
