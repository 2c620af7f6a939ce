#pragma once
#include "base/record/describe.h"

#include <cstdint>
#include <filesystem>
#include <mutex>
#include <optional>
#include <string>

namespace ai_coach {

struct LastCrashInfo {
    std::string model_path, model_size;
    bool force_cpu = false;
    std::uint64_t timestamp_unix = 0;
    std::string gpu_summary, os;
};
constexpr auto description(Of<LastCrashInfo>) {
    using I = LastCrashInfo;
    return record("LastCrashInfo", field<&I::model_path>(required), field<&I::model_size>(required),
                  field<&I::force_cpu>(required), field<&I::timestamp_unix>(required),
                  field<&I::gpu_summary>(required), field<&I::os>(required));
}

// A graphics driver that crashes during a load ends the program without a word. So a file stands for as long
// as a load lasts, and one that the next start finds tells of the crash. Failures are only logged.
class LoadSentinel {
public:
    explicit LoadSentinel(const std::filesystem::path& data_folder)
        : path_(data_folder / "ai_coach_load_sentinel.json") {}

    void write_sentinel(const LastCrashInfo& load);
    void clear_sentinel();
    [[nodiscard]] std::optional<LastCrashInfo> take_sentinel();
    // Closing the program during a load is no crash, nor during one that begins while it closes.
    void disarm_sentinel_on_exit();
    void rearm_sentinel();  // the program goes on after all

private:
    const std::filesystem::path path_;
    std::mutex mutex_;
    bool armed_ = false, exiting_ = false;
};

}
