#include "commands/all.h"
#include "commands/contract_ts.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

namespace commands {
namespace {

// Writes a printed file anew when it is out of date, and says so.
void expect_committed(std::string_view name, const std::string& text) {
    const std::string file = fmt::format("{}/ui/src/bridge/{}", SOURCE_FOLDER, name);
    std::ifstream in(file);
    if (std::string(std::istreambuf_iterator<char>(in), {}) == text) return;
    std::ofstream(file) << text;
    ADD_FAILURE() << "ui/src/bridge/" << name << " was out of date. It is written anew: commit it.";
}

TEST(Contract, the_pages_know_exactly_the_commands_and_events_of_the_program) {
    const auto now = contract_ts(all_commands(), all_events());
    ASSERT_TRUE(now) << now.error().text;
    expect_committed("contract.ts", *now);
}

TEST(Contract, the_pages_call_tracks_and_cars_as_the_program_does) {
    expect_committed("names.ts", names_ts());
}

TEST(Contract, the_pages_know_every_overlay) { expect_committed("overlays.ts", overlays_ts()); }

}
}
