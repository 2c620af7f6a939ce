#include "telemetry/shared/page.h"

#include <algorithm>

namespace telemetry {

bool Page::copy() {
    bytes_.resize(size_);
    if (!block_.copy(bytes_)) bytes_.clear();
    return is_there();
}

bool Page::copy_what_is_there() {
    const std::size_t there = std::min(block_.size(), size_);
    bytes_.assign(size_, std::byte{0});
    if (there == 0 || !block_.copy(std::span(bytes_).first(there))) bytes_.clear();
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
