#pragma once
#include "base/guarded.h"
#include "settings/settings_file.h"

#include <functional>
#include <list>
#include <vector>

namespace settings {

struct SettingsChange {
    std::vector<std::string_view> sections;  // keys of Config that differ now, in its order
    bool saved = true;                       // false: the disk refused; the next save or the end tries again

    [[nodiscard]] bool has(std::string_view section) const;
};

// The live settings. Readers take a snapshot and never wait. Every change goes through here, one at a time,
// and is on disk when the call returns: never call it from the telemetry loop or the windows' thread.
class SettingsStore {
public:
    // Loads the file.
    SettingsStore(const std::filesystem::path& file, platform::SecretStore& secrets, const Clock& clock);

    [[nodiscard]] std::shared_ptr<const Config> get() const { return current_.get(); }

    // What the start found in place of the settings
    [[nodiscard]] const std::optional<UnusableFile>& unusable_file() const { return unusable_; }

    //     settings.change([&](Config& config) { config.audio.volume = volume; });
    //
    // The function gets a copy; one that returns a Result<> may refuse, and nothing has happened. When the
    // file cannot be written, the change stays in memory and the error says why.
    template <class Edit>
    Result<> change(Edit edit) {
        return apply(with_result(std::move(edit)), IfNotSaved::keep);
    }
    // The same, but a change that is not on disk does not happen.
    template <class Edit>
    Result<> change_if_saved(Edit edit) {
        return apply(with_result(std::move(edit)), IfNotSaved::drop);
    }
    // What the start-up puts right. Logs a failure, and leaves a file alone that could not be read nor set
    // aside.
    void correct(std::string_view what, const std::function<void(Config&)>& edit);

    // For the end of the program: what the disk has refused, as there may be room by now
    void save_again();

    // Called after each change, in their order, on the thread that made it; it must not change the settings
    // itself. Ends with the handle.
    using Listener = std::function<void(const SettingsChange&)>;
    [[nodiscard]] std::shared_ptr<void> subscribe(Listener listener);

private:
    using Edit = std::function<Result<>(Config&)>;
    enum class IfNotSaved { keep, drop };

    template <class F>
    static Edit with_result(F edit) {
        if constexpr (std::is_void_v<std::invoke_result_t<F&, Config&>>)
            return [edit = std::move(edit)](Config& config) mutable -> Result<> {
                edit(config);
                return {};
            };
        else
            return edit;
    }
    Result<> apply(const Edit& edit, IfNotSaved if_not_saved);

    std::mutex changing_;
    SettingsFile file_;
    bool may_save_ = true, is_unsaved_ = false;
    std::optional<UnusableFile> unusable_;
    Snapshot<Config> current_;
    std::list<Listener> listeners_;
};

}
