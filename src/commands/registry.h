#pragma once
#include "base/record/json.h"
#include "base/result.h"
#include "commands/modules.h"
#include "shell/page_call.h"

#include <functional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

// Everything that a page may ask of the program. To add a command:
//
//   1. Write its body as a function of the module that it is about. It returns a value, a Result, or nothing.
//   2. In the file of its topic in this folder, describe its arguments and add one line:
//
//          struct OverlayScale {
//              std::string overlay_name;
//              double scale = 1;
//          };
//          constexpr auto description(Of<OverlayScale>) {
//              return record("OverlayScale", field<&OverlayScale::overlay_name>("overlayName"),
//                            field<&OverlayScale::scale>());
//          }
//
//          commands.add<OverlayScale>(In::settings, "update_overlay_scale",
//                                     [](const OverlayScale& asked, overlays::Windows& windows) {
//                                         return windows.set_scale(asked.overlay_name, asked.scale);
//                                     });
//
//   3. A new topic gets a line in all.h and all.cpp.
//   4. ./test commands writes the pages' types anew, into ui/src/bridge/contract.ts. Commit them.
//
// A body names what it needs as its parameters, in any order: its arguments, the AskingWindow, and modules,
// which the subsystems of src/app/subsystems offer by type. Every argument must be given, unless its type is
// a std::optional. A body fails with the text of an Error, or, as a tl::expected<Value, Failure>, with a
// described record.
namespace commands {

// Where a body runs.
enum class In {
    order,     // quick: one thread, in order of arrival. Waits for no disk, network, model or device
    pool,      // may take its time
    settings,  // changes the settings: one after another, in order of arrival, beside the quick ones
    window     // the thread that owns the windows: for calls that only it may make
};

struct Answer {
    bool succeeded = true;
    std::string json = "null";
};

struct Command {
    std::string_view name;
    In in = In::order;
    const records::Type* arguments = nullptr;
    const records::Type* answer = nullptr;   // none: null
    const records::Type* failure = nullptr;  // none: a text
    std::vector<const ModuleType*> needs;
    std::function<Answer(const shell::PageCall&, const Modules&)> run;
    bool answers_secret = false;  // only the main window may ask
};

struct AskingWindow {
    std::string_view label;
};

struct NoArguments {};
constexpr auto description(Of<NoArguments>) { return record("NoArguments"); }

namespace detail {

// Refuses what does not fit, and names the argument.
[[nodiscard]] Result<> read_arguments(const records::Type& type, void* value, const shell::PageCall& call);

template <class T>
struct Returns {
    using Value = T;
    using Failure = Error;
};
template <class T, class E>
struct Returns<tl::expected<T, E>> {
    using Value = T;
    using Failure = E;
};

template <class T>
constexpr const records::Type* described() {
    if constexpr (std::is_void_v<T> || std::is_same_v<T, Error>)
        return nullptr;
    else
        return &records::type_of<T>;
}

inline Answer failed(const Error& error) { return {false, json_quoted(error.text)}; }
template <class Failure>
Answer failed(const Failure& failure) {
    return {false, to_json(failure)};
}

template <class T>
Answer answer(const T& value) {
    return {true, to_json(value)};
}
template <class T, class E>
Answer answer(const tl::expected<T, E>& result) {
    if (!result) return failed(result.error());
    if constexpr (std::is_void_v<T>)
        return {};
    else
        return answer(*result);
}

// What a parameter of a body stands for.
template <class Parameter, class Arguments>
struct Need {
    using Plain = std::remove_cvref_t<Parameter>;
    using Module =
        std::conditional_t<std::is_reference_v<Parameter>, std::remove_reference_t<Parameter>, const Plain>;

    static const ModuleType* module() {
        const bool of_the_call = std::is_same_v<Plain, Arguments> || std::is_same_v<Plain, AskingWindow>;
        return of_the_call ? nullptr : &module_type<Module>;
    }
    static decltype(auto) from(const Arguments& arguments, const shell::PageCall& call,
                               const Modules& modules) {
        if constexpr (std::is_same_v<Plain, Arguments>)
            return arguments;
        else if constexpr (std::is_same_v<Plain, AskingWindow>)
            return AskingWindow{call.window};
        else
            return modules.get<Module>();
    }
};

template <class Arguments, class Returned, class... Parameter>
Command command(In in, std::string_view name, std::function<Returned(Parameter...)> body) {
    using Answers = Returns<std::remove_cvref_t<Returned>>;
    std::vector<const ModuleType*> needs{Need<Parameter, Arguments>::module()...};
    std::erase(needs, nullptr);
    auto run = [body = std::move(body)](const shell::PageCall& call,
                                        [[maybe_unused]] const Modules& modules) -> Answer {
        Arguments arguments{};
        const auto read = read_arguments(records::type_of<Arguments>, &arguments, call);
        if (!read) return failed(read.error());
        if constexpr (std::is_void_v<Returned>) {
            body(Need<Parameter, Arguments>::from(arguments, call, modules)...);
            return {};
        } else {
            return answer(body(Need<Parameter, Arguments>::from(arguments, call, modules)...));
        }
    };
    return {.name = name,
            .in = in,
            .arguments = &records::type_of<Arguments>,
            .answer = described<typename Answers::Value>(),
            .failure = described<typename Answers::Failure>(),
            .needs = std::move(needs),
            .run = std::move(run)};
}

}

class Commands {
public:
    template <class Arguments = NoArguments, class Body>
    void add(In in, std::string_view name, Body body) {
        all_.push_back(detail::command<Arguments>(in, name, std::function(std::move(body))));
    }

    // For one whose answer holds a PIN, a password or a token.
    template <class Arguments = NoArguments, class Body>
    void add_with_secret(In in, std::string_view name, Body body) {
        add<Arguments>(in, name, std::move(body));
        all_.back().answers_secret = true;
    }

    // Names the first command that needs a module which nobody offers.
    [[nodiscard]] Result<> check_needs(const Modules& modules) const;
    [[nodiscard]] const std::vector<Command>& all() const { return all_; }
    [[nodiscard]] const Command* find(std::string_view name) const;

private:
    std::vector<Command> all_;
};

}
