#include "platform/secret_store.h"

#include "base/record/json.h"
#include "platform/read_file.h"
#include "platform/replace_file.h"
#include "platform/seal.h"

#include <filesystem>

namespace platform {

SystemSecretStore::SystemSecretStore(std::string service, std::filesystem::path file)
    : service_(std::move(service)), file_(std::move(file)), keyring_(desktop_keyring(service_)) {}

Result<std::optional<std::string>> SystemSecretStore::read(const std::string& name) {
    const std::lock_guard guard(mutex_);
    const Entries entries = TRY(read_file());
    if (const auto entry = entries.find(name); entry != entries.end())
        return entry->second.empty() ? std::nullopt : std::optional(entry->second);
    return keyring_.ask([name](SecretStore& keyring) { return keyring.read(name); });
}

Result<> SystemSecretStore::write(const std::string& name, const std::string& value) {
    const std::lock_guard guard(mutex_);
    const auto kept =
        keyring_.ask([name, value](SecretStore& keyring) { return keyring.write(name, value); });
    return change_file(name, kept ? std::nullopt : std::optional(value));
}

Result<> SystemSecretStore::remove(const std::string& name) {
    const std::lock_guard guard(mutex_);
    const auto removed = keyring_.ask([name](SecretStore& keyring) { return keyring.remove(name); });
    return change_file(name, removed ? std::nullopt : std::optional<std::string>(""));
}

Result<SystemSecretStore::Entries> SystemSecretStore::read_file() const {
    std::error_code hidden;
    if (!std::filesystem::exists(file_, hidden) && !hidden) return Entries{};
    const auto sealed = platform::read_file(file_);
    if (!sealed) return fail("The stored secrets cannot be read: {}", sealed.error().text);
    if (sealed->empty()) return Entries{};
    if (auto entries = from_json<Entries>(unseal(*sealed, service_).value_or(""))) return entries;
    constexpr std::string_view reason = "The stored secrets are damaged, or from another machine";
    if (!set_aside(file_, reason, std::chrono::system_clock::now())) return fail("{}", reason);
    return Entries{};
}

Result<> SystemSecretStore::change_file(const std::string& name, const std::optional<std::string>& value) {
    Entries entries = TRY(read_file());
    if (!value && !entries.contains(name)) return {};
    if (value)
        entries[name] = *value;
    else
        entries.erase(name);
    return replace_private_file(file_, seal(to_json(entries), service_));
}

}
