/*
 * Checks which faults of a session remain as lessons in the database while a driver repeats them,
 * puts them right or starts another evening. A lap goes into the ledger, which hands its writes to
 * the writer; the tests work these off themselves and then read the rows back. The outcome thus
 * depends on the order of laps, offers and session changes.
 */
#include "coaching/practice/session_ledger.h"

#include "database/store_folder.h"

#include <gmock/gmock.h>

namespace coaching {
namespace {

using enum LoopAction;
using testing::ElementsAre;
using testing::IsEmpty;

// The members are built in this order because each needs the one before: the store opens in the
// folder, the writer uses the store, the ledger the writer.
struct Ledger : testing::Test {
    StoreFolder folder;
    Guarded<database::Database> store{database::Database::open(folder.files, folder.program).value()};
    FocusWriter writer{store};
    SessionLedger ledger{&writer, folder.clock};
    CornerRecord corner{.segment = {"Hairpin", 0, 200, 300, 400, 1}};

    Ledger() {
        // The first row gets the id 1, which begin_session and lessons() rely on.
        EXPECT_TRUE(
            store.lock()->run("INSERT INTO sessions (track_name, car_name, started_at) "
                              "VALUES ('spa', 'car', 0)"));
        ledger.begin_session({1, "car", "spa", std::nullopt});
    }
    void drive_lap(std::optional<LoopAction> fault) {
        folder.clock.advance(std::chrono::minutes(2));
        ledger.begin_lap();
        // Counts from 1, so the number of laps driven is also the epoch that a test puts into
        // corner.offered.
        corner.timed_epoch = corner.timed_epoch.value_or(0) + 1;
        std::vector<SegmentCause> causes;
        if (fault) causes.push_back({.advice = {*fault}});
        ledger.note_pass(corner, 0.2, causes);
        end_lap();
    }
    void end_lap() {
        ledger.lap_ended({});
        // Nothing reaches the database until the waiting writes are worked off; without this loop
        // lessons() would read the old state.
        while (writer.work_on_next()) {}
    }
    std::vector<std::string> lessons() {
        std::vector<std::string> kinds;
        const auto losses = load_session_losses(*store.lock(), 1);
        for (const database::CauseLossRow& row : losses.value()) kinds.push_back(row.cause_kind);
        return kinds;
    }
};

TEST_F(Ledger, another_weather_has_its_own_lessons) {
    for (int lap = 0; lap < 3; ++lap) drive_lap(brake_later);
    EXPECT_THAT(lessons(), ElementsAre("loop.action.brake_later"));
    ledger.restart_losses("it rains");
    for (int lap = 0; lap < 2; ++lap) drive_lap(no_coast);
    EXPECT_THAT(lessons(), ElementsAre("loop.action.no_coast"));
}

// A driver with a keyboard was blamed for what no key can do, until it showed that he has one.
TEST_F(Ledger, what_was_no_fault_is_taken_back) {
    for (int lap = 0; lap < 2; ++lap) drive_lap(release_slower);
    EXPECT_THAT(lessons(), ElementsAre("loop.action.release_slower"));
    ledger.withdraw([](LoopAction action) { return action == release_slower; });
    // Withdrawing changes the ledger alone for now, and the next end of a lap carries it to the
    // database.
    end_lap();
    EXPECT_THAT(lessons(), IsEmpty());
}

TEST_F(Ledger, what_he_does_by_now_is_no_lesson_until_it_shows_again) {
    for (int lap = 0; lap < 3; ++lap) drive_lap(no_coast);
    // Names the fourth lap, which is driven next. As the advice was heard on that very lap, a
    // single pass without the fault is enough.
    corner.offered = {.lap_epoch = 4, .advice = Advice{no_coast}, .heard = true};
    drive_lap({});
    EXPECT_THAT(lessons(), IsEmpty());
    drive_lap(no_coast);
    EXPECT_THAT(lessons(), ElementsAre("loop.action.no_coast"));
    // After the relapse on lap 5 more is asked: laps 6 and 7 leave the lesson standing, lap 8
    // removes it.
    corner.offered->lap_epoch = 6;
    for (int lap = 0; lap < 2; ++lap) drive_lap({});
    EXPECT_THAT(lessons(), ElementsAre("loop.action.no_coast")) << "it has come back before";
    drive_lap({});
    EXPECT_THAT(lessons(), IsEmpty());
}

TEST_F(Ledger, nobody_is_asked_to_brake_later_still) {
    for (int lap = 0; lap < 3; ++lap) drive_lap(brake_later);
    EXPECT_THAT(lessons(), ElementsAre("loop.action.brake_later"));
    drive_lap({});
    EXPECT_THAT(lessons(), IsEmpty()) << "he has just done it";
    drive_lap(brake_later);
    EXPECT_THAT(lessons(), ElementsAre("loop.action.brake_later"));
    // Earlier one right lap removed the lesson. When the session closes right after such a lap, it
    // is written back.
    drive_lap({});
    ledger.close_session();
    while (writer.work_on_next()) {}
    EXPECT_THAT(lessons(), ElementsAre("loop.action.brake_later")) << "one right pass is not yet a habit";
}

// Also when he asks on the next evening, before this one has shown a habit
TEST_F(Ledger, what_he_came_with_is_no_lesson_once_he_does_without) {
    for (int lap = 0; lap < 3; ++lap) drive_lap(no_coast);
    ledger.close_session();
    const database::PracticeKey next{2, "car", "spa", std::nullopt};
    ASSERT_TRUE(
        store.lock()->run("INSERT INTO sessions (track_name, car_name, started_at) "
                          "VALUES ('spa', 'car', 0)"));
    ledger.begin_session(next);
    // The writer has to answer before take_replies can collect what the last session left.
    while (writer.work_on_next()) {}
    ledger.take_replies();
    const auto brought = [&] { return load_last_session_losses(*store.lock(), next)->size(); };
    EXPECT_EQ(brought(), 1);
    // Laps of the new session change what the old one left: a clean lap removes it, a fault
    // restores it.
    for (const auto& [fault, lessons] : {std::pair(std::optional<LoopAction>(), 0), {no_coast, 1}}) {
        drive_lap(fault);
        EXPECT_EQ(brought(), lessons);
    }
}

}
}
