#pragma once
#include "driving/reference/references.h"
#include "driving/tick/corner_list.h"

#include <memory>

namespace driving {

// The track that is being driven, and what the driver is compared with there. One record for readers, so that
// nobody holds the line of one car against the corners of another track.
struct LiveTrack {
    std::shared_ptr<const CornerList> corners = std::make_shared<const CornerList>();
    References references;
};

}
