/*
 * Presents one game through two outlets, memory blocks and web pages. Each moment goes to both
 * with the same session number, which `begin_session` raises.
 */
#pragma once
#include "lmu_blocks.h"
#include "lmu_rest.h"

namespace simulator {

class Lmu final : public Game {
public:
    // Port 0 stands for the usual one.
    explicit Lmu(const Outlets& outlets)
        : blocks(outlets.folder), rest(outlets.port ? outlets.port : usual_port) {}

    void publish(const Moment& moment, Screen screen) override {
        blocks.publish(moment, screen, session_);
        rest.show(moment, screen, session_);
    }
    void announce(const Happening&) override {}  // the game has no feed of events
    void begin_session() override { ++session_; }

    LmuBlocks blocks;
    LmuRest rest;

private:
    static constexpr std::uint16_t usual_port = 6397;
    int session_ = 0;
};

}
