#include "shell/operations/operations.h"

#include <cmath>

namespace shell {
namespace {

using Call = const OperationCall&;
using Answer = Result<std::string>;

struct Zoom {
    double factor = 1;
};
constexpr auto description(Of<Zoom>) { return record("Zoom", field<&Zoom::factor>(required)); }

Answer set_zoom(Call call) {
    const double factor = TRY(from_json<Zoom>(call.arguments)).factor;
    if (!std::isfinite(factor) || factor < 0.2 || factor > 10)
        return fail("No zoom from 0.2 to 10: {}", factor);
    call.window.set_zoom(factor);
    return "null";
}

}

Answer window_labels(Call call) {
    std::vector<std::string> labels;
    for (const Window* window : call.shell.windows()) labels.push_back(window->label());
    return to_json(labels);
}

std::span<const Operation> webview_operations() {
    static constexpr Operation operations[] = {
        {"webviews.list", window_labels},
        // A page fills its window.
        {"webviews.position", [](Call) -> Answer { return to_json(Point{}); }},
        {"webviews.size", [](Call call) -> Answer { return to_json(call.window.size()); }},
        {"webviews.toggle_developer_tools",
         [](Call) -> Answer { return fail("No window has developer tools"); }},
        {"webviews.set_zoom", set_zoom},
    };
    return operations;
}

}
