#pragma once
#include "account/keys.h"
#include "base/guarded.h"
#include "platform/keyring.h"

#include <filesystem>
#include <mutex>

namespace account {

// The driver's link to an account: in memory for this run, and for the next in an encrypted file and in the
// keyring. Either copy is enough. Asking for the link waits for neither.
class LinkedAccount {
public:
    // Loads the link. Whatever fails is logged and leaves the program unlinked.
    LinkedAccount(std::filesystem::path data_folder, platform::Keyring keyring);

    [[nodiscard]] std::optional<CxmAccountData> current_account() const { return *account_.get(); }
    [[nodiscard]] bool is_linked() const { return account_.get()->has_value(); }

    // False: neither copy could be written, and the link stays as it was.
    [[nodiscard]] bool save(const CxmAccountData& account);
    // What cannot be removed now is removed at a later start, and never read before.
    void clear_account();

private:
    void migrate_legacy_account_file() const;
    [[nodiscard]] std::optional<CxmAccountData> load_account() const;
    [[nodiscard]] std::optional<CxmAccountData> load_from_keyring() const;
    Result<> save_to_keyring(const CxmAccountData& account) const;
    [[nodiscard]] bool delete_legacy_file() const;
    void remove_copies() const;

    const std::filesystem::path folder_, legacy_file_, unlink_marker_;
    const platform::Keyring keyring_;
    std::mutex changing_;  // so that file, keyring and memory end with the same keys
    Snapshot<std::optional<CxmAccountData>> account_;
};

}
