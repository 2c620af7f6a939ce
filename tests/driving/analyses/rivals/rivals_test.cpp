#include "driving/analyses/rivals/rivals.h"

#include "driving/analyses/rivals/track_position.h"
#include "driving/tick_maker.h"

#include <gmock/gmock.h>

using namespace driving;
using telemetry::CarLocation;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Fifth of ten, with five seconds between the cars
struct RaceRivals : testing::Test, TickMaker {
    Rivals rivals;

    RaceRivals() {
        frame.speed = 180;
        tick.race = true;
        frame.session.session_type = 10;
        tick.place = {.position = 5, .field = 10};
        for (std::int32_t place = 1; place <= 10; ++place) {
            telemetry::OpponentData car{
                .id = place, .name = fmt::format("Driver {}", place), .is_active = true};
            car.race_position = place;
            car.car_number = std::to_string(place + 20);
            car.gap_to_player_seconds = static_cast<float>(5 - place) * 5;
            if (place != 5) tick.standings.opponents.push_back(car);
        }
        ask(rivals);
    }
    telemetry::OpponentData& car(std::int32_t id) {
        return *std::ranges::find(tick.standings.opponents, id, &telemetry::OpponentData::id);
    }
    std::vector<std::string> stop(std::int32_t id, double seconds, std::int32_t place_after) {
        wait(30);
        car(id).pit_status = CarLocation::InPitLane;
        ask(rivals);
        wait(seconds);
        car(id).pit_status = CarLocation::OnTrack;
        car(id).race_position = place_after;
        return ask(rivals);
    }
};

TEST_F(RaceRivals, who_comes_back_from_a_stop) {
    EXPECT_THAT(stop(4, 12, 4), IsEmpty()) << "a drive through";
    EXPECT_THAT(stop(4, 30, 6), ElementsAre("compintel.fresh_tires"));
    EXPECT_THAT(text(), testing::HasSubstr("#24"));
    EXPECT_THAT(stop(1, 30, 2), ElementsAre("compintel.pitstop_still_ahead"));
    EXPECT_THAT(stop(3, 30, 9), ElementsAre("compintel.pitstop_dropped_behind"));
    EXPECT_THAT(stop(2, 30, 12), IsEmpty()) << "far behind";
}

TEST_F(RaceRivals, who_still_has_to_stop_once_the_driver_has_done_so) {
    frame.session.missing_mandatory_pits = 1;
    wait(30);
    EXPECT_THAT(ask(rivals), IsEmpty());
    frame.session.missing_mandatory_pits = 0;
    EXPECT_THAT(ask(rivals), IsEmpty()) << "nobody knows who has stopped";
    wait(30);
    for (auto& other : tick.standings.opponents) other.pit_stops = other.id == 6 ? 0 : 1;
    EXPECT_THAT(ask(rivals), ElementsAre("compintel.must_pit"));
    wait(30);
    EXPECT_THAT(ask(rivals), IsEmpty());
}

TEST_F(RaceRivals, a_train_ahead_is_told_once) {
    wait(30);
    for (const std::int32_t id : {2, 3, 4}) car(id).gap_to_player_seconds = 8 - static_cast<float>(id);
    EXPECT_THAT(ask(rivals), ElementsAre("compintel.bunched_field"));
    EXPECT_EQ(lines.waiting()[0].line.values, (NamedValues{{"count", "3"}, {"gap", "2.0"}}));
    wait(30);
    EXPECT_THAT(ask(rivals), IsEmpty());
}

TEST(TrackPosition, depends_on_place_laps_and_tyres) {
    struct Case {
        std::int32_t position;
        float laps, behind, tyres;
        std::string_view heard;
    };
    constexpr Case cases[] = {
        {11, 8, 9, 85, "trackpos.worth_points"},       {5, 3, 0.4F, 85, "trackpos.marginal_points"},
        {5, 3, 0.6F, 85, "trackpos.protect_points"},   {2, 3, 2, 85, "trackpos.protect_podium"},
        {6, 12, 9, 118, "trackpos.protect_tires"},     {6, 12, 9, 85, "trackpos.worth_gap_chase"},
        {6, 12, 0.7F, 110, "trackpos.marginal_tires"}, {14, 3, 2, 85, "trackpos.marginal_gap_behind_manage"}};
    for (const Case& now : cases) {
        SCOPED_TRACE(now.heard);
        TickMaker maker;
        maker.frame.tyre_core_temp = {now.tyres, now.tyres, now.tyres, now.tyres};
        maker.tick.laps_to_go = now.laps;
        maker.tick.place = {
            .position = now.position, .ahead = Neighbour{1, 2.5F}, .behind = Neighbour{2, now.behind}};
        TrackPosition advice;
        EXPECT_THAT(maker.ask(advice), ElementsAre(now.heard));
        maker.wait(61);
        EXPECT_THAT(maker.ask(advice), IsEmpty());
    }
}

}
