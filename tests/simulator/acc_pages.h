#pragma once
#include "game.h"
#include "published_block.h"

namespace simulator {

// The three memory pages of Assetto Corsa Competizione.
class AccPages {
public:
    explicit AccPages(const std::string& folder, const std::string& car = {});
    void publish(const Moment& moment, Screen screen, int session);

    std::u16string game_version = u"1.7";

private:
    void set_session(const Moment& moment, int session);
    void set_lap(const CarState& car);
    void set_positions(const Moment& moment);

    std::u16string car_;
    PublishedBlock physics_, graphics_, statics_;
    std::int32_t packet_ = 0;
};

}
