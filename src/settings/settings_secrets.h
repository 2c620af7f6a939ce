#pragma once
#include "platform/secret_store.h"
#include "settings/settings.h"

#include <array>
#include <span>

namespace settings {

// The four secrets: real in memory, empty in the file, kept by the secret store.
class SettingsSecrets {
public:
    explicit SettingsSecrets(platform::SecretStore& store) : store_(&store) {}

    // Completes a record that was read from a file with these secret keys in it; what the store does not
    // answer stays as it is. True: some stood there in clear.
    bool fill(Config& config, std::span<const std::string> keys_in_file);
    // It has an entry, or knows that there is none.
    [[nodiscard]] bool store_answers() const;
    // Before the file is written. Asks the store only about what changed, and removes only what this run
    // knew.
    Result<> keep(const Config& config);

private:
    platform::SecretStore* store_;
    std::array<std::optional<std::string>, 4> known_;  // as the store has them; none: it did not say
};

}
