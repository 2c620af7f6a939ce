/*
 * Registers reading the settings, saving them whole and updating a part of them. Both writers use
 * the settings queue, so neither overtakes the other; reading uses the order queue.
 */
#include "commands/all.h"
#include "settings/exchange.h"

namespace commands {
namespace {

struct WholeRecord {
    settings::Config config;
};
constexpr auto description(Of<WholeRecord>) { return record("WholeRecord", field<&WholeRecord::config>()); }

// Kept as JSON text, for settings::update_config to interpret.
struct Updates {
    JsonText updates;
};
constexpr auto description(Of<Updates>) { return record("Updates", field<&Updates::updates>()); }

}

void add_settings(Commands& commands) {
    // Marked as answering a secret, so Runner refuses it to every window but main.
    commands.add_with_secret(In::order, "get_config", settings::get_config);
    commands.add<WholeRecord>(In::settings, "save_config",
                              [](const WholeRecord& given, settings::SettingsStore& store) {
                                  return settings::save_config(store, given.config);
                              });
    commands.add<Updates>(In::settings, "update_config",
                          [](const Updates& given, settings::SettingsStore& store) {
                              return settings::update_config(store, given.updates);
                          });
}

}
