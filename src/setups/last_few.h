#pragma once
#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>

namespace setups {

// The newest values, the oldest first.
template <std::size_t most>
class LastFew {
public:
    void add(float value) {
        if (size_ == most) std::shift_left(values_.begin(), values_.end(), 1), --size_;
        values_[size_++] = value;
    }
    [[nodiscard]] std::size_t size() const { return size_; }
    [[nodiscard]] const float* begin() const { return values_.data(); }
    [[nodiscard]] const float* end() const { return values_.data() + size_; }

    // These two of at least one value
    [[nodiscard]] float mean() const {
        float sum = 0;
        for (const float value : *this) sum += value;
        return sum / static_cast<float>(size_);
    }
    [[nodiscard]] float standard_deviation() const {
        const float middle = mean();
        float squares = 0;
        for (const float value : *this) squares += (value - middle) * (value - middle);
        return std::sqrt(squares / static_cast<float>(size_));
    }

private:
    std::array<float, most> values_{};
    std::size_t size_ = 0;
};

}
