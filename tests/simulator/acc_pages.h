#pragma once
#include "acc_track.h"
#include "game.h"
#include "published_block.h"

namespace simulator {

// The three memory pages of Assetto Corsa Competizione.
class AccPages {
public:
    explicit AccPages(const std::string& folder, const std::string& car = {},
                      const AccTrack& track = acc_spa);
    void publish(const Moment& moment, Screen screen, int session);

    std::u16string game_version = u"1.7";

private:
    void set_session(const Moment& moment, int session);
    void set_lap(const CarState& car);
    void set_times(const CarState& car);
    void set_positions(const Moment& moment);
    void set_car(const CarState& car, const Choices& choices);

    std::u16string car_;
    AccTrack track_;
    PublishedBlock physics_, graphics_, statics_;
    std::int32_t packet_ = 0;
    std::optional<int> sector_;  // at whose begin the race position was told
};

}
