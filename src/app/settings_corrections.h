#pragma once
#include "names/edition.h"

namespace settings {
class SettingsStore;
}

namespace app {

// What every start puts right in the settings, whatever an earlier run or an older version left there.
void correct_settings(settings::SettingsStore& store, names::Edition edition);

}
