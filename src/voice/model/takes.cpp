/*
 * Renders a sentence with up to four seeds and keeps the take whose ending falls off least
 * steeply. The measure finds the last loud block and compares the power up to it with the power
 * right after it.
 */
#include "voice/model/takes.h"

#include "base/log.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

namespace voice {

namespace {

constexpr std::uint64_t retry_seeds[] = {1000, 21, 256, 2026};
constexpr float clean_db = 20;

// Mean power, with a floor that keeps log10 away from zero: silence, or no samples, gives -200 dB.
float block_power_db(std::span<const float> samples) {
    float sum = 0;
    for (const float sample : samples) sum += sample * sample;
    return 10
           * std::log10(std::max(1e-20F, sum / static_cast<float>(std::max<std::size_t>(samples.size(), 1))));
}

}

float tts_tail_artifact_db(std::span<const float> samples) {
    constexpr std::size_t block = 44, window = 10;  // 1 ms; blocks
    constexpr float loud_db = -40;
    const auto power = [&](std::size_t first, std::size_t blocks) {
        const auto rest = samples.subspan(first * block);
        return block_power_db(rest.first(std::min(rest.size(), blocks * block)));
    };
    // Goes backwards from the last block, which may be a partial one: 100 samples make three
    // blocks, the third with 12 samples.
    for (std::size_t i = (samples.size() + block - 1) / block; i-- > 0;) {
        if (power(i, 1) <= loud_db) continue;
        if ((i + 1) * block >= samples.size()) return std::numeric_limits<float>::infinity();
        const std::size_t before = std::min(i, window);
        // Up to 11 blocks ending with the loud one, against up to 10 after it. -30 dB before and
        // -45 dB after give 15, which passes as clean; a drop to -60 dB gives 30 and does not.
        return power(i - before, before + 1) - power(i + 1, window);
    }
    // Nothing loud at all, or no samples: counts as clean, so best_take() does not retry it.
    return 0;
}

Result<std::vector<float>> best_take(std::string_view sentence, const MakeTake& make) {
    struct Take {
        std::vector<float> samples;
        std::uint64_t seed;
        float score;
    };
    std::optional<Take> best;
    for (const std::uint64_t seed : retry_seeds) {
        auto samples = make(seed);
        // Only a failure of the first seed is passed on. A later one ends the search, and the best
        // take so far is used; from here on `best` has a value.
        if (!samples && !best) return samples;
        if (!samples) break;
        const float score = tts_tail_artifact_db(*samples);
        // Strictly lower, so on a tie, also between infinite scores, the earlier seed stays.
        if (!best || score < best->score) best = Take{std::move(*samples), seed, score};
        if (score <= clean_db) break;
    }
    if (best->seed != retry_seeds[0] || best->score > clean_db)
        log_info("[TTS] CVX-5229 retry: {} rendered at seed {} (tail cliff {:.1f} dB{})", sentence,
                 best->seed, best->score,
                 best->score > clean_db ? ", no seed was clean, kept the lowest" : "");
    return std::move(best->samples);
}

}
