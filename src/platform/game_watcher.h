#pragma once
#include <memory>
#include <thread>

namespace platform {

class GameBlocks;

// Looks once a second for simulators that this user runs under Wine or Proton, and keeps their named blocks
// open for the readers. No other Windows program is touched.
class GameWatcher {
public:
    GameWatcher();

    [[nodiscard]] const std::shared_ptr<GameBlocks>& blocks() const { return blocks_; }

private:
    std::shared_ptr<GameBlocks> blocks_;
    std::jthread thread_;
};

}
