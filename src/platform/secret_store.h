#pragma once
#include "platform/keyring.h"

#include <filesystem>
#include <map>
#include <mutex>
#include <optional>
#include <string>

namespace platform {

// The desktop's keyring, and an encrypted file for what the keyring does not take. A call waits five seconds
// at most: the keyring may ask the user to unlock it.
class SystemSecretStore final : public SecretStore {
public:
    // `service` is the name that the user sees in the keyring.
    SystemSecretStore(std::string service, std::filesystem::path file);

    [[nodiscard]] Result<std::optional<std::string>> read(const std::string& name) override;
    Result<> write(const std::string& name, const std::string& value) override;
    Result<> remove(const std::string& name) override;

    [[nodiscard]] const Keyring& keyring() const { return keyring_; }

private:
    // Newer than what the keyring holds. Empty: removed, but the keyring does not know yet.
    using Entries = std::map<std::string, std::string>;
    // A damaged file is set aside; it is an error when that fails.
    [[nodiscard]] Result<Entries> read_file() const;
    Result<> change_file(const std::string& name, const std::optional<std::string>& value);

    std::string service_;
    std::filesystem::path file_;
    std::mutex mutex_;
    Keyring keyring_;
};

}
