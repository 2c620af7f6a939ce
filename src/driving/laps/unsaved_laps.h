#pragma once
#include "base/clock.h"
#include "database/driving/sample_writer.h"
#include "driving/laps/lap_result.h"

#include <deque>
#include <functional>

namespace driving {

// Laps that are over and that the store has refused, as on a full disk. They wait here until it takes them.
class UnsavedLaps {
public:
    void keep(LapResult lap);
    [[nodiscard]] bool is_empty() const { return laps_.empty(); }
    [[nodiscard]] bool start_if_due(Instant now);  // for another try: a second after one that failed
    // The oldest one. It stays when that fails; then one of the others has its turn, in case it is to blame.
    [[nodiscard]] Result<> save_one(database::Database& db, database::SampleWriter& samples);
    void forget_session(std::int64_t id, database::SampleWriter& samples);
    void forget(const std::function<bool(const LapResult&)>& is_meant) { std::erase_if(laps_, is_meant); }
    // The store's best may have been beaten by a lap that waits here.
    void correct_best_before(LapResult& lap) const;

private:
    std::deque<LapResult> laps_;
    Instant tried_at_;
    std::size_t turn_ = 0;
};

}
