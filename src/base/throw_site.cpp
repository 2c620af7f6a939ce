#include "base/throw_site.h"

#include <backtrace.h>
#include <cxxabi.h>
#include <fmt/core.h>

#include <array>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <string_view>
#include <typeinfo>

namespace {

struct Calls {
    std::array<std::uintptr_t, 64> at{};
    std::size_t count = 0;
};
thread_local Calls calls;

struct Line {
    std::string_view file;
    int number;
    const char* function;  // as the linker knows it
};

// Calls `told` with each line of the program on the way to the throw, until it answers true. Those of inlined
// functions count too.
template <class F>
void for_each_line(F told) {
    // Reads the program's line tables, once
    static backtrace_state* const program = backtrace_create_state(nullptr, 1, nullptr, nullptr);
    const auto each = [](void* data, std::uintptr_t, const char* file, int number, const char* function) {
        return static_cast<int>(file && (*static_cast<F*>(data))(Line{file, number, function}));
    };
    for (std::size_t i = 0; i < calls.count; ++i)
        if (backtrace_pcinfo(program, calls.at[i], each, nullptr, &told) != 0) return;
}

// Below the project's folder, wherever that was when it was built
std::string place(const Line& line) {
    for (const std::string_view folder : {"/src/", "/tests/"})
        if (const std::size_t at = line.file.rfind(folder); at != std::string_view::npos)
            return fmt::format("{}:{}", line.file.substr(at + 1), line.number);
    return fmt::format("{}:{}", line.file, line.number);
}

}

// What the search for a handler asks whether the exception is of its kind. This one looks, and says no. (A
// __cxa_throw of our own would miss what libraries throw: the program hides its functions from them.)
class LookingType final : public std::type_info {
public:
    explicit LookingType(const char* name) : type_info(name) {}
    bool __do_catch(const type_info*, void**, unsigned) const override {
        calls.count = 0;
        constexpr int ourselves = 1;
        backtrace_simple(
            nullptr, ourselves,
            [](void*, std::uintptr_t at) {
                calls.at[calls.count++] = at;
                return static_cast<int>(calls.count == calls.at.size());
            },
            nullptr, nullptr);
        return false;
    }
};

// It stands in the catch clauses as the type of a ThrowSiteProbe, whose destructor is written nowhere, so
// that the compiler makes none.
extern const LookingType probe_type asm("_ZTI14ThrowSiteProbe");
const LookingType probe_type("14ThrowSiteProbe");

std::string place_of_throw() {
    std::string found;
    for_each_line([&](const Line& line) {
        if (line.file.starts_with("/usr/")) return false;  // a library noticed what we did wrong
        found = place(line);
        return true;
    });
    return found;
}

std::string calls_to_throw() {
    std::string text;
    for_each_line([&](const Line& line) {
        const std::unique_ptr<char, decltype(&std::free)> name(
            line.function ? abi::__cxa_demangle(line.function, nullptr, nullptr, nullptr) : nullptr,
            std::free);
        text += fmt::format("{} {}\n", place(line), name ? name.get() : line.function ? line.function : "");
        return false;
    });
    return text;
}
