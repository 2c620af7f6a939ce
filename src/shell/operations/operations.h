#pragma once
#include "base/record/json.h"
#include "base/result.h"
#include "shell/shell.h"
#include "shell/updater.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace shell {

// What pages may ask of the shell itself, by area. Arguments come as a JSON list, answers go as JSON.
struct OperationCall {
    Shell& shell;
    Window& window;  // whose page asks
    std::string_view arguments;
};
struct Operation {
    std::string_view name;
    Result<std::string> (*run)(const OperationCall&);
};

std::span<const Operation> app_operations();
std::span<const Operation> event_operations();
std::span<const Operation> opener_operations();
std::span<const Operation> path_operations();
std::span<const Operation> webview_operations();
std::span<const Operation> window_operations();

// These wait for the network. They run behind the windows, one after another.
struct UpdateOperation {
    std::string_view name;
    Result<std::string> (*run)(Updater&);
};
std::span<const UpdateOperation> update_operations();

Result<std::string> window_labels(const OperationCall& call);  // of all windows, each with its one page

// The link as the system may get it. None: it is of a kind that is not opened, or none at all.
[[nodiscard]] std::optional<std::string> link_to_open(const std::string& text);

// Null when there is none of that name.
[[nodiscard]] const Operation* find_operation(std::string_view name);

}
