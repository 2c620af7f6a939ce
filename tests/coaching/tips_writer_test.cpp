#include "coaching/tips_writer.h"

#include "base/log.h"
#include "database/coaching/tips.h"
#include "database/store.h"

#include <gmock/gmock.h>

namespace coaching {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

struct TipsWriterTest : testing::Test {
    using Row = std::tuple<std::string, std::optional<std::string>, std::optional<double>>;
    std::vector<Row> rows() {
        return store
            .with([](database::Database& db) {
                return db.rows<std::string, std::optional<std::string>, std::optional<double>>(
                    "SELECT status, skip_reason, played_time FROM coaching_tips ORDER BY tip_id");
            })
            .value();
    }
    static TipQueued queued(std::uint64_t id) { return {id, {.text = "It rains.", .category = "weather"}}; }

    LogCapture log;
    StoreFolder folder;
    Guarded<database::Database> store{database::Database::open(folder.files, folder.program).value()};
    std::optional<std::int64_t> session = 3;
    std::vector<std::string> told;
    TipsWriter writer{store, [this] { return session; },
                      [this](std::string_view event, const std::string& json) {
                          told.push_back(std::string(event) + " " + json);
                      }};
};

TEST_F(TipsWriterTest, keeps_what_became_of_each_line) {
    for (const TipEvent& event : std::initializer_list<TipEvent>{
             queued(1), queued(2), TipPlayed{1, "It rains.", 10.0}, TipPlayed{2, "It rains.", 10.0},
             TipSkipped{1, "queue_cleared"}, TipRejected{{.text = "No."}, "rate_limit"}})
        writer.write(event);
    EXPECT_THAT(rows(), ElementsAre(Row{"skipped", "queue_cleared", 10.0}, Row{"played", {}, 10.0},
                                    Row{"rejected", "rate_limit", {}}));
    ASSERT_EQ(told.size(), 2U);
    EXPECT_THAT(told[0],
                HasSubstr(R"(coaching-tip-added {"tip_id":1,"session_id":3,"lap_number":null,)"
                          R"("category":"weather","coaching_level":1,"priority":0,"text":"It rains.")"));
}

TEST_F(TipsWriterTest, a_line_that_was_played_stays_so_when_a_later_one_is_skipped) {
    for (const TipEvent& event : std::initializer_list<TipEvent>{
             queued(1), queued(2), TipPlayed{1, "a", 10.0}, TipPlayed{2, "b", 12.0}, TipSkipped{1, "late"}})
        writer.write(event);
    EXPECT_THAT(rows(), ElementsAre(Row{"played", {}, 10.0}, Row{"played", {}, 12.0}));
}

TEST_F(TipsWriterTest, writes_nothing_without_a_session_and_survives_a_store_that_refuses) {
    session.reset();
    writer.write(queued(1));
    writer.write(TipPlayed{1, "a", 1});
    EXPECT_THAT(rows(), IsEmpty());
    session = 3;
    EXPECT_TRUE(store.lock()->run("DROP TABLE coaching_tips"));
    writer.write(queued(2));
    EXPECT_TRUE(log.has("[TIPS] Failed to insert coaching tip: "));
}

TEST_F(TipsWriterTest, remembers_only_the_newest_of_the_lines_whose_end_nobody_tells) {
    for (std::uint64_t id = 1; id <= 501; ++id) writer.write(queued(id));
    writer.write(TipPlayed{251, "forgotten", 5});
    writer.write(TipPlayed{252, "known", 5});
    const auto all = rows();
    EXPECT_EQ(std::get<0>(all[250]), "queued");
    EXPECT_EQ(std::get<0>(all[251]), "played");
}

TEST_F(TipsWriterTest, its_thread_writes_what_was_sent_before_it_ends) {
    auto [sender, receiver] = make_channel<TipEvent>();
    auto thread = start_tips_writer(std::move(receiver), std::move(writer));
    for (std::uint64_t id = 1; id <= 20; ++id) sender.send(queued(id));
    thread = {};
    EXPECT_EQ(rows().size(), 20U);
}

}
}
