/*
 * Publishes the settings as snapshots and takes changes one at a time. A change edits a copy,
 * turns it into the file's text, writes that and then tells the listeners which sections differ.
 * changing_ is held along the whole way, so a listener that changes settings, subscribes or drops
 * a handle would wait for itself.
 */
#include "settings/settings_store.h"

#include "base/record/json.h"
#include "settings/log.h"
#include "settings/overlay_layouts.h"

#include <algorithm>

namespace settings {
namespace {

// Compares the sections by their JSON text, so they need no comparison operator.
std::vector<std::string_view> sections_that_differ(const Config& before, const Config& now) {
    const auto text = [](const records::Field& section, const Config& config) {
        std::string json;
        records::write_json(*section.type, section.member(const_cast<Config*>(&config)), json);
        return json;
    };
    std::vector<std::string_view> keys;
    for (const records::Field& section : records::type_of<Config>.fields)
        if (text(section, before) != text(section, now)) keys.push_back(section.key);
    return keys;
}

}

bool SettingsChange::has(std::string_view section) const {
    return std::ranges::find(sections, section) != sections.end();
}

SettingsStore::SettingsStore(const std::filesystem::path& file, platform::SecretStore& secrets,
                             const Clock& clock)
    : file_(file, secrets, clock) {
    LoadedSettings loaded = file_.load();
    may_save_ = loaded.may_save;
    unusable_ = loaded.unusable;
    normalize_active_layout(loaded.config);
    current_.set(std::move(loaded.config));
}

Result<> SettingsStore::apply(const Edit& edit, IfNotSaved if_not_saved) {
    const std::lock_guard guard(changing_);
    const auto before = current_.get();
    const auto next = std::make_shared<Config>(*before);
    TRY(edit(*next));
    // First: a record that cannot be written would end all saving.
    const std::string text = TRY(SettingsFile::text_of(*next));

    const bool keep = if_not_saved == IfNotSaved::keep;
    // With keep, readers see the change before the write and it stays if that fails; with drop, it
    // is published only once it is written.
    if (keep) current_.set(next);
    Result<> saved = file_.write(*next, text);
    if (!saved) config_log.warning("[CONFIG] Settings not saved: {}", saved.error().text);
    if (!saved && !keep) return saved;
    if (!keep) current_.set(next);
    // A write that succeeds holds the whole record, so it also settles earlier changes that had
    // not reached the disk.
    is_unsaved_ = !saved;

    const SettingsChange change{sections_that_differ(*before, *next), saved.has_value()};
    if (!change.sections.empty())
        for (const Listener& listener : listeners_) listener(change);
    return saved;
}

void SettingsStore::save_again() {
    const std::lock_guard guard(changing_);
    if (!is_unsaved_) return;
    const auto saved = file_.save(*current_.get());
    if (!saved) config_log.warning("[CONFIG] Settings not saved: {}", saved.error().text);
    is_unsaved_ = !saved;
}

void SettingsStore::correct(std::string_view what, const std::function<void(Config&)>& edit) {
    // change takes the lock itself, so it must not be held yet. Otherwise only memory changes, and
    // is_unsaved_ is left alone, so this edit gives save_again nothing to write.
    if (may_save_) {
        if (const auto saved = change(edit); !saved)
            log_info("[STARTUP] Failed to persist {}: {}", what, saved.error().text);
        return;
    }
    log_info(
        "[STARTUP] CVX-4771: not persisting {}, settings.toml could not be read and could not be backed up",
        what);
    const std::lock_guard guard(changing_);
    Config config = *current_.get();
    edit(config);
    current_.set(std::move(config));
}

std::shared_ptr<void> SettingsStore::subscribe(Listener listener) {
    const std::lock_guard guard(changing_);
    const auto place = listeners_.insert(listeners_.end(), std::move(listener));
    // The pointer is null; the handle exists for its deleter, which runs when the last copy goes
    // and needs the store to be alive. place stays valid while other listeners come and go.
    return {nullptr, [this, place](void*) {
                const std::lock_guard removing(changing_);
                listeners_.erase(place);
            }};
}

}
