#pragma once
#include "account/linked_account.h"
#include "account/support_client.h"
#include "base/clock.h"
#include "names/edition.h"

class Texts;

namespace account {

[[nodiscard]] bool is_valid_email(std::string_view text);

// Problem reports: decides under which name the service gets them, the account's or only a reply address.
struct Support {
    const Service& service;
    const LinkedAccount& account;
    const Clock& clock;
    names::Edition edition;
    std::filesystem::path data_folder;
    RejectedKeys rejected = {};

    [[nodiscard]] SupportResult<LogUploadResponse> upload_log_bundle(ProblemReport report,
                                                                     const Texts& texts);
    [[nodiscard]] SupportResult<std::vector<SupportTicket>> list_support_tickets();
};

}
