#pragma once
#include "telemetry/acc/broadcasting/client.h"
#include "telemetry/acc/pages.h"
#include "telemetry/frame/telemetry_data.h"

#include <optional>
#include <utility>

namespace telemetry::acc {

[[nodiscard]] GameSessionStatus game_session_status(std::int32_t page_status);

// The session's time left now and then reads minutes too low for a moment. A fall of two minutes is believed
// only when it lasts.
class SessionClock {
public:
    float time_left_ms(std::int32_t session_index, float reading);

private:
    std::optional<std::int32_t> session_index_;
    std::optional<float> last_;
    int refused_ = 0;
};

// The pressures that the tyres were set to: the car's pit display shows them, as long as the car has not
// driven off and the driver has not chosen others for the next stop.
class ColdPressures {
public:
    Told<Wheels> update(const Page& graphics, float speed);

private:
    struct Capture {
        std::int32_t session_type, session_index;
        Wheels psi;
    };
    std::optional<Capture> capture_;
};

// What the broadcasting connection says of the session, in any mode.
void fill_from_broadcast(SessionContext& session, const broadcasting::RealtimeUpdate& update);

// The session as the driver's game tells it.
class SessionMemory {
public:
    // `client` may be null or unheard.
    SessionContext context(const Pages& pages, const broadcasting::Client* client);

private:
    struct Broadcast {
        std::pair<std::int32_t, std::int32_t> paged;  // the page's kind and index at that time
        std::optional<std::uint8_t> type;
        std::optional<std::int32_t> index;
    };
    SessionClock clock_;
    std::optional<Broadcast> broadcast_;
    std::optional<std::int32_t> session_index_;
    bool chequered_flag_seen_ = false;
};

}
