#pragma once
#include "account/keys.h"
#include "platform/keyring.h"

namespace account {

// The copy of the link in the keyring: three entries. Each of these is one job for a platform::Keyring.
Result<> save_to_credential_store(platform::SecretStore& entries, const CxmAccountData& account);
[[nodiscard]] Result<std::optional<CxmAccountData>> load_from_credential_store(
    platform::SecretStore& entries);
// Succeeds only when the entries are seen to be gone.
Result<> remove_from_credential_store(platform::SecretStore& entries);

}
