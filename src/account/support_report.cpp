/*
 * Decides whether a problem report goes out under the linked account, with just a reply address,
 * or not at all, and fetches the account's earlier reports. An upload checks the contact details
 * first, then packs the logs, then sends them. The record of rejected keys lives in Support and is
 * passed to each client it creates, so a rejection in one call is known to the next.
 */
#include "account/support_report.h"

#include "account/support_bundle.h"
#include "base/contain.h"
#include "base/log.h"
#include "base/text.h"
#include "base/texts.h"

#include <algorithm>

namespace account {
namespace {

// Of ASCII, or U+0080 to U+009F in their two bytes
bool has_control_character(std::string_view text) {
    unsigned char before = 0;
    for (const char letter : text) {
        const auto byte = static_cast<unsigned char>(letter);
        // U+0085 is C2 85 and is caught, while the no-break space, C2 A0, and "é", C3 A9, pass.
        if (byte < 0x20 || byte == 0x7F || (before == 0xC2 && byte <= 0x9F)) return true;
        before = byte;
    }
    return false;
}

std::optional<std::string> reply_address(const std::optional<std::string>& typed) {
    const std::string_view address = typed ? trim(*typed) : "";
    return address.empty() ? std::nullopt : std::optional(std::string(address));
}

// The broadcast edition may have an account for its server list, but support never sees it.
std::optional<AccountKeys> keys_for(const Support& support) {
    if (support.edition == names::Edition::broadcast) return std::nullopt;
    const auto linked = support.account.current_account();
    return linked ? std::optional(linked->keys()) : std::nullopt;
}

SupportResult<SupportBundle> bundle_of(const Support& support) {
    // Before the bundle is built, so that lines still waiting to be written are in the files it
    // reads.
    flush_log();
    Result<SupportBundle> bundle;
    const auto thrown = contain("support-bundle", [&] {
        bundle = build_support_bundle(support.data_folder, support.clock.wall_now());
    });
    if (thrown) return support_failure("Failed to build bundle: " + *thrown);
    if (!bundle) return support_failure(bundle.error().text);
    return std::move(*bundle);
}

}

bool is_valid_email(std::string_view text) {
    constexpr std::size_t longest = 254;
    // Comparing the words with the text itself refuses blanks inside and at the ends; a comma or
    // semicolon would make it a list of addresses.
    if (text.size() > longest || words(text) != std::vector{text} || has_control_character(text)
        || text.find_first_of(",;") != std::string_view::npos)
        return false;
    const std::vector<std::string_view> halves = split(text, '@');
    if (halves.size() != 2 || halves[0].empty()) return false;
    const std::vector<std::string_view> labels = split(halves[1], '.');
    return labels.size() >= 2 && std::ranges::none_of(labels, &std::string_view::empty);
}

SupportResult<LogUploadResponse> Support::upload_log_bundle(ProblemReport report, const Texts& texts) {
    const std::optional<AccountKeys> keys = keys_for(*this);
    report.email = reply_address(report.email);
    if (report.email && !is_valid_email(*report.email))
        return support_failure(texts.translate("cmd.support_email_invalid"));
    if (!keys && !report.email) return support_failure(texts.translate("cmd.support_need_contact"));

    const SupportBundle bundle = TRY(bundle_of(*this));
    log_info(
        "[HELP] Uploading log bundle ({} log files, {} bytes) to CXM backend (account {}, reply email {})",
        bundle.log_files, bundle.zip.size(), keys ? "linked" : "none", report.email ? "given" : "none");
    const SupportClient client(service, rejected, keys);
    auto ticket = client.upload_logs(bundle.zip, report);
    // Holds for a rejection by the server now and for one remembered from an earlier call. Only
    // this error leads to a second upload; throttling or a lost connection goes back to the
    // caller.
    if (!ticket && ticket.error().code == SupportErrorCode::keys_rejected && keys && report.email) {
        log_info("[HELP] Account keys rejected; sending the report anonymously with the reply email");
        ticket = client.anonymous().upload_logs(bundle.zip, report);
    }
    if (ticket) log_info("[HELP] Log bundle uploaded: ticket {}", excerpt_for_log(ticket->ticket_id));
    return ticket;
}

SupportResult<std::vector<SupportTicket>> Support::list_support_tickets() {
    // Asked first, because keys_for gives this edition no keys either, and the driver would be
    // told to link an account.
    if (edition == names::Edition::broadcast)
        return support_failure("Corvex Castora has no account, so there are no reports to list.");
    const std::optional<AccountKeys> keys = keys_for(*this);
    if (!keys)
        return support_failure(
            "Not linked to a Corvex Durevarudu account. Link your account in Settings to see your reports.");
    return SupportClient(service, rejected, keys).list_tickets();
}

}
