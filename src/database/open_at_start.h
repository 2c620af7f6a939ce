#pragma once
#include "base/guarded.h"
#include "database/database.h"
#include "database/recovery.h"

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

struct SetAside {
    std::string file;  // its new name
    std::string reason;
    Recovered recovered = Recovered::nothing;  // of its rows
};

struct StartOfStore {
    std::filesystem::path folder;  // of the program's data
    std::string selected_game;     // from the settings
    Program program;
    Instant program_started;
    // Hears of each file that is set aside
    std::function<void(const SetAside& aside)> was_set_aside = [](auto&) {};
};

// Opens both files, new or old, and repairs what earlier versions stored wrongly. A file that another program
// holds is left alone; a damaged one is set aside, never deleted, and a new one begun with the rows of the
// main file that can still be read. An error means that the program cannot go on; its text is for the user.
Result<std::unique_ptr<Store>> open_at_start(const StartOfStore& start);

}
