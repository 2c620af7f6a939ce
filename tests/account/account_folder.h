#pragma once
#include "account/linked_account.h"
#include "base/log.h"
#include "platform/made_up_home.h"

#include <map>

namespace account {

// A keyring that can be locked, and that hangs for as long as somebody holds `gate`.
struct MadeUpKeyring final : platform::SecretStore {
    std::mutex gate;
    std::map<std::string, std::string> entries;
    bool is_locked = false;

    Result<std::optional<std::string>> read(const std::string& name) override {
        const std::lock_guard passed(gate);
        if (is_locked) return fail("locked");
        return entries.contains(name) ? std::optional(entries[name]) : std::nullopt;
    }
    Result<> write(const std::string& name, const std::string& value) override {
        const std::lock_guard passed(gate);
        if (is_locked) return fail("locked");
        entries[name] = value;
        return {};
    }
    Result<> remove(const std::string& name) override {
        const std::lock_guard passed(gate);
        if (!is_locked) entries.erase(name);
        return {};
    }
};

// A data folder and a keyring that outlast each start of the program.
struct AccountFolder : MadeUpHome {
    const CxmAccountData ours{"CXL-ABCDEF", "VAL-234567", 1'773'480'605},
        other{"CXL-ZZZZZZ", "VAL-999999", 7};
    std::shared_ptr<MadeUpKeyring> keyring = std::make_shared<MadeUpKeyring>();
    LogCapture log;

    [[nodiscard]] LinkedAccount start() const {
        return {home, platform::Keyring(keyring, std::chrono::minutes(1))};
    }

    void TearDown() override {
        for (const std::string& key : {ours.key_1, ours.key_2}) EXPECT_FALSE(log.has(key)) << log.text();
    }
};

}
