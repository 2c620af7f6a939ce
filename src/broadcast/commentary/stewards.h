#pragma once
#include "broadcast/commentary/race_facts.h"
#include "broadcast/race_control/room.h"

#include <deque>
#include <map>
#include <set>

namespace commentary {

// The penalties that the stewards' room has given: those that are still to be served, one a car, and what
// they leave of the order at the line.
class Stewards {
public:
    struct Penalty {
        std::string id, driver;
        std::uint16_t car = 0;
        PenaltyCode code = {};
        bool seen_on_track = false, being_served = false;
        bool is_news = true;  // given while the program ran
    };

    void penalty_published(const broadcast::PenaltyEvent& penalty);
    void penalties_polled(const broadcast::PollResponse& answer, Instant now);

    void step(const RaceFacts& facts);
    [[nodiscard]] const std::vector<Penalty>& penalties() const { return penalties_; }
    // Since the last news were told, whoever they were given to
    [[nodiscard]] const std::set<std::uint16_t>& withdrawn() const { return withdrawn_from_; }
    void news_told();  // of withdrawals and added time there is no more to say
    [[nodiscard]] const std::set<std::uint16_t>& disqualified() const { return disqualified_; }
    [[nodiscard]] bool has_disqualified(std::uint16_t car) const { return disqualified_.contains(car); }
    [[nodiscard]] bool has_disqualified(const overlays::Car& car) const;
    // With time added, or a penalty that he has not served, he may lose places when everybody is home.
    [[nodiscard]] bool may_lose_places(std::uint16_t car) const;
    // `was_joined`: the program or the game has come back, and it may have begun long before.
    void new_session(bool was_joined);
    void new_game(Instant now) { since_ = now; }  // its cars are others, whatever their numbers

private:
    struct New {
        std::string id, race_number;
        PenaltyCode code = {};
    };
    // One that no stop serves, or that was given before the program ran
    struct Lasting {
        std::string race_number;
        PenaltyCode code = {};
        Instant given_at;
        std::optional<std::uint16_t> car = {};  // once he was seen
    };
    void give(const overlays::Car& car, const New& penalty);
    void take_over(const overlays::Car& car, const std::string& id, PenaltyCode code);
    void take_back_withdrawn();
    void apply_lasting(const RaceFacts& facts);
    void follow_game(const RaceFacts& facts);

    Instant since_ = Instant::min();    // the game runs
    Instant on_grid_ = Instant::min();  // when a race last was
    std::deque<std::string> known_ids_;
    std::vector<New> new_;
    std::set<std::string> withdrawn_;         // ids of penalties
    std::map<std::string, Lasting> lasting_;  // by id; of earlier sessions, too
    std::vector<Penalty> penalties_;
    std::set<std::pair<std::int32_t, std::int32_t>> games_verdicts_;  // time and car
    std::set<std::uint16_t> disqualified_, time_added_, withdrawn_from_;
};

}
