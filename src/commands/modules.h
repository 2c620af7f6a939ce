#pragma once
#include <map>
#include <string_view>
#include <type_traits>

namespace commands {

// A type as a value. It need not be complete, so a module that is only handed on is only declared.
struct ModuleType {
    std::string_view name;  // for people
};

namespace detail {
template <class Module>
constexpr std::string_view type_name() {
    const std::string_view function = __PRETTY_FUNCTION__;  // "... [with Module = database::Store; ...]"
    const std::size_t from = function.find("= ") + 2;
    return function.substr(from, function.find_first_of(";]", from) - from);
}
}

template <class Module>
inline constexpr ModuleType module_type{detail::type_name<Module>()};

// What the commands' bodies work with, found by type. Who is offered as const can only be had as const. The
// modules live longer than the commands run.
class Modules {
public:
    Modules() = default;
    template <class... Module>
    requires(!std::is_same_v<std::remove_const_t<Module>, Modules> && ...) explicit Modules(
        Module&... modules) {
        offer(modules...);
    }

    template <class... Module>
    void offer(Module&... modules) {
        (offer_one(modules), ...);
    }

    [[nodiscard]] bool has(const ModuleType& type) const { return offered_.contains(&type); }

    template <class Module>
    [[nodiscard]] Module& get() const {
        return *static_cast<Module*>(const_cast<void*>(offered_.at(&module_type<Module>)));
    }

private:
    template <class Module>
    void offer_one(Module& module) {
        offered_[&module_type<Module>] = offered_[&module_type<const Module>] = &module;
    }

    std::map<const ModuleType*, const void*> offered_;
};

}
