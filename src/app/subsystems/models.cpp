#include "app/subsystems/models.h"

#include "app/build_settings.h"
#include "platform/read_file.h"

#include <cstdlib>

namespace app {

Result<ai_coach::Catalogue> model_catalogue() {
    const char* other_server = std::getenv("CORVEX_MODEL_SERVER");
    const std::string server(other_server ? other_server : build_settings::model_server);
    const char* file = std::getenv("CORVEX_MODEL_CATALOGUE");
    if (!file) return ai_coach::built_in_catalogue(server);
    auto catalogue = platform::read_file(file).and_then(
        [&](const std::string& json) { return ai_coach::read_catalogue(json, server); });
    if (!catalogue) return fail("Failed to read the model catalogue {}: {}", file, catalogue.error().text);
    return catalogue;
}

Models::Models(AppState& state, const Texts& texts, ai_coach::Catalogue catalogue)
    : installer(std::move(catalogue), state.folders.data, texts, state.clock, state.emit) {
    state.modules.offer(installer);
}

}
