#pragma once
#include "names/corner.h"

#include <optional>

namespace coaching {
class ReferenceTrace;
}

namespace driving {

struct ReferenceApex {
    float distance = 0;  // m, where the lap was slowest
    // There, and nowhere else: not on a plateau, in a double apex or in a corner that is taken flat
    bool is_clear = false;
};
// None: the lap has no speeds there.
[[nodiscard]] std::optional<ReferenceApex> reference_apex(const coaching::ReferenceTrace& lap,
                                                          const names::CornerDefinition& corner);

}
