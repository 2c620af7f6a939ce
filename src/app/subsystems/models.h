#pragma once
#include "ai_coach/models/install.h"
#include "app/state.h"

namespace app {

// The built-in one, unless CORVEX_MODEL_CATALOGUE names a file; CORVEX_MODEL_SERVER goes before the maker's.
[[nodiscard]] Result<ai_coach::Catalogue> model_catalogue();

struct Models {
    Models(AppState& state, const Texts& texts, ai_coach::Catalogue catalogue);

    ai_coach::ModelInstaller installer;
};

}
