/*
 * Moves the secrets between the settings record and the secret store. fill takes them from the
 * store at the start and notes in known_ what it said; keep compares the record with those notes,
 * so that only differences are written or removed.
 */
#include "settings/settings_secrets.h"

#include "settings/log.h"

#include <algorithm>

namespace settings {
namespace {

struct Secret {
    std::string_view key;  // in the file
    const char* entry;     // in the store
    std::string& (*value)(Config& config);
};
// A secret's place in this array is also its place in known_, so the two sizes have to match.
// store_answers asks for the last one.
constexpr std::array<Secret, 4> secrets{{
    {"acc_broadcasting_password", "acc_broadcasting_password",
     [](Config& c) -> std::string& { return c.telemetry.acc_broadcasting_password; }},
    {"password", "overlay_server_password",
     [](Config& c) -> std::string& { return c.ui.overlay_server.password; }},
    {"race_control_pin", "race_control_pin",
     [](Config& c) -> std::string& { return c.ui.overlay_server.race_control_pin; }},
    {"race_control_room_token", "room_token",
     [](Config& c) -> std::string& { return c.ui.overlay_server.race_control_room_token; }},
}};

}

bool SettingsSecrets::fill(Config& config, std::span<const std::string> keys_in_file) {
    bool in_clear = false;
    std::string refusal;
    for (std::size_t i = 0; i < secrets.size(); ++i) {
        std::string& value = secrets[i].value(config);
        const bool in_file = std::ranges::find(keys_in_file, secrets[i].key) != keys_in_file.end();
        // A value in the file wins over the store. known_ stays unset for it, so keep sees a
        // difference and writes it to the store.
        if (in_file && !value.empty()) {
            in_clear = true;
            continue;
        }
        const auto stored = store_->read(secrets[i].entry);
        if (!stored) {
            refusal = stored.error().text;
            continue;
        }
        known_[i] = stored->value_or("");
        if (*stored) value = **stored;
    }
    if (!refusal.empty()) config_log.info("[CONFIG] Starting without the stored secrets: {}", refusal);
    return in_clear;
}

bool SettingsSecrets::store_answers() const { return store_->read(secrets.back().entry).has_value(); }

Result<> SettingsSecrets::keep(const Config& config) {
    for (std::size_t i = 0; i < secrets.size(); ++i) {
        const std::string& value = secrets[i].value(const_cast<Config&>(config));
        // A store that gave no answer counts as empty here, so an empty value does not remove an
        // entry that this run has not seen.
        if (value == known_[i].value_or("")) continue;
        TRY(value.empty() ? store_->remove(secrets[i].entry) : store_->write(secrets[i].entry, value));
        known_[i] = value;
    }
    return {};
}

}
