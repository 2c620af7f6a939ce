#include "platform/backtrace.h"

#include <execinfo.h>

#include <array>
#include <cstdlib>
#include <memory>

namespace platform {

std::string backtrace() {
    std::array<void*, 128> calls{};
    const int count = ::backtrace(calls.data(), static_cast<int>(calls.size()));
    const std::unique_ptr<char*, decltype(&std::free)> lines(backtrace_symbols(calls.data(), count),
                                                             std::free);
    std::string text;
    for (int i = 0; lines && i < count; ++i) text.append(lines.get()[i]).append("\n");
    return text;
}

}
