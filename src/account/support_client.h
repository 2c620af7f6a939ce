#pragma once
#include "account/keys.h"
#include "account/service.h"
#include "account/support_records.h"
#include "base/guarded.h"

namespace account {

// The last pair of keys that support has rejected. It is not sent again until the program ends.
class RejectedKeys {
public:
    [[nodiscard]] bool are_keys_rejected(const AccountKeys& keys) const;
    void mark_keys_rejected(const AccountKeys& keys);

private:
    Snapshot<std::string> fingerprint_;
};

// Talks to the service's support, with keys or without. A call waits for a minute at most, and is never
// repeated.
class SupportClient {
public:
    SupportClient(const Service& service, RejectedKeys& rejected, std::optional<AccountKeys> keys)
        : service_(service), rejected_(rejected), keys_(std::move(keys)) {}

    [[nodiscard]] SupportClient anonymous() const { return {service_, rejected_, std::nullopt}; }

    [[nodiscard]] SupportResult<LogUploadResponse> upload_logs(std::string_view bundle,
                                                               const ProblemReport& report) const;
    [[nodiscard]] SupportResult<std::vector<SupportTicket>> list_tickets() const;

private:
    struct Endpoint;
    template <class Data>
    SupportResult<std::optional<Data>> call(const Endpoint& endpoint, ServiceCall request,
                                            std::string email) const;
    [[nodiscard]] tl::unexpected<SupportError> refusal(long status, std::string message) const;

    const Service& service_;
    RejectedKeys& rejected_;
    std::optional<AccountKeys> keys_;
};

}
