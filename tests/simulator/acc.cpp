#include "acc_pages.h"

namespace simulator {
namespace {

class Acc final : public Game {
public:
    explicit Acc(const Outlets& outlets) : pages_(outlets.folder) {}

    void publish(const Moment& moment, Screen screen) override { pages_.publish(moment, screen, session_); }
    void begin_session() override { ++session_; }

private:
    AccPages pages_;
    int session_ = 0;
};

}

std::unique_ptr<Game> acc(const Outlets& outlets) { return std::make_unique<Acc>(outlets); }

}
