#pragma once
#include "base/record/json.h"
#include "base/result.h"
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
//          void add_overlays(Commands& commands, overlays::Windows& windows) {
//              commands.add<OverlayScale>(In::settings, "update_overlay_scale", [&](const OverlayScale& a) {
//                  return windows.set_scale(a.overlay_name, a.scale);
//              });
//          }
//
//   3. A new topic, and a module that no command needed before, get a line in all.h and all.cpp.
//   4. ./test commands writes the pages' types anew, into ui/src/bridge/contract.ts. Commit them.
//
// Every argument must be given, unless its type is a std::optional. A body may take the label of the window
// that asks as one more `const std::string&`. It fails with the text of an Error, or, as a
// tl::expected<Value, Failure>, with a described record.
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
    std::function<Answer(const shell::PageCall&)> run;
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

template <class Body, class Arguments>
decltype(auto) call(const Body& body, const Arguments& arguments, const std::string& window) {
    if constexpr (std::is_invocable_v<const Body&, const Arguments&, const std::string&>)
        return body(arguments, window);
    else if constexpr (std::is_invocable_v<const Body&, const Arguments&>)
        return body(arguments);
    else if constexpr (std::is_invocable_v<const Body&, const std::string&>)
        return body(window);
    else
        return body();
}

}

class Commands {
public:
    template <class Arguments = NoArguments, class Body>
    void add(In in, std::string_view name, Body body) {
        using Returned = std::remove_cvref_t<decltype(detail::call(body, Arguments(), std::string()))>;
        using Returns = detail::Returns<Returned>;
        all_.push_back({.name = name,
                        .in = in,
                        .arguments = &records::type_of<Arguments>,
                        .answer = detail::described<typename Returns::Value>(),
                        .failure = detail::described<typename Returns::Failure>(),
                        .run = [body = std::move(body)](const shell::PageCall& call) -> Answer {
                            Arguments arguments{};
                            const auto read =
                                detail::read_arguments(records::type_of<Arguments>, &arguments, call);
                            if (!read) return detail::failed(read.error());
                            if constexpr (std::is_void_v<Returned>) {
                                detail::call(body, arguments, call.window);
                                return {};
                            } else {
                                return detail::answer(detail::call(body, arguments, call.window));
                            }
                        }});
    }

    [[nodiscard]] const std::vector<Command>& all() const { return all_; }
    [[nodiscard]] const Command* find(std::string_view name) const;

private:
    std::vector<Command> all_;
};

}
