#pragma once
#include "base/clock.h"
#include "settings/settings_secrets.h"

#include <filesystem>

namespace settings {

// As it stands there. Reads at most the largest file that the program writes.
[[nodiscard]] Result<Config> read_config(const std::filesystem::path& path,
                                         records::FileNotes* notes = nullptr);

struct UnusableFile {
    std::string file;  // where it lies now
    std::string reason;
    bool was_moved = true;
    bool is_partly_kept = false;  // only what was refused has its default
};

struct LoadedSettings {
    Config config;
    bool may_save =
        true;  // false: an unusable file could not be set aside, and only the user may overwrite it
    std::optional<UnusableFile> unusable;  // and defaults hold in its place
};

// settings.toml and the secrets that belong to it.
class SettingsFile {
public:
    SettingsFile(const std::filesystem::path& path, platform::SecretStore& secrets, const Clock& clock);

    // Always a complete record, whatever the file holds.
    [[nodiscard]] LoadedSettings load();

    // The content of the file for that record. Fails where the next start could not read it.
    [[nodiscard]] static Result<std::string> text_of(const Config& config);
    // That text, and the record's secrets.
    Result<> write(const Config& config, const std::string& text);
    Result<> save(const Config& config);

private:
    [[nodiscard]] LoadedSettings read(records::FileNotes& notes) const;
    bool complete_secrets(Config& config, const records::FileNotes& notes);
    Result<> set_aside_what_was_left();

    std::string path_;
    SettingsSecrets secrets_;
    const Clock* clock_;
    std::string left_there_;  // why the start could not read the file, which it could not set aside either
};

}
