/*
 * Gives the voice tests a speech model on disk and a sound system without hardware. VoiceFolder
 * builds the model anew in a folder named after the running test. FakeAudio keeps the callback of
 * the newest output, and listen() calls it on the test's own thread, so samples move only when a
 * test asks for them.
 */
#pragma once
#include "platform/audio_device.h"
#include "simulator/voice_model.h"

#include <gtest/gtest.h>

#include <atomic>
#include <fstream>
#include <mutex>

namespace voice {

// The stand-in speech model and a cache, in a folder of the running test.
struct VoiceFolder {
    // Clears what an earlier run left behind. The cache folder is not made here.
    VoiceFolder() {
        remove_all(root);
        simulator::write_voice_model(model);
    }
    void write(const std::string& name, std::string_view content) const {
        std::ofstream(model / name) << content;
    }

    // Needs a running test, since current_test_info() is null outside one. The paths below are
    // built from root, so it has to come first.
    std::filesystem::path root = std::filesystem::temp_directory_path()
                                 / testing::UnitTest::GetInstance()->current_test_info()->name();
    std::filesystem::path model = root / "model", cache = root / "tts";
};

// Devices that fetch only when the test listens.
class FakeAudio : public platform::AudioSystem {
public:
    struct Output {
        std::string device;
        int channels;
        Fill fill;
        std::atomic<bool> alive = true;
    };

    Result<> start() override { return works ? Result<>() : fail("no sound card"); }
    void restart() override {}
    bool has_sound_server() override { return !exclusive; }
    std::vector<platform::AudioDeviceInfo> devices(platform::AudioDirection) override { return listed; }
    std::optional<platform::AudioDeviceInfo> default_device(platform::AudioDirection) override {
        return usual;
    }
    Opened open_input(const std::optional<std::string>&, platform::AudioFormat, Listen) override {
        return fail("no microphone");
    }
    Opened open_output(const std::optional<std::string>& name, platform::AudioFormat format,
                       Fill fill) override {
        const std::lock_guard guard(mutex_);
        // newest_ is one owner, so a count above 1 means that an earlier stream, or a caller of
        // newest(), still holds the output.
        if (refuses || (exclusive && newest_.use_count() > 1)) return fail("busy");
        ++opened;
        newest_.reset(new Output{name.value_or("default"), format.channels, std::move(fill)});
        return std::make_unique<Stream>(newest_, open);
    }

    std::shared_ptr<Output> newest() {
        const std::lock_guard guard(mutex_);
        return newest_;
    }
    std::vector<std::int16_t> listen(std::size_t frames) {
        const auto output = newest();
        // Starts at -1, so a sample the callback leaves out looks like neither silence nor a tone.
        // At least one output must have been opened.
        std::vector<std::int16_t> samples(frames * static_cast<std::size_t>(output->channels), -1);
        output->fill(samples);
        return samples;
    }

    bool works = true, refuses = false, exclusive = false;
    std::vector<platform::AudioDeviceInfo> listed{{"Speakers"}, {"Headset"}, {"Cinema", 6}};
    // A copy: changing listed later leaves the default as it is.
    std::optional<platform::AudioDeviceInfo> usual = listed[0];
    // The first counts streams ever opened, the second those that exist now.
    std::atomic<int> opened = 0, open = 0;

private:
    // Shares the output with newest_, so a test can end the stream's life through newest()->alive.
    // It refers to the counter of FakeAudio and must not outlive it.
    struct Stream : platform::AudioStream {
        Stream(std::shared_ptr<Output> own, std::atomic<int>& open) : output(std::move(own)), open(open) {
            ++open;
        }
        ~Stream() override { --open; }
        [[nodiscard]] bool alive() const override { return output->alive; }
        std::shared_ptr<Output> output;
        std::atomic<int>& open;
    };
    std::mutex mutex_;
    // Keeps the output after its stream has closed, so a test can still listen to it.
    std::shared_ptr<Output> newest_;
};

}
