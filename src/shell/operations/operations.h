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
std::span<const Operation> image_operations();
std::span<const Operation> menu_operations();
std::span<const Operation> opener_operations();
std::span<const Operation> path_operations();
std::span<const Operation> tray_operations();
std::span<const Operation> webview_operations();
std::span<const Operation> window_operations();

// These wait for the network. They run behind the windows, one after another.
struct UpdateOperation {
    std::string_view name;
    Result<std::string> (*run)(Updater&);
};
std::span<const UpdateOperation> update_operations();

// What a page asks of something that it has made
struct ObjectNumber {
    int object = 0;
};
constexpr auto description(Of<ObjectNumber>) {
    return record("ObjectNumber", field<&ObjectNumber::object>(required));
}
struct ObjectText {
    int object = 0;
    std::string text;
};
constexpr auto description(Of<ObjectText>) {
    return record("ObjectText", field<&ObjectText::object>(required), field<&ObjectText::text>());
}
struct ObjectSwitch {
    int object = 0;
    bool on = false;
};
constexpr auto description(Of<ObjectSwitch>) {
    return record("ObjectSwitch", field<&ObjectSwitch::object>(required), field<&ObjectSwitch::on>(required));
}
struct ObjectPart {
    int object = 0;
    std::optional<int> part;  // another object; none takes it away
};
constexpr auto description(Of<ObjectPart>) {
    return record("ObjectPart", field<&ObjectPart::object>(required), field<&ObjectPart::part>());
}

Result<std::shared_ptr<const Image>> find_image(const OperationCall& call, int number);
Result<std::shared_ptr<MenuEntry>> find_menu_entry(const OperationCall& call, int number);

Result<std::string> window_labels(const OperationCall& call);  // of all windows, each with its one page

// The link as the system may get it. None: it is of a kind that is not opened, or none at all.
[[nodiscard]] std::optional<std::string> link_to_open(const std::string& text);

// Null when there is none of that name.
[[nodiscard]] const Operation* find_operation(std::string_view name);

}
