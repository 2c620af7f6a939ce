#include "app/startup.h"

#include "app/app_context.h"
#include "app/permissions.h"
#include "base/log.h"
#include "shell/shell.h"

#include <cstdlib>

namespace packed {
extern const shell::AssetSet pages;
}

namespace app {

int run() {
    const auto context = build_app_context(packed::pages);
    if (!context) {
        fmt::print(stderr, "Corvex Lumora cannot start: {}\n", context.error().text);
        return 101;
    }
    shell::Shell shell({.name = std::string(product_name),
                        .version = std::string(product_version),
                        .identifier = std::string(identifier),
                        .pages = context->pages,
                        .page_policy = context->page_policy,
                        .icon_png = context->icon_png,
                        .call = [](const shell::PageCall& call) { call.refuse(R"("no such command")"); },
                        .may_call = may_call,
                        .exit = [] { std::_Exit(0); },
                        .restart = [] { std::_Exit(0); }});
    shell.open(context->main_window).show();
    shell.run();
    return 0;
}

}
