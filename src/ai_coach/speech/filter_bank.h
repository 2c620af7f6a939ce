#pragma once
#include "base/result.h"

#include <filesystem>
#include <span>
#include <vector>

namespace ai_coach {

// How much each frequency counts for each band of the mel scale.
struct FilterBank {
    static constexpr std::size_t frequencies = 201;

    std::vector<float> weights;  // band after band

    [[nodiscard]] std::size_t n_mels() const { return weights.size() / frequencies; }
    [[nodiscard]] std::span<const float> band(std::size_t number) const {
        return std::span(weights).subspan(number * frequencies, frequencies);
    }
};

// From a NumPy file.
[[nodiscard]] Result<FilterBank> read_filter_bank(const std::filesystem::path& file);

}
