#pragma once
#include "account/link.h"
#include "account/support_report.h"
#include "app/state.h"

namespace app {

// The maker's service, the driver's link to an account there, and problem reports.
struct Account {
    Account(AppState& state, const platform::Keyring& keyring);

    const account::Service service;
    account::LinkedAccount linked;
    account::AccountLink link;
    account::Support support;
};

}
