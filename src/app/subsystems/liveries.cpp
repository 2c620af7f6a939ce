#include "app/subsystems/liveries.h"

#include "platform/folders.h"

namespace app {

Liveries::Liveries(AppState& state, const settings::SettingsStore& settings, Storage& storage,
                   const Texts& texts)
    : collection({.home = platform::home_folder().value_or("/"),
                  .reader = storage.store->read,
                  .writer = storage.store->write,
                  .texts = texts,
                  .clock = state.clock,
                  .id_salt = [&settings] { return settings.get()->livery.id_salt; }}) {
    state.modules.offer(collection, sync);
}

}
