/*
 * Loads settings.toml at the start and writes it on a save, while the secrets go to and from their
 * store. A load tries the strict parse first; if that fails, what can be read is laid over the
 * defaults and the file is moved away. A save makes the whole text first, then stores the secrets,
 * and replaces the file last. left_there_ links the two: it holds the reason why an unusable file
 * is still in place, and the next write tries again to move it.
 */
#include "settings/settings_file.h"

#include "base/record/json_tree.h"
#include "base/record/toml.h"
#include "platform/held_file.h"
#include "platform/replace_file.h"
#include "settings/log.h"
#include "settings/older_settings.h"
#include "settings/overlay_layouts.h"

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>

namespace settings {
namespace {

namespace fs = std::filesystem;

constexpr std::size_t largest_file = 1'048'576;

// A read that meets the end of the file sets the fail flag too, so only a failure without eof is
// an error. The buffer is one byte larger than the limit: a file of 1'048'576 bytes passes, a
// longer one fills 1'048'577 and is refused.
Result<std::string> read_text(const fs::path& path) {
    std::string text(largest_file + 1, '\0');  // whatever size the system reports
    std::ifstream file(path, std::ios::binary);
    if (file) file.read(text.data(), static_cast<std::streamsize>(text.size()));
    if (!file && !file.eof()) return fail("Failed to read config file: {}", std::strerror(errno));
    text.resize(static_cast<std::size_t>(file.gcount()));
    if (text.size() > largest_file) return fail("Config file exceeds {} bytes", largest_file);
    return text;
}

// What may be missing has its default. Beside that, a section under its old name would not be read.
void leave_out_missing(Json& config, Json& part, const Json& given) {
    // A copy, as part loses keys during the loop. A key comes back with its default if the record
    // cannot be read without it.
    const Json complete = part;
    for (const auto& [key, value] : complete.items()) {
        if (given.contains(key)) continue;
        part.erase(key);
        if (!from_json_tree<Config>(config)) part[key] = value;
    }
}

// Of a new entry nothing is known but what is given. One part of it may be missing.
void take_all_but_one(const Json& config, Json& entry, const Json& given) {
    // A screen in known_screens with a refused width is kept without it and gets width 0. If its
    // height is refused as well, no single removal helps and the entry ends as null.
    entry = given;
    for (const auto& [key, value] : given.items()) {
        entry.erase(key);
        if (from_json_tree<Config>(config)) return;
        entry[key] = value;
    }
    entry = nullptr;
}

// Takes over into `part` of `config` all that can be read. What is refused, or missing, stays as it is.
void take_readable(Json& config, Json& part, const Json& given) {
    // part lies inside config, so each attempt parses the whole record with this one piece
    // exchanged. If f1_udp_port is refused, the root fails, then telemetry; its keys are then
    // tried one by one, and the port goes back to 20777.
    Json before = std::exchange(part, given);
    if (from_json_tree<Config>(config)) return;
    part = std::move(before);
    if (part.is_null() && given.is_object()) return take_all_but_one(config, part, given);
    if (!part.is_object() || !given.is_object()) return;
    leave_out_missing(config, part, given);
    for (const auto& [key, value] : given.items()) {
        const bool is_new = !part.contains(key);
        take_readable(config, part[key], value);
        // part[key] has made a null for the new key. Left there, it could make the whole record
        // unreadable, and each later attempt with it.
        if (is_new && part[key].is_null()) part.erase(key);
    }
}

std::optional<Config> readable_part(const fs::path& path) {
    const auto given = read_text(path).and_then(parse_toml);
    if (!given || given->empty()) return std::nullopt;
    Json config = to_json_tree(Config());
    take_readable(config, config, *given);
    // There is a value, because what the record could not be read with has been undone at each
    // step.
    return from_json_tree<Config>(config).value();
}

}

Result<Config> read_config(const fs::path& path, records::FileNotes* notes) {
    const std::string text = TRY(read_text(path));
    return from_toml<Config>(text, notes).map_error([](const Error& error) {
        return Error{"Failed to parse config file: " + error.text};
    });
}

SettingsFile::SettingsFile(const fs::path& path, platform::SecretStore& secrets, const Clock& clock)
    : path_(path.string()), secrets_(secrets), clock_(&clock) {}

LoadedSettings SettingsFile::read(records::FileNotes& notes) const {
    std::error_code ignored;
    // Only a missing file means a new user. After another status error the read below decides, so
    // an existing file is not taken for a missing one.
    if (fs::status(path_, ignored).type() == fs::file_type::not_found) {
        config_log.info("No config file found, using defaults");
        config_log.info("   Config will be created at: {}", path_);
        return {};
    }
    platform::wait_while_held(path_);
    auto config = read_config(path_, &notes);
    if (!config) {
        // The failed parse may have left notes. Without them fill asks the store for each secret,
        // and one kept from the file stands only where the store has no entry or gives no answer.
        notes = {};
        const std::string& reason = config.error().text;
        // Has to come before set_aside, which moves the file away from this path.
        auto kept = readable_part(path_);
        const auto backup = platform::set_aside(
            path_, reason + (kept ? " - keeping the rest" : " - starting on defaults"), clock_->wall_now());
        return {
            .config = kept ? std::move(*kept) : Config(),
            .may_save = backup.has_value(),
            .unusable = UnusableFile{backup.value_or(path_), reason, backup.has_value(), kept.has_value()}};
    }
    config_log.info("Loaded config from: {}", path_);
    for (const std::string& key : notes.not_finite)
        config_log.info("[CONFIG] {} is no finite number; using its default", key);
    return {.config = std::move(*config)};
}

// Whether the file should be written at once: a secret stands in it in clear, or the secret store has just
// given its first clear answer.
bool SettingsFile::complete_secrets(Config& config, const records::FileNotes& notes) {
    const std::string& token = config.ui.overlay_server.race_control_room_token;
    const bool had_token = !token.empty();
    const bool in_clear = secrets_.fill(config, notes.secrets);
    if (config.system.keyring_migration_done) return in_clear;
    if (!had_token && !token.empty())
        config_log.info("[CONFIG] recovered race_control_room_token from OS keyring into settings.toml");
    config.system.keyring_migration_done = secrets_.store_answers();
    if (!config.system.keyring_migration_done)
        config_log.info(
            "[CONFIG] CVX-3288: keyring probe inconclusive (transient failure); deferring "
            "keyring_migration_done, will retry next launch");
    return in_clear || config.system.keyring_migration_done;
}

LoadedSettings SettingsFile::load() {
    records::FileNotes notes;
    LoadedSettings loaded = read(notes);
    if (!loaded.may_save) left_there_ = loaded.unusable->reason;
    Config& config = loaded.config;
    bring_up_to_date(config);

    // complete_secrets stands on the left because it also fills the record, which the short
    // circuit would otherwise skip. A partly kept file is written back at once, as the old one was
    // moved away.
    const bool to_save =
        complete_secrets(config, notes) || (loaded.unusable && loaded.unusable->is_partly_kept);
    if (to_save && !loaded.may_save)
        config_log.warning(
            "[CONFIG] Skipping the automatic startup save: settings.toml could not be read and could not be "
            "backed up, so it is left untouched.");
    else if (to_save)
        if (const auto saved = save(config); !saved)
            config_log.info(
                "[CONFIG] CVX-3220: post-migration save failed (keyring re-probed next launch): {}",
                saved.error().text);

    // Comes after the startup save, which therefore writes the ports as they were loaded; the
    // corrected ones reach the file with a later save.
    TelemetryConfig& telemetry = config.telemetry;
    telemetry.f1_udp_port =
        clamp_udp_port(telemetry.f1_udp_port, TelemetryConfig().f1_udp_port, "f1_udp_port");
    telemetry.forza_udp_port =
        clamp_udp_port(telemetry.forza_udp_port, TelemetryConfig().forza_udp_port, "forza_udp_port");
    return loaded;
}

Result<std::string> SettingsFile::text_of(const Config& config) {
    Config complete = config;
    store_active_layout(complete);
    auto text = to_toml(complete);
    if (!text) return fail("Failed to serialize config: {}", text.error().text);
    // read_text has the same limit, so a longer text would be refused at the next start.
    if (text->size() > largest_file)
        return fail("Failed to serialize config: larger than {} bytes", largest_file);
    return text;
}

// Whoever kept the file to himself during the start may have let go of it by now.
Result<> SettingsFile::set_aside_what_was_left() {
    std::error_code ignored;
    const bool is_there =
        !left_there_.empty() && fs::status(path_, ignored).type() != fs::file_type::not_found;
    if (is_there && !platform::set_aside(path_, left_there_, clock_->wall_now()))
        return fail("Failed to atomically replace config file: the old one could not be set aside");
    // Also reached when the file has gone by now. Later writes then replace the file directly;
    // after the failure above the reason stays, and the next write tries again.
    left_there_.clear();
    return {};
}

Result<> SettingsFile::write(const Config& config, const std::string& text) {
    std::error_code error;
    fs::create_directories(fs::path(path_).parent_path(), error);
    if (error) return fail("Failed to create config directory: {}", error.message());
    // The text has the secrets empty, so they must be in the store before it replaces a file that
    // may hold one in clear. A refusal returns with the file untouched.
    if (const auto kept = secrets_.keep(config); !kept)
        return fail("Failed to store secrets: {}", kept.error().text);

    TRY(set_aside_what_was_left());
    const auto written = platform::replace_file(path_, text, path_ + ".tmp");
    if (written) {
        config_log.info("Saved config to: {}", path_);
        return {};
    }
    switch (written.error().code) {
        case platform::writing: return fail("Failed to write config temp file: {}", written.error().text);
        case platform::flushing:
            return fail("Failed to flush config temp file to disk: {}", written.error().text);
        default: return fail("Failed to atomically replace config file: {}", written.error().text);
    }
}

Result<> SettingsFile::save(const Config& config) { return write(config, TRY(text_of(config))); }

}
