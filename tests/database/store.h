#pragma once
#include "database/store_folder.h"

#include <gtest/gtest.h>

// A test of a store: `db` writes, with the samples attached, and `samples` is the handle of their own, as
// while the program runs.
class StoreTest : public testing::Test {
protected:
    void SetUp() override { ASSERT_TRUE(db.attach_samples()); }

    StoreFolder folder;
    ManualClock& clock = folder.clock;
    database::Database db = database::Database::open(folder.files, folder.program).value();
    database::Database samples = database::Database::open_samples(folder.files, folder.program).value();
};
