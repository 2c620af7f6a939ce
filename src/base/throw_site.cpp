#include "base/throw_site.h"

#include "base/throw_calls.h"

#include <backtrace.h>
#include <cxxabi.h>
#include <fmt/core.h>

#include <cstdlib>
#include <memory>
#include <string_view>

namespace {

struct Line {
    std::string_view file;
    int number;
    const char* function;  // as the linker knows it
};

void no_line_tables(void*, const char*, int) {}

// Calls `told` with each line of the program on the way to the throw, until it answers true. Those of inlined
// functions count too.
template <class F>
void for_each_line(F told) {
    // Reads the program's line tables, once
    static backtrace_state* const program =
        backtrace_create_state(file_with_line_tables(), 1, no_line_tables, nullptr);
    const auto each = [](void* data, std::uintptr_t, const char* file, int number, const char* function) {
        return static_cast<int>(file && (*static_cast<F*>(data))(Line{file, number, function}));
    };
    const ThrowCalls& calls = calls_to_last_throw();
    for (std::size_t i = 0; i < calls.count; ++i)
        if (backtrace_pcinfo(program, calls.at[i], each, no_line_tables, &told) != 0) return;
}

// Below the project's folder, wherever that was when it was built
std::string place(const Line& line) {
    for (const std::string_view folder : {"/src/", "/tests/"})
        if (const std::size_t at = line.file.rfind(folder); at != std::string_view::npos)
            return fmt::format("{}:{}", line.file.substr(at + 1), line.number);
    return fmt::format("{}:{}", line.file, line.number);
}

}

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
