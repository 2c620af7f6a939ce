#pragma once
#include "base/guarded.h"
#include "database/database.h"

#include <filesystem>
#include <functional>
#include <memory>

namespace database {

// The handles that the whole program shares. The loop only tries their locks.
struct Store {
    Guarded<Database> write;    // every change of the main file, and what the writers read
    Guarded<Database> read;     // what the pages ask for
    Guarded<Database> samples;  // the recorded frames

    Store(Database write, Database read, Database samples)
        : write(std::move(write)), read(std::move(read)), samples(std::move(samples)) {}
};

struct StartOfStore {
    std::filesystem::path folder;  // of the program's data
    std::string selected_game;     // from the settings
    Program program;
    Instant program_started;
    // Hears the new name of each file that is set aside, and why
    std::function<void(const std::string& file, const std::string& reason)> was_set_aside = [](auto&, auto&) {
    };
};

// Opens both files, new or old, and repairs what earlier versions stored wrongly. A file that another program
// holds is left alone; a damaged one is set aside, never deleted, and a new one begun. An error means that
// the program cannot go on; its text is for the user.
Result<std::unique_ptr<Store>> open_at_start(const StartOfStore& start);

}
