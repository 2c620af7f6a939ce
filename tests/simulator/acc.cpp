/*
 * Feeds the same moment to two outlets: the shared pages on each update, and the broadcast on
 * every sixth update outside the menu. Both get the session number that begin_session counts up,
 * while happenings go to the broadcast alone.
 */
#include "acc_broadcast.h"
#include "acc_pages.h"
#include "circuit.h"

namespace simulator {
namespace {

class Acc final : public Game {
public:
    explicit Acc(const Outlets& outlets)
        : pages_(outlets.folder, outlets.car, track_of(outlets)),
          broadcast_(outlets.port ? outlets.port : usual_port, outlets.password) {
        broadcast_.is_read_only = outlets.is_read_only;
        broadcast_.first_driver = outlets.first_driver;
        broadcast_.on_command = outlets.on_command;
        broadcast_.track = track_of(outlets);
    }

    void publish(const Moment& driven, Screen screen) override {
        const Moment moment = driven.with_z_down();
        constexpr int frames_an_update = 6;
        pages_.publish(moment, screen, session_);
        // Comes before send, so a client that enrols now already gets this update. It runs in the
        // menu too.
        broadcast_.answer();
        // frame_ moves on only outside the menu, and the first such update is sent at once.
        if (screen != Screen::menu && frame_++ % frames_an_update == 0) broadcast_.send(moment, session_);
    }
    void announce(const Happening& happening) override { broadcast_.send_event(happening); }
    void begin_session() override { ++session_; }

private:
    static constexpr std::uint16_t usual_port = 9000;
    static const AccTrack& track_of(const Outlets& outlets) {
        if (driven_track() == Track::imola) return acc_imola;
        if (driven_track() == Track::nordschleife) return acc_nordschleife;
        return outlets.track == "silverstone" ? acc_silverstone : acc_spa;
    }
    AccPages pages_;
    AccBroadcast broadcast_;
    int session_ = 0, frame_ = 0;
};

}

std::unique_ptr<Game> acc(const Outlets& outlets) { return std::make_unique<Acc>(outlets); }

}
