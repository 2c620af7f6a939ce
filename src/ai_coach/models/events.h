/*
 * Describes the two events that tell the page about models: how far a download has come, and
 * whether a model is ready or has failed. Each struct has a description that names its fields, and
 * a constant through which it is emitted.
 */
#pragma once
#include "base/page_event.h"

#include <cstdint>
#include <optional>
#include <string>

namespace ai_coach {

struct DownloadProgress {
    std::uint64_t downloaded_bytes = 0;
    std::uint64_t total_bytes = 0;  // 0: not known
    // ProgressBar::show gives 0 to 100 here, not a fraction, and 0 while the total is unknown.
    float percentage = 0;
    // An average since the first byte, not the speed of the moment.
    float speed_mbps = 0;  // MiB a second
};
constexpr auto description(Of<DownloadProgress>) {
    using P = DownloadProgress;
    return record("DownloadProgress", field<&P::downloaded_bytes>(), field<&P::total_bytes>(),
                  field<&P::percentage>(), field<&P::speed_mbps>());
}
inline constexpr PageEvent<DownloadProgress> download_progress{.name = "download-progress",
                                                               .newest_only = true};

struct ModelStatusEvent {
    std::string model_id;  // the language model's size, "whisper", or "kokoro" for the voice
    std::string status;    // "ready" or "error"
    std::optional<double> progress;
    std::optional<std::string> message;
};
constexpr auto description(Of<ModelStatusEvent>) {
    using E = ModelStatusEvent;
    return record("ModelStatusEvent", field<&E::model_id>(), field<&E::status>(), field<&E::progress>(),
                  field<&E::message>());
}
inline constexpr PageEvent<ModelStatusEvent> model_status_changed{"model-status-changed"};

}
