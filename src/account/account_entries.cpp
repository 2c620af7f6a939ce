#include "account/account_entries.h"

#include "account/log.h"
#include "base/numbers.h"

#include <array>

namespace account {
namespace {

constexpr std::array<std::string_view, 3> members{"key_1", "key_2", "linked_at"};

std::string entry_of(std::string_view member) { return "cxm_" + std::string(member); }

Result<std::string> read_existing(platform::SecretStore& entries, std::string_view member) {
    auto value = TRY(entries.read(entry_of(member)));
    if (!value) return fail("No such entry");
    return std::move(*value);
}

tl::unexpected<Error> unreadable(std::string_view member, const Error& error) {
    auto failure = fail("Failed to read {} from keyring: {}", member, error.text);
    account_log.info("{}", failure.value().text);
    return failure;
}

std::uint64_t read_linked_at(platform::SecretStore& entries) {
    const auto text = read_existing(entries, "linked_at");
    if (!text) {
        account_log.info("Failed to read linked_at from keyring: {}, defaulting to 0", text.error().text);
        return 0;
    }
    account_log.info("Found linked_at in keyring: {}", *text);
    return number_from<std::uint64_t>(text->substr(text->starts_with('+') ? 1 : 0)).value_or(0);
}

}

Result<> save_to_credential_store(platform::SecretStore& entries, const CxmAccountData& account) {
    account_log.info("Saving CXM credentials to OS keychain...");
    const std::array values{account.key_1, account.key_2, std::to_string(account.linked_at)};
    for (std::size_t i = 0; i < members.size(); ++i) {
        if (const auto saved = entries.write(entry_of(members[i]), values[i]); !saved)
            return fail("Failed to save {} to keyring: {}", members[i], saved.error().text);
        account_log.info("Saved {} to keyring", members[i]);
    }
    account_log.info("Verifying keyring save...");
    const auto key_1 = read_existing(entries, "key_1"), key_2 = read_existing(entries, "key_2"),
               linked_at = read_existing(entries, "linked_at");
    if (key_1 == account.key_1 && key_2 == account.key_2 && linked_at) {
        account_log.info("CXM credentials saved and verified in OS keychain");
        return {};
    }
    account_log.info("Keyring verification failed: key_1={}, key_2={}, linked_at={}", key_1.has_value(),
                     key_2.has_value(), linked_at.has_value());
    return fail("Keyring save verification failed - credentials may not persist");
}

Result<std::optional<CxmAccountData>> load_from_credential_store(platform::SecretStore& entries) {
    account_log.info("Loading CXM credentials from keyring");
    const auto key_1 = entries.read(entry_of("key_1"));
    if (!key_1) return unreadable("key_1", key_1.error());
    if (!*key_1) {
        account_log.info("No key_1 found in keyring (NoEntry)");
        return std::nullopt;
    }
    account_log.info("Found key_1 in keyring (length: {})", (*key_1)->size());
    const auto key_2 = read_existing(entries, "key_2");
    if (!key_2) return unreadable("key_2", key_2.error());
    account_log.info("Found key_2 in keyring (length: {})", key_2->size());
    const CxmAccountData account{**key_1, *key_2, read_linked_at(entries)};
    account_log.info("Successfully loaded CXM account from keyring");
    return account;
}

Result<> remove_from_credential_store(platform::SecretStore& entries) {
    for (const std::string_view member : members) {
        TRY(entries.remove(entry_of(member)));
        if (TRY(entries.read(entry_of(member)))) return fail("{} is still there", member);
    }
    return {};
}

}
