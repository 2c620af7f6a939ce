#include "telemetry/shared/page.h"

#include <algorithm>

namespace telemetry {

bool Page::copy() {
    bytes_.resize(size_);
    if (!block_.copy(bytes_)) bytes_.clear();
    return is_there();
}

bool Page::copy_frame() {
    if (!copy()) return false;
    std::array<std::byte, sizeof(std::int32_t)> counter{};
    const bool written_meanwhile =
        block_.copy(counter) && !std::ranges::equal(counter, std::span(bytes_).first(counter.size()));
    return written_meanwhile ? copy() : true;
}

}
