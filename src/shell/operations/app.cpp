#include "shell/operations/operations.h"

namespace shell {
namespace {

Result<std::string> current_links(const OperationCall& call) {
    const auto& links = call.shell.settings().opened_links;
    return links.empty() ? "null" : to_json(links);
}

Result<std::string> exit(const OperationCall& call) {
    call.shell.settings().exit();
    return "null";
}

Result<std::string> restart(const OperationCall& call) {
    call.shell.settings().restart();
    return "null";
}

}

std::span<const Operation> app_operations() {
    using Call = const OperationCall&;
    using Answer = Result<std::string>;
    static constexpr Operation operations[] = {
        {"app.name", [](Call call) -> Answer { return json_quoted(call.shell.settings().name); }},
        {"app.version", [](Call call) -> Answer { return json_quoted(call.shell.settings().version); }},
        {"app.identifier", [](Call call) -> Answer { return json_quoted(call.shell.settings().identifier); }},
        {"app.shell_version", [](Call) -> Answer { return json_quoted(TRY(web_view_version())); }},
        {"app.package_kind", [](Call) -> Answer { return "null"; }},  // no installer brought it
        {"deep_link.current", current_links},
        {"process.exit", exit},
        {"process.restart", restart},
    };
    return operations;
}

}
