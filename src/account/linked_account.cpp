#include "account/linked_account.h"

#include "account/account_entries.h"
#include "account/account_file.h"
#include "account/log.h"
#include "base/record/json.h"
#include "platform/read_file.h"
#include "platform/replace_file.h"

namespace fs = std::filesystem;

namespace account {
namespace {

bool is_there(const fs::path& file) {
    std::error_code ignored;
    return fs::exists(file, ignored);
}

void remove_quietly(const fs::path& file) {
    std::error_code ignored;
    fs::remove(file, ignored);
}

void log_keyring_failure(const Error& error) {
    if (error.code == platform::Keyring::silent)
        account_log.info("Keyring save timed out after 5s (encrypted file fallback available)");
    else if (error.code == platform::Keyring::job_failed)
        account_log.info("Keyring save task panicked: {}", error.text);
    else
        account_log.info("Keyring save failed (encrypted file fallback available): {}", error.text);
}

}

LinkedAccount::LinkedAccount(fs::path data_folder, platform::Keyring keyring)
    : folder_(std::move(data_folder)),
      legacy_file_(folder_ / "cxm_account.json"),
      unlink_marker_(folder_ / "cxm_account.unlinked"),
      keyring_(std::move(keyring)) {
    if (is_there(unlink_marker_)) {
        remove_copies();
        return;
    }
    migrate_legacy_account_file();
    account_.set(load_account());
}

bool LinkedAccount::save(const CxmAccountData& account) {
    const std::lock_guard alone(changing_);
    const Result<> in_file = save_to_encrypted_file(folder_, account);
    if (in_file)
        account_log.info("CXM credentials saved to encrypted file fallback");
    else
        account_log.info("Failed to save to encrypted file fallback: {}", in_file.error().text);
    const Result<> in_keyring = save_to_keyring(account);
    if (!in_keyring) log_keyring_failure(in_keyring.error());
    if (!in_file && !in_keyring) return false;
    remove_quietly(unlink_marker_);
    account_.set(account);
    return true;
}

void LinkedAccount::clear_account() {
    const std::lock_guard alone(changing_);
    account_.set(std::nullopt);
    if (const auto marked = platform::replace_file(unlink_marker_, ""); !marked)
        account_log.info("Failed to note the unlinking: {}", marked.error().text);
    remove_copies();
    account_log.info("CXM account unlinked (removed from all storage)");
}

// The marker stays while a copy may be left: the keyring is locked, or a slow write is still to land in it.
void LinkedAccount::remove_copies() const {
    const Result<> keyring = keyring_.ask(remove_from_credential_store);
    if (keyring)
        account_log.info("CXM credentials removed from OS keychain");
    else
        account_log.info("CXM credentials will be removed from OS keychain at the next start: {}",
                         keyring.error().text);
    const Result<> file = delete_encrypted_file(folder_);
    if (!file) account_log.info("{}", file.error().text);
    if (delete_legacy_file() && keyring && file) remove_quietly(unlink_marker_);
}

bool LinkedAccount::delete_legacy_file() const {
    std::error_code error;
    fs::remove(legacy_file_, error);
    if (error) account_log.info("Failed to delete legacy CXM account file: {}", error.message());
    return !error;
}

Result<> LinkedAccount::save_to_keyring(const CxmAccountData& account) const {
    return keyring_.ask(
        [account](platform::SecretStore& entries) { return save_to_credential_store(entries, account); });
}

void LinkedAccount::migrate_legacy_account_file() const {
    if (!is_there(legacy_file_)) return;
    account_log.info("Found legacy cxm_account.json - migrating to secure storage...");
    const auto text = platform::read_file(legacy_file_);
    if (!text) return account_log.info("Failed to read legacy CXM account file: {}", text.error().text);
    const auto account = from_json<CxmAccountData>(*text);
    if (!account) {
        account_log.info("Failed to parse legacy CXM account file: {}",
                         excerpt_for_log(account.error().text));
        return remove_quietly(legacy_file_);
    }
    if (const auto moved = save_to_keyring(*account); !moved) {
        account_log.info("Failed to migrate CXM account to keyring: {}", moved.error().text);
        const bool has_newer_link = load_from_encrypted_file(folder_).value_or(std::nullopt).has_value();
        if (const auto saved = has_newer_link ? Result<>() : save_to_encrypted_file(folder_, *account);
            !saved)
            return account_log.info("Failed to save to encrypted file fallback: {}", saved.error().text);
    }
    if (delete_legacy_file())
        account_log.info("Migrated CXM account to secure storage and deleted plaintext file");
}

std::optional<CxmAccountData> LinkedAccount::load_account() const {
    const auto account = load_from_encrypted_file(folder_);
    if (account && *account) {
        account_log.info("CXM account loaded from encrypted file");
        return *account;
    }
    if (account)
        account_log.info("No CXM account in encrypted file, checking OS keychain fallback...");
    else
        account_log.info("Failed to load CXM account from encrypted file: {}, trying OS keychain...",
                         account.error().text);
    return load_from_keyring();
}

std::optional<CxmAccountData> LinkedAccount::load_from_keyring() const {
    const auto account = keyring_.ask(load_from_credential_store);
    if (!account) {
        account_log.info("Failed to load CXM account from keyring: {}", account.error().text);
        return std::nullopt;
    }
    if (!*account) {
        account_log.info("No CXM account found in keychain");
        return std::nullopt;
    }
    if (const auto seeded = save_to_encrypted_file(folder_, **account); !seeded)
        account_log.info("Failed to seed encrypted file from keychain: {}", seeded.error().text);
    account_log.info("CXM account loaded from OS keychain (encrypted file reseeded)");
    return *account;
}

}
