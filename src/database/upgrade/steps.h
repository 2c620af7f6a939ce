#pragma once
#include "database/database.h"

#include <set>
#include <span>

namespace database {

// An old file on its way up.
struct Upgrade {
    Database& db;
    int version = 0;                // the form in which it was found
    std::set<std::string> lacked;   // columns that it did not have: "laps.track_layout"
    std::vector<std::string> done;  // log lines, written when the whole upgrade is safe

    [[nodiscard]] bool lacks(std::string_view column) const { return lacked.contains(std::string(column)); }
    template <class... Args>
    void say(fmt::format_string<Args...> text, Args&&... args) {
        done.push_back(fmt::format(text, std::forward<Args>(args)...));
    }
};

// One step of the ladder. The tables have their columns, keys and indexes of today before the first one runs,
// so a step only corrects what the rows hold, and most say no more than what is new.
//
// To change a table, change its CREATE text in its store. Where old rows are wrong or need a value, raise
// current_version (schema.h) and add a step. A step that was released stays as it is.
struct Step {
    int version = 0;              // the form of the file that it leads to; due below it
    std::string_view fills = {};  // a column; due as well where the file lacked it
    std::string_view sql = {};    // a change of rows
    std::string_view count = {};  // or a query for a number
    Result<> (*run)(Upgrade& upgrade) = nullptr;
    std::string_view log = {};  // {} stands for the number of rows that changed, or were counted
};

extern const std::span<const Step> steps_01_25;
extern const std::span<const Step> steps_26_50;
extern const std::span<const Step> steps_51_75;

// The longer ones have files of their own.

// 47: in which simulator and layout a struggle was seen, as far as the sessions of its time can tell.
Result<> find_struggle_games(Upgrade& upgrade);
// 48 and 49: the last rows that stood under a reader's own spelling of a track move to the track's key. A row
// whose place is taken stays, and is noted in track_key_fold_conflicts.
Result<> move_reader_spellings(Upgrade& upgrade);
Result<> fold_struggle_tracks(Upgrade& upgrade);
// 52: what slow laps had taken from the learned corners
Result<> give_back_corners(Upgrade& upgrade);

}
