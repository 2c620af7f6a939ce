#include "commands/all.h"
#include "commands/contract_ts.h"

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

TEST(Contract, the_pages_know_exactly_the_commands_and_events_of_the_program) {
    const auto now = contract_ts(all_commands(unmade<Modules>()), all_events());
    ASSERT_TRUE(now) << now.error().text;
    const std::string file = SOURCE_FOLDER "/ui/src/bridge/contract.ts";
    std::ifstream in(file);
    const std::string committed{std::istreambuf_iterator<char>(in), {}};
    if (committed == *now) return;
    std::ofstream(file) << *now;
    ADD_FAILURE() << "ui/src/bridge/contract.ts was out of date. It is written anew: commit it.";
}

}
}
