/*
 * Brings the main file and the samples file to the present form when they are opened. For the main
 * file the tables are put into form first, then the due steps correct the rows, and the new
 * version number is written in the same transaction. Log lines are gathered on the way and written
 * after the commit, so they tell only of changes that lasted. The samples file has neither steps
 * nor a version.
 */
#include "database/upgrade/upgrade.h"

#include "database/schema.h"
#include "database/upgrade/every_start.h"
#include "database/upgrade/table_forms.h"

namespace database {
namespace {

// The second condition runs a step for a column that was just added, whatever the version says: a
// file at 53 without user_goals.game still takes the step that fills it. The version compared is
// the one the file came with, so several steps may share a number.
bool is_due(const Step& step, const Upgrade& upgrade) {
    return upgrade.version < step.version || upgrade.lacks(step.fills);
}

Result<> take(const Step& step, Upgrade& upgrade) {
    // A step with a function does its own reporting; its sql, count and log are not used.
    if (step.run) return step.run(upgrade);
    std::int64_t rows = 0;
    if (!step.sql.empty()) rows = TRY(upgrade.db.change(Sql::assembled(step.sql)));
    // Counted after the change, and replaces the number of changed rows in the log line.
    if (!step.count.empty()) rows = TRY(upgrade.db.row<std::int64_t>(Sql::assembled(step.count)));
    upgrade.done.push_back(fmt::format(fmt::runtime(step.log), rows));
    return {};
}

Result<> climb(Upgrade& upgrade) {
    TRY(before_the_steps(upgrade));
    for (const auto& steps : {steps_01_25, steps_26_50, steps_51_75})
        for (const Step& step : steps)
            if (is_due(step, upgrade)) TRY(take(step, upgrade));
    return after_the_steps(upgrade);
}

// The space of tables that were dropped goes back to the disk. The rows are safe either way.
void shrink(Database& db) {
    // VACUUM cannot run inside a transaction, so this has to wait for the commit.
    if (const auto done = db.run("VACUUM"); !done)
        log.info("[DB] could not shrink the database after its upgrade: {}", done.error().text);
}

}

Result<> bring_up_to_date(Database& db) {
    auto transaction = TRY(db.begin_writing());
    Upgrade upgrade{.db = db, .version = TRY(db.row<int>("PRAGMA user_version"))};
    // These answers have to be taken before create_tables and the steps change what the file
    // holds.
    const bool is_new = !TRY(db.row<bool>("SELECT COUNT(*) FROM sqlite_master"));
    const bool is_from_a_later_program = upgrade.version > current_version;
    const bool had_samples =
        TRY(db.row<bool>("SELECT COUNT(*) FROM sqlite_master WHERE name = 'telemetry_samples'"));

    // Has to come before create_tables, which could not make an index over a column that an old
    // table still lacks. A file of a later program keeps its tables as they are.
    if (!is_new && !is_from_a_later_program) upgrade.lacked = TRY(bring_tables_into_form(db, create_tables));
    TRY(drop_repeated_issues(db));
    TRY(create_tables(db));
    if (!is_new) TRY(climb(upgrade));
    // A higher number is never lowered. upgrade.version keeps the old value, which the check
    // before shrink still needs.
    if (upgrade.version < current_version)
        TRY(db.run_script(Sql::assembled(fmt::format("PRAGMA user_version = {}", current_version))));
    TRY(transaction.commit());

    for (const std::string& line : upgrade.done) log.info("{}", line);
    if (had_samples && upgrade.version < current_version) shrink(db);
    drop_unusable_rows(db);
    return {};
}

Result<> bring_samples_up_to_date(Connection& samples) {
    auto transaction = TRY(samples.begin_writing());
    const auto lacked = TRY(bring_tables_into_form(samples, create_samples_tables));
    TRY(create_samples_tables(samples));
    TRY(transaction.commit());
    for (const std::string& column : lacked) log.info("[DB] samples migration: added {}", column);
    return {};
}

}
