#include "setups/seat.h"

#include "names/track_identity.h"

namespace setups {

Seat seat_of(names::GameKind game, std::string car, std::string track, std::optional<std::string> layout,
             std::string vehicle_class) {
    std::string key = names::resolve_track_alias(track, layout).key;
    return {game,          std::move(car), std::move(track), std::move(layout), std::move(vehicle_class),
            std::move(key)};
}

}
