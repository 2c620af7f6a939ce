/*
 * Lets tests speak to a recogniser without a sound card. Opening an input keeps the listener's
 * callback, and say() hands samples straight to it in the caller's thread. The returned stream
 * owns the shared input and the fake holds it weakly, so nothing is delivered once the stream is
 * gone. The fixture builds devices, event sink and recogniser on top of this.
 */
#pragma once
#include "ai_coach/speech/recogniser.h"
#include "simulator/speech_model.h"
#include "voice/devices.h"
#include "voice/stand_ins.h"

namespace ai_coach {

// Microphones that hear what the test says.
class FakeMicrophones : public voice::FakeAudio {
public:
    struct Input {
        platform::AudioFormat format;
        Listen listen;
        bool alive = true;
    };

    FakeMicrophones() { usual = (listed = {{"Headset", 2, 48'000}})[0]; }

    Opened open_input(const std::optional<std::string>&, platform::AudioFormat format,
                      Listen listen) override {
        while_opening();
        if (refuses) return fail("busy");
        ++opened;
        const auto made = std::make_shared<Input>(Input{format, std::move(listen)});
        input = made;
        return std::make_unique<Stream>(made);
    }

    // Into the left channel; another voice speaks into the right one.
    void say(const std::vector<float>& samples) const {
        const auto open = input.lock();
        if (!open || !open->alive) return;
        const auto other = simulator::tone_of_phrase(4);
        std::vector<float> block;
        for (std::size_t i = 0; i < samples.size(); ++i) {
            block.push_back(samples[i]);
            // Two channels are interleaved, and the wrong one is twice as loud, so a listener that
            // mixes both would hear mostly the other voice. The modulo repeats the tone when the
            // phrase is longer.
            if (open->format.channels == 2) block.push_back(2 * other[i % other.size()]);
        }
        open->listen(block);
    }

    std::weak_ptr<Input> input;
    // Runs before the refusal is looked at, so a test may still set that from in here.
    std::function<void()> while_opening = [] {};

private:
    struct Stream : platform::AudioStream {
        explicit Stream(std::shared_ptr<Input> own) : input(std::move(own)) {}
        [[nodiscard]] bool alive() const override { return input->alive; }
        std::shared_ptr<Input> input;
    };
};

struct WithStandInListener : testing::Test {
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "listener";
    LogCapture log;
    FakeMicrophones microphones;
    voice::AudioDevices devices{microphones};
    Guarded<std::vector<std::string>> events;
    const Emit pages = [this](EventName event, const std::string&) {
        events.lock()->emplace_back(event.text);
    };
    VoiceRecognizer recogniser{folder, devices, pages};

    // Runs after the members are built: the recogniser gets the path before the model is written
    // there.
    WithStandInListener() { simulator::write_speech_model(folder); }
};

}
