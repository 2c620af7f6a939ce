#pragma once
#include "base/result.h"
#include "names/edition.h"
#include "shell/assets.h"
#include "shell/window.h"

#include <string>

namespace app {

inline constexpr std::string_view product_name = "Corvex Lumora";
inline constexpr std::string_view product_version = "1.7.0";
inline constexpr std::string_view identifier = "com.Corvex-Durevarudu.Corvex-Lumora";
inline constexpr std::string_view release_name = "corvex-lumora@1.7.0";

// Who the program is: nothing here is read from disk.
struct AppContext {
    shell::WindowSettings main_window;
    std::string page_policy;
    const shell::AssetSet* pages;
    std::string icon_png;
};

// Fails when the program's own files are damaged.
[[nodiscard]] Result<AppContext> build_app_context(const shell::AssetSet& pages,
                                                   names::Edition edition = names::Edition::coaching);

}
