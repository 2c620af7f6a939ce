/*
 * Gives tests a settings store that keeps away from the real keyring and the user's own settings.
 * TemporarySettings owns a folder, a secret store in memory and a manual clock, and start() builds
 * a store upon them. A second start() finds the same file and secrets, so it stands for a restart
 * of the program.
 */
#pragma once
#include "settings/settings_store.h"

#include <filesystem>
#include <fstream>
#include <map>

namespace settings {

// A secret store in memory, whose keyring can be locked.
struct MemorySecrets final : platform::SecretStore {
    std::map<std::string, std::string> entries;
    bool reachable = true;
    // Counts attempts, so a write that the locked store refuses counts too.
    int writes = 0;

    Result<std::optional<std::string>> read(const std::string& name) override {
        if (!reachable) return fail("locked");
        const auto entry = entries.find(name);
        // A name without an entry is a success with nothing in it; only the locked store is an
        // error.
        return entry == entries.end() ? std::nullopt : std::optional(entry->second);
    }
    Result<> write(const std::string& name, const std::string& value) override {
        ++writes;
        if (!reachable) return fail("locked");
        entries[name] = value;
        return {};
    }
    Result<> remove(const std::string& name) override {
        if (!reachable) return fail("locked");
        entries.erase(name);
        return {};
    }
};

// Settings in a folder of their own, for tests.
struct TemporarySettings {
    std::string folder = (std::filesystem::temp_directory_path() / "settings").string();
    std::string path = folder + "/settings.toml";
    MemorySecrets secrets;
    ManualClock clock;

    // The folder has the same name in each instance, so two must not live at once. It is cleared
    // here as well because an aborted run never reaches the destructor.
    TemporarySettings() { std::filesystem::remove_all(folder); }
    ~TemporarySettings() { std::filesystem::remove_all(folder); }
    TemporarySettings(const TemporarySettings&) = delete;
    TemporarySettings& operator=(const TemporarySettings&) = delete;

    void write_file(std::string_view text) const {
        std::filesystem::create_directories(folder);
        // Binary, as in content(), so that Windows translates no line ends and tests compare exact
        // bytes.
        std::ofstream(path, std::ios::binary) << text;
    }
    [[nodiscard]] std::string file() const { return content(path); }
    [[nodiscard]] static std::string content(const std::string& of) {
        std::ifstream file(of, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    // What a start of the program gets.
    [[nodiscard]] std::unique_ptr<SettingsStore> start() {
        return std::make_unique<SettingsStore>(path, secrets, clock);
    }
};

}
