/*
 * Checks that settings are corrected at the first start and left alone at the next. A first store
 * breaks a scale and is corrected; then a second one opens the same file, so what it shows has
 * come from disk.
 */
#include "app/settings_corrections.h"

#include "base/log.h"
#include "settings/settings_store.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace app {
namespace {

class NoSecrets final : public platform::SecretStore {
    Result<std::optional<std::string>> read(const std::string&) override { return std::nullopt; }
    Result<> write(const std::string&, const std::string&) override { return {}; }
    Result<> remove(const std::string&) override { return {}; }
};

TEST(SettingsCorrections, happen_once_and_are_on_disk) {
    const auto file = std::filesystem::temp_directory_path() / "settings.toml";
    NoSecrets secrets;
    const SystemClock clock;
    std::string salt;
    {
        // Lives in the inner scope with its store, so that the second run counts none of these
        // lines.
        const LogCapture log;
        settings::SettingsStore store(file, secrets, clock);
        ASSERT_TRUE(store.change([](settings::Config& config) { config.ui.overlays.all[2].scale = 0; }));
        correct_settings(store, names::Edition::broadcast);
        EXPECT_TRUE(log.has("Forcing spectator_mode=true for Broadcast app (was false)"));
        salt = store.get()->livery.id_salt;
        // Made by the first run. The second has to find it and keep it, not make another.
        EXPECT_EQ(salt.size(), 64U);
    }
    const LogCapture log;
    settings::SettingsStore store(file, secrets, clock);
    correct_settings(store, names::Edition::broadcast);
    const auto config = store.get();
    EXPECT_EQ(log.count("[STARTUP]"), 0U) << log.text();
    EXPECT_EQ(config->livery.id_salt, salt);
    EXPECT_TRUE(config->telemetry.spectator_mode);
    EXPECT_FALSE(config->ui.always_display_overlays);
    // The 0 stored above must not come back.
    EXPECT_EQ(config->ui.overlays.all[2].scale, 1);
}

}
}
