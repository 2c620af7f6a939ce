#include "app/app_context.h"

#include "app/build_settings.h"

#include <fmt/core.h>

namespace packed {
extern const shell::AssetSet icons;
}

namespace app {
namespace {

std::string window_title(names::Edition edition) {
    const std::string_view name = display_name(edition);
    if (edition == names::Edition::broadcast) return fmt::format("{} - v{}", name, product_version);
    return fmt::format("{} - {} - v{}", name, build_settings::tagline, product_version);
}

std::string page_policy() {
    const std::string_view services = build_settings::services_of_pages;
    return fmt::format(
        "default-src 'self'; script-src 'self' 'unsafe-inline'; style-src 'self' 'unsafe-inline'; "
        "img-src 'self' data: blob: https:; font-src 'self' data:; "
        "connect-src 'self' {0}{1}{2} ws://localhost:* ws://127.0.0.1:* http://localhost:* "
        "http://127.0.0.1:*; "
        "frame-src 'none'; object-src 'none'; base-uri 'self'; form-action 'self' {0}",
        build_settings::web_site, services.empty() ? "" : " ", services);
}

}

Result<AppContext> build_app_context(const shell::AssetSet& pages, names::Edition edition) {
    const auto icon = packed::icons.get("/icon-512.png");
    if (!icon || !pages.get("/index.html")) return fail("the program's own pages and pictures are damaged");
    return AppContext{.main_window = {.label = "main",
                                      .title = window_title(edition),
                                      .size = {1300, 900},
                                      .least_size = {1300, 900},
                                      .class_name = "CorvexLumoraMain"},
                      .page_policy = page_policy(),
                      .pages = &pages,
                      .icon_png = *icon};
}

}
