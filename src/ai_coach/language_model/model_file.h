#pragma once
#include "base/result.h"

#include <cstdint>
#include <filesystem>

namespace ai_coach {

// The code of the error of a load.
enum AiCoachError : std::uint8_t { model_not_found = 1, model_load_failed };

template <class... Args>
[[nodiscard]] tl::unexpected<Error> load_failed(fmt::format_string<Args...> detail, Args&&... args) {
    return fail_with(model_load_failed,
                     "Model failed to load: " + fmt::format(detail, std::forward<Args>(args)...));
}

// Whether the engine may be given this file. One that is too small for the model in its name is deleted, so
// that it can be downloaded again, but only from `models_folder`: the settings may name any file of the user.
[[nodiscard]] Result<> check_model_file(const std::filesystem::path& file,
                                        const std::filesystem::path& models_folder);

}
