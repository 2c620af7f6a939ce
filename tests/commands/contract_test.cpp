#include "commands/all.h"
#include "commands/contract_ts.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <cstddef>
#include <fstream>
#include <iterator>

namespace commands {
namespace {

// Stands in for any module. Its commands can be listed, but not called.
struct Unmade {
    template <class Module>
    operator Module&() const {
        alignas(64) static std::byte place[1 << 16];
        return reinterpret_cast<Module&>(place);
    }
};
template <class Record, class... Members>
Record unmade(Members... members) {
    if constexpr (requires { Record{members...}; })
        return Record{members...};
    else
        return unmade<Record>(members..., Unmade());
}

// Writes a printed file anew when it is out of date, and says so.
void expect_committed(std::string_view name, const std::string& text) {
    const std::string file = fmt::format("{}/ui/src/bridge/{}", SOURCE_FOLDER, name);
    std::ifstream in(file);
    if (std::string(std::istreambuf_iterator<char>(in), {}) == text) return;
    std::ofstream(file) << text;
    ADD_FAILURE() << "ui/src/bridge/" << name << " was out of date. It is written anew: commit it.";
}

TEST(Contract, the_pages_know_exactly_the_commands_and_events_of_the_program) {
    const auto now = contract_ts(all_commands(unmade<Modules>()), all_events());
    ASSERT_TRUE(now) << now.error().text;
    expect_committed("contract.ts", *now);
}

TEST(Contract, the_pages_call_tracks_and_cars_as_the_program_does) {
    expect_committed("names.ts", names_ts());
}

}
}
