#pragma once
#include "lmu_blocks.h"

namespace simulator {

class Lmu final : public Game {
public:
    explicit Lmu(const Outlets& outlets) : blocks(outlets.folder) {}

    void publish(const Moment& moment, Screen screen) override { blocks.publish(moment, screen, session_); }
    void announce(const Happening&) override {}  // the game has no feed of events
    void begin_session() override { ++session_; }

    LmuBlocks blocks;

private:
    int session_ = 0;
};

}
