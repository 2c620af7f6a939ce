/*
 * Drives the audio output by hand, without its thread: commands go in through send(), time passes
 * only when wait() moves the manual clock, and sound is fetched only when a test calls listen() on
 * the fake device. Fetching samples and passing time are therefore independent, and a test often
 * needs both before a clip counts as over. The shared idle flag is what tells the coach that the
 * next line may come; tests set it themselves to play the part of the coach.
 */
#include "voice/output/audio_thread.h"
#include "voice/stand_ins.h"

#include <gmock/gmock.h>

namespace voice {
namespace {

using namespace std::chrono_literals;
using testing::Each;
using testing::ElementsAre;

// Every sample is 257 times `level`.
Clip tone(std::size_t frames, char level = 1) {
    return std::make_shared<std::string>(frames * frame_bytes, level);
}

struct Output : testing::Test {
    // Removes the folder first, so a test that checks for folders sees just what this output made.
    void start(std::string device = "default") {
        remove_all(root);
        output.emplace(AudioOutputParts{devices, clock, idle, root, "M13", std::move(device), 1},
                       clock.now());
    }
    // Handles and steps at the same instant, so whatever is due at once has happened when this
    // returns.
    void send(AudioCommand command) {
        output->handle(std::move(command), clock.now());
        output->step(clock.now());
    }
    Receiver<bool> play(Clip clip, std::uint32_t rate = clip_rate) {
        auto [played, answer] = make_channel<bool>();
        send(PlayPcm16Acked{{std::move(clip), rate}, std::move(played)});
        // The move is needed: a structured binding names a part of a hidden object, and return
        // does not move from it by itself.
        return std::move(answer);
    }
    void wait(std::chrono::milliseconds time) {
        // Jumps from deadline to deadline and never past the end, with a step after each jump, as
        // a thread sleeping until next_deadline() would do. A deadline that step() leaves at or
        // before now would keep this loop from ending.
        for (const Instant end = clock.now() + time; clock.now() < end; output->step(clock.now()))
            clock.advance(std::min(end, output->next_deadline()) - clock.now());
    }

    LogCapture log;
    ManualClock clock;
    FakeAudio system;
    AudioDevices devices{system};
    std::atomic<bool> idle = true;
    std::filesystem::path root = std::filesystem::temp_directory_path() / "voices";
    // Declared last and so destroyed first, while the devices, clock and flag it was given still
    // exist.
    std::optional<AudioOutput> output;
};

TEST_F(Output, a_clip_is_acknowledged_after_50_ms_and_sounds_as_long_as_it_lasts) {
    start();
    auto answer = play(tone(44'100));
    // The device takes the whole second at once, yet the clip stays in progress until the clock
    // has moved by its length: still busy at 990 ms, idle at 1020 ms.
    EXPECT_THAT(system.listen(44'100), Each(257));
    wait(49ms);
    EXPECT_EQ(answer.try_receive(), std::nullopt);
    wait(1ms);
    EXPECT_EQ(answer.try_receive(), true);
    wait(940ms);
    EXPECT_FALSE(idle);
    wait(30ms);
    EXPECT_TRUE(idle);
    idle = false;  // a line is being made
    // With nothing playing, neither Stop nor the passing of time may set the flag, or the coach
    // would start a second line while one is being made.
    send(Stop());
    wait(1s);
    EXPECT_FALSE(idle);
}

TEST_F(Output, some_answers_come_at_once) {
    start();
    // The clock stands still in this test. 1000 frames are 23 ms, shorter than the 50 ms check;
    // 1,440,001 is one frame over the limit, and a rate of 0 can't be played.
    EXPECT_EQ(play(tone(1000)).try_receive(), true);
    EXPECT_EQ(play(tone(1'440'001)).try_receive(), false);
    EXPECT_EQ(play(tone(1000), 0).try_receive(), false);
    auto first = play(tone(5000)), second = play(tone(1'440'000));
    EXPECT_EQ(first.try_receive(), true);
    send(Stop());
    // Stop drops the waiting clip without an answer: its channel just ends, which differs from
    // false.
    EXPECT_TRUE(second.ended() && idle);
    EXPECT_THAT(system.listen(100), Each(0));
}

TEST_F(Output, clips_follow_each_other_with_a_gap_unless_they_interrupt) {
    start();
    send(PlayPcm16{tone(10)});
    send(PlayPcm16{tone(10, 2)});
    EXPECT_THAT(system.listen(10), Each(257));
    // 17,640 frames are 0.4 s at 44,100 Hz.
    EXPECT_THAT(system.listen(17'640), Each(0));
    EXPECT_THAT(system.listen(5), Each(514));
    // Cuts in after 5 of 10 frames and without a gap. At half the rate, its 10 frames fill 20 of
    // the device.
    send(PlayPcm16{tone(10, 3), 22'050, true});
    EXPECT_THAT(system.listen(20), Each(771));
    EXPECT_THAT(system.listen(20), Each(0));
}

TEST_F(Output, an_answer_that_a_critical_line_cuts_off_is_said_again_behind_it) {
    start();
    const auto ask = [&] { send(PlayPcm16{.pcm = tone(44'100), .again_if_cut = true}); };
    const auto sounds = [&](int level) { return system.listen(10)[0] == 257 * level; };
    ask();
    system.listen(10'000);
    send(Stop{.makes_room = true});
    EXPECT_TRUE(idle) << "so that the line can come";
    idle = false;  // it is being made
    // The cut answer must not return during these 4 s, because idle is false and the critical line
    // is still expected.
    wait(4s);
    EXPECT_TRUE(sounds(0));
    send(PlayPcm16{tone(22'050, 2)});
    EXPECT_TRUE(sounds(2));
    system.listen(30'000);
    // The line lasts 22,050 frames, or 500 ms, so the clock has to pass that before the answer is
    // due again.
    wait(600ms);
    EXPECT_TRUE(sounds(1));

    system.listen(50'000);  // to its end
    send(PlayPcm16{tone(22'050, 2)});
    system.listen(100);
    send(Stop{.makes_room = true});
    wait(5s);
    EXPECT_TRUE(sounds(0)) << "he has heard it";

    ask();
    system.listen(100);
    send(Stop{.makes_room = true});
    idle = false;
    // After 4 s the answer was still worth repeating; after 16 s it is dropped, even though the
    // critical line does come.
    wait(16s);
    send(PlayPcm16{tone(10, 2)});
    system.listen(100);
    wait(1s);
    EXPECT_TRUE(sounds(0)) << "by now it is out of date";
}

TEST_F(Output, volume_and_surround) {
    start("Cinema");
    send(SetVolume{2});
    send(PlayPcm16{std::make_shared<std::string>("\x64\0\xff\x7f", 4)});
    // Volume 2 is held at 1.5: 100 becomes 150, and 32767 saturates instead of wrapping. The four
    // further channels stay silent.
    EXPECT_THAT(system.listen(1), ElementsAre(150, 32767, 0, 0, 0, 0));
}

TEST_F(Output, a_clip_on_a_dead_stream_is_played_on_a_new_one) {
    start("Headset");
    system.newest()->alive = false;
    // With the headset gone from the list, the new stream has to fall back to the default device.
    system.listed = {{"Speakers"}};
    auto answer = play(tone(5000));
    EXPECT_FALSE(idle);
    wait(50ms);
    EXPECT_EQ(answer.try_receive(), true);
    EXPECT_TRUE(log.has("Silent play detected (1/1) - 20000 bytes"));
    EXPECT_EQ(system.newest()->device, "default");
    // The clip starts over on the new stream, so the part given to the dead one is not lost.
    EXPECT_THAT(system.listen(2000), Each(257));

    system.newest()->alive = false;  // in the middle of the line, and for good
    system.refuses = true;
    // With no stream to be had, the output gives the line up and sets idle; otherwise the coach
    // would wait for it forever.
    wait(20ms);
    EXPECT_TRUE(idle);
    answer = play(tone(5000));
    wait(50ms);
    EXPECT_EQ(answer.try_receive(), false);
    EXPECT_TRUE(idle);
    system.refuses = false;
    system.listed = {{"Headset"}};
    wait(1200ms);
    EXPECT_TRUE(log.has("Reinitialized after detecting silent play failures"));
}

TEST_F(Output, speech_of_several_clips_loses_none_to_a_dead_stream) {
    start("Headset");
    system.newest()->alive = false;
    auto first = play(tone(5000)), second = play(tone(5000));
    wait(50ms);
    EXPECT_EQ(first.try_receive(), true);
    EXPECT_EQ(second.try_receive(), true);
    // 257 is counted rather than compared by position, because a gap lies between the clips: 2
    // clips x 5000 frames x 2 channels.
    EXPECT_EQ(std::ranges::count(system.listen(80'000), 257), 2 * 5000 * 2);
}

TEST_F(Output, is_not_idle_while_anything_sounds) {
    start("Headset");
    play(tone(50'000));
    idle = true;  // as a coaching line does that is refused during an answer
    wait(20ms);
    EXPECT_FALSE(idle);
}

TEST_F(Output, the_stream_is_renewed_after_30_s_of_quiet) {
    start();
    wait(29s);
    // Playing at 29 s starts the count of quiet anew, so the stream is still the first one.
    play(tone(1));
    system.listen(1);
    EXPECT_EQ(system.opened, 1);
    wait(31s);
    while (system.open > 0) std::this_thread::yield();  // in its own time, behind the audio thread
    EXPECT_EQ(system.opened, 1) << "until then the device is free";
    play(tone(1));
    EXPECT_EQ(system.opened, 2);
    EXPECT_THAT(system.listen(1), Each(257));

    wait(31s);
    auto [reply, replies] = make_channel<Result<>>();
    // A commentary turn has to open the closed stream just as a clip does.
    send(CommentaryTurn{.play = {tone(1, 2)}, .reply = std::move(reply)});
    EXPECT_EQ(system.opened, 3);
    EXPECT_THAT(system.listen(1), Each(514));
}

TEST_F(Output, the_device_is_watched_every_second_and_later_every_ten) {
    start("Headset");
    const auto all = std::exchange(system.listed, {{"Speakers"}});
    wait(35s);
    // Logged when the device goes, not at each look that finds it still missing.
    EXPECT_EQ(log.count("Output device disconnected"), 1U);
    EXPECT_EQ(log.count("Device health: available=false, was_missing=true, play_failures=0, last_play=None"),
              2U);
    system.listed = all;
    wait(26s);
    EXPECT_EQ(log.count("Output device recovered and functional"), 1U);
    system.usual = all[2];
    // The default changed 61 s after the start. Looks are ten seconds apart by now, so the change
    // goes unnoticed at 68 s and is acted on by 70 s.
    wait(7s);
    EXPECT_EQ(system.opened, 2);
    wait(2s);
    EXPECT_TRUE(log.has("Default device changed to 'Cinema'"));
    EXPECT_EQ(system.opened, 3);
}

TEST_F(Output, the_list_of_devices_tells_whether_the_chosen_headset_is_there) {
    start("Headset");
    const auto is_listed = [&] {
        // Exactly one: a headset that is also the default must not show up twice.
        return std::ranges::count(devices.list(platform::AudioDirection::output), "Headset",
                                  &AudioDevice::name)
               == 1;
    };
    const auto all = system.listed;
    // Unplugs the headset twice. The first time Speakers stays the default when it returns, the
    // second time the headset takes over. The 10 s waits cover the slowest spacing of the looks.
    for (const auto& back : {all[0], all[1]}) {  // the system may make it the default at once
        EXPECT_TRUE(is_listed());
        system.listed = {all[0]};
        system.usual = all[0];
        wait(10s);
        EXPECT_FALSE(is_listed());
        system.listed = all;
        system.usual = back;
        wait(10s);
    }
    EXPECT_TRUE(is_listed());
}

TEST_F(Output, switching_keeps_the_old_stream_when_the_new_one_fails) {
    start();
    // Device names must match in case: "headset" finds no device and ends at the default.
    for (const auto& [asked, opened] :
         {std::pair{"Headset", "Headset"}, {"headset", "default"}, {"DEFAULT", "default"}}) {
        send(SwitchDevice{asked});
        EXPECT_EQ(system.newest()->device, opened);
    }
    system.refuses = true;
    send(SwitchDevice{"Headset"});
    EXPECT_TRUE(
        log.has("Failed to switch audio device: Failed to create audio output on device 'Headset': busy"));
    send(PlayPcm16{tone(1)});
    EXPECT_THAT(system.listen(1), Each(257));

    system.refuses = false;
    // The fake now refuses to open while an earlier stream exists, so the old one has to be closed
    // before the new one is opened.
    system.exclusive = true;  // without a sound server
    send(SwitchDevice{"Speakers"});
    EXPECT_EQ(system.newest()->device, "Speakers");
}

TEST_F(Output, without_sound_the_coach_goes_on_and_a_rescan_finds_it) {
    system.works = false;
    start();
    idle = false;
    EXPECT_EQ(play(tone(5000)).try_receive(), false);
    // The line can't be heard, but the flag must still be set for the next one to come.
    EXPECT_TRUE(idle);
    EXPECT_THAT(devices.list(platform::AudioDirection::output), ElementsAre());
    send(SetVolume{0.5F});
    send(UpdateVoice{"F2"});

    system.works = true;
    system.listed = {{"Speakers"}, {"default"}, {"Headset"}, {"Speakers"}};
    // The failed start is remembered until reset(), even though the system works again.
    EXPECT_THAT(devices.list(platform::AudioDirection::output), ElementsAre());
    devices.reset();
    send(SwitchDevice{""});
    send(PlayPcm16{tone(1, 2)});
    // 514 x 0.5 = 257, so the volume set while there was no device was kept.
    EXPECT_THAT(system.listen(1), Each(257));
    EXPECT_THAT(devices.list(platform::AudioDirection::output),
                ElementsAre(AudioDevice{"Speakers", true}, AudioDevice{"Headset", false}));
    send(UpdateVoice{"../escaped"});
    EXPECT_TRUE(exists(root / "F2"));
    EXPECT_FALSE(exists(root / "../escaped"));
}

TEST_F(Output, a_headset_that_comes_after_the_start_is_found) {
    system.listed = {};
    system.refuses = true;
    start("Headset");
    EXPECT_FALSE(devices.has_output());
    EXPECT_THAT(devices.list(platform::AudioDirection::output), ElementsAre());
    system.listed = {{"Speakers"}, {"Headset"}};
    EXPECT_TRUE(devices.has_output());
    wait(60s);
    // The failure is told once, not at each new try during the minute.
    EXPECT_EQ(log.count("Failed to initialize voice player"), 1U);
    system.refuses = false;
    wait(10s);
    EXPECT_EQ(system.newest()->device, "Headset");
    EXPECT_EQ(devices.list(platform::AudioDirection::output).size(), 2U);
    send(PlayPcm16{tone(1)});
    EXPECT_THAT(system.listen(1), Each(257));
}

TEST_F(Output, a_headset_that_fails_otherwise_is_tried_once_until_it_comes_again) {
    const auto listed = std::exchange(system.listed, {});
    system.refuses = true;
    start();
    system.refuses = system.works = false;
    devices.reset();
    system.listed = listed;
    wait(60s);
    // One failure from the start and one from the try after the headset appeared. That it stays
    // listed brings no further try; it has to be seen missing and then return, as the steps below
    // do.
    EXPECT_EQ(log.count("Failed to initialize voice player"), 2U);
    system.works = true;
    devices.reset();
    system.listed = {};
    wait(10s);
    system.listed = listed;
    wait(10s);
    send(PlayPcm16{tone(1)});
    EXPECT_THAT(system.listen(1), Each(257));
}

TEST_F(Output, without_a_folder_for_its_cache_the_voice_is_heard) {
    remove_all(root);
    std::ofstream(root) << "no folder";
    // Built directly, because start() would delete the file that stands in the way of the folder.
    output.emplace(AudioOutputParts{devices, clock, idle, root / "tts", "M13", "default", 1}, clock.now());
    send(PlayPcm16{tone(1)});
    EXPECT_THAT(system.listen(1), Each(257));
}

TEST_F(Output, commentary_turns_and_the_switch) {
    start();
    // Gives "none" when no reply has come, "ok" for success and the error text otherwise. The
    // sender is copied, so its channel stays open.
    const auto reply_to = [&](bool abandoned) -> std::string {
        auto [reply, replies] = make_channel<Result<>>();
        send(CommentaryTurn{
            .play = {tone(1)}, .reply = reply, .abandoned = std::make_shared<std::atomic<bool>>(abandoned)});
        const auto answer = replies.try_receive();
        return !answer ? "none" : *answer ? "ok" : answer->error().text;
    };
    // A turn whose asker has given up is dropped: no reply, no sound, and idle stays set.
    EXPECT_EQ(reply_to(true), "none");
    EXPECT_TRUE(idle);
    EXPECT_EQ(reply_to(false), "ok");
    send(SetEnabled{false});
    EXPECT_THAT(system.listen(1), Each(257)) << "what has begun ends";
    EXPECT_EQ(reply_to(false), "Commentary audio output is disabled");
    auto answer = play(tone(5000));
    wait(50ms);
    // While switched off, a clip is still acknowledged as played although nothing sounds, so
    // whoever waits for the answer goes on as usual.
    EXPECT_EQ(answer.try_receive(), true);
    EXPECT_TRUE(idle);
    EXPECT_THAT(system.listen(20'000), Each(0));
}

}
}
