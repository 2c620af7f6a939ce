#pragma once
#include "account/linked_account.h"
#include "account/service.h"
#include "base/clock.h"

class Texts;

namespace account {

struct LinkResult {
    bool success = false;
    std::optional<std::string> error;
};
constexpr auto description(Of<LinkResult>) {
    return record("LinkResult", field<&LinkResult::success>(), field<&LinkResult::error>());
}

struct DriverInfo {
    bool verified = false;
    std::optional<std::string> first_name, last_name, email;
    std::optional<double> elo, sr;  // the ratings of pace and of safety
};
constexpr auto description(Of<DriverInfo>) {
    using Self = DriverInfo;
    return record("DriverInfo", field<&Self::verified>(required), field<&Self::first_name>(),
                  field<&Self::last_name>(), field<&Self::email>(), field<&Self::elo>(), field<&Self::sr>());
}

// What the account asks of the service. Both calls wait for it, 15 s at most.
struct AccountLink {
    const Service& service;
    LinkedAccount& account;
    const Clock& clock;
    std::string app_version;
    std::function<void()> reset_fetch_schedule = {};  // of the server list, which has new keys to ask with

    // Has the service verify the keys as they were typed, and keeps them. After a failure the old link stays.
    [[nodiscard]] LinkResult verify_cxm_keys(const AccountKeys& typed, const Texts& texts) const;
    [[nodiscard]] Result<DriverInfo> get_driver_info(const Texts& texts) const;
};

}
