/*
 * Registers the commands of the commentary booth: its status, going on and off air, its choices
 * and a voice test. The live state stands in Booth and the lasting choices in the commentary
 * settings, and get_commentary_status joins both into one answer. The setters check voices and
 * model sizes before they store them. Speaking aloud is kept in both places, so set_booth writes
 * it to both.
 */
#include "base/texts.h"
#include "broadcast/commentary/booth.h"
#include "commands/all.h"
#include "settings/settings_store.h"
#include "voice/devices.h"
#include "voice/model/style.h"

namespace commands {
namespace {

using commentary::Booth;
using commentary::Speaker;
using settings::CommentaryConfig;
using settings::SettingsStore;
using voice::Voice;

struct LeadVoice {
    std::string voice;
};
constexpr auto description(Of<LeadVoice>) { return record("LeadVoice", field<&LeadVoice::voice>()); }

struct BoothChoices {
    // Only the fields that are given are changed; an empty one keeps what is stored. The lead's
    // voice is not among them, as it has its own command.
    std::optional<std::string> analyst_voice;
    std::optional<settings::BanterLevel> banter;
    std::optional<settings::CarNaming> car_naming;
    std::optional<bool> speak_aloud;
};
constexpr auto description(Of<BoothChoices>) {
    using C = BoothChoices;
    return record("BoothChoices", field<&C::analyst_voice>("analystVoice"), field<&C::banter>(),
                  field<&C::car_naming>("carNaming"), field<&C::speak_aloud>("speakAloud"));
}

struct CommentaryModel {
    std::string model_size;
};
constexpr auto description(Of<CommentaryModel>) {
    return record("CommentaryModel", field<&CommentaryModel::model_size>("modelSize"));
}

struct CommentaryDevice {
    std::string device;
};
constexpr auto description(Of<CommentaryDevice>) {
    return record("CommentaryDevice", field<&CommentaryDevice::device>());
}

struct VoiceToTest {
    // The lead is tested unless the request names another speaker.
    Speaker speaker = Speaker::lead;
};
constexpr auto description(Of<VoiceToTest>) { return record("VoiceToTest", field<&VoiceToTest::speaker>()); }

// Mixes two sources: the first four fields come from the booth, the rest from the settings.
struct BoothStatus {
    bool go_live = false;
    commentary::CommentaryStatus status = commentary::CommentaryStatus::idle;
    std::optional<commentary::CommentaryErrorKind> last_error;
    bool speak_aloud = false;
    std::string voice, analyst_voice;
    settings::BanterLevel banter = settings::BanterLevel::medium;
    settings::CarNaming car_naming = settings::CarNaming::names;
    std::string audio_device, model_size;
};
constexpr auto description(Of<BoothStatus>) {
    using S = BoothStatus;
    return record("BoothStatus", field<&S::go_live>(), field<&S::status>(), field<&S::last_error>(),
                  field<&S::speak_aloud>(), field<&S::voice>(), field<&S::analyst_voice>(),
                  field<&S::banter>(), field<&S::car_naming>(), field<&S::audio_device>(),
                  field<&S::model_size>());
}

// Reads the booth first-hand and the settings through one copy, so the fields taken from the
// settings all belong to the same state. The analyst's voice goes through
// commentary::analyst_voice and not straight from the field, just as in test_voice, so the status
// shows the voice that a test would use.
BoothStatus get_commentary_status(const Booth& booth, const SettingsStore& store) {
    const CommentaryConfig config = store.get()->commentary;
    return {.go_live = booth.is_live(),
            .status = booth.status(),
            .last_error = booth.last_error(),
            .speak_aloud = booth.speaks_aloud(),
            .voice = config.voice,
            .analyst_voice = commentary::analyst_voice(config),
            .banter = config.banter,
            .car_naming = config.car_naming,
            .audio_device = config.audio_device,
            .model_size = config.model_size};
}

// Shared by set_voice and set_booth, so that an unknown id is refused before it reaches the
// settings.
Result<> check_voice(const std::string& id) {
    if (!voice::is_voice_id(id)) return fail("TTS voice '{}' not found", id);
    return {};
}

Result<> set_voice(const LeadVoice& asked, SettingsStore& store) {
    TRY(check_voice(asked.voice));
    return store.change([&](settings::Config& config) { config.commentary.voice = asked.voice; });
}

// Applies the given choices to the booth and the settings. The voice check comes first because it
// is the only one that can refuse: an unknown analyst voice then leaves both untouched, even when
// other choices came with it.
Result<> set_booth(const BoothChoices& asked, SettingsStore& store, Booth& booth) {
    if (asked.analyst_voice) TRY(check_voice(*asked.analyst_voice));
    // The booth has its own switch, the one that the status reports, so storing the choice alone
    // would not show there.
    if (asked.speak_aloud) booth.speak_aloud(*asked.speak_aloud);
    return store.change([&](settings::Config& config) {
        CommentaryConfig& now = config.commentary;
        // With only banter given, the other three fields are written back unchanged.
        now.analyst_voice = asked.analyst_voice.value_or(now.analyst_voice);
        now.banter = asked.banter.value_or(now.banter);
        now.car_naming = asked.car_naming.value_or(now.car_naming);
        now.speak_aloud = asked.speak_aloud.value_or(now.speak_aloud);
    });
}

Result<> set_model_size(const CommentaryModel& asked, SettingsStore& store, const Texts& texts) {
    // The comparison is exact, so "1b" is refused. The refusal is translated, unlike the one for
    // an unknown voice.
    if (asked.model_size != "1B" && asked.model_size != "3B")
        return fail("{}", texts.translate("cmd.invalid_model_size"));
    return store.change([&](settings::Config& config) { config.commentary.model_size = asked.model_size; });
}

// In this edition nobody else speaks: the device is that of the whole program.
Result<> set_audio_device(const CommentaryDevice& asked, SettingsStore& store, voice::AudioDevices& devices,
                          const Voice& voice) {
    // Both settings get the same device in one change, so they cannot be saved apart. The result
    // is kept rather than returned at once, so the switch below still goes ahead when saving
    // fails.
    Result<> saved = store.change([&](settings::Config& config) {
        config.commentary.audio_device = config.audio.output_device = asked.device;
    });
    devices.reset();
    // A failure to pass on the switch returns here, ahead of the outcome of saving.
    TRY(voice.tell(voice::SwitchDevice{asked.device}));
    return saved;
}

// Speaks a fixed sentence in the chosen speaker's voice and returns the length of the clip in
// seconds.
Result<double> test_voice(const VoiceToTest& asked, Voice& voice, const SettingsStore& store) {
    // A copy, so a change of settings while the clip is being made does not alter the voice under
    // way.
    const CommentaryConfig config = store.get()->commentary;
    const bool is_lead = asked.speaker == Speaker::lead;
    // Both sentences are English, so the language is fixed to English whatever the program itself
    // is set to.
    const auto clip =
        announce(voice, {.text = is_lead ? "This is your lead commentator. Ready to call the action."
                                         : "This is your analyst. We will let the timing do the talking.",
                         .voice = is_lead ? config.voice : commentary::analyst_voice(config),
                         .language = std::string(Texts::english)});
    // Two known codes get wording for the user, and the others pass on unchanged. Each branch
    // returns, so below this point the clip is present.
    if (!clip) switch (clip.error().code) {
            case voice::no_engine:
                return fail(
                    "TTS engine not loaded yet. Wait a few seconds after launch, or re-download voice "
                    "models.");
            case voice::synthesis_failed: return fail("TTS failed: {}", clip.error().text);
            default: return tl::unexpected(clip.error());
        }
    // The first star opens the result, the second the clip that it points to.
    const double seconds = voice::seconds_of(**clip);
    log_info("[COMMENTARY] test voice ({:.2f}s)", seconds);
    return seconds;
}

}

// Setters run under In::settings and the quick booth calls under In::order; the voice test, which
// has to make speech, runs in the pool.
void add_commentary(Commands& commands) {
    commands.add(In::order, "get_commentary_status", get_commentary_status);
    commands.add(In::order, "commentary_go_live", [](Booth& booth) { booth.go_live(); });
    commands.add(In::order, "commentary_go_off_air", [](Booth& booth) { booth.go_off_air(); });
    commands.add<LeadVoice>(In::settings, "commentary_set_voice", set_voice);
    commands.add<BoothChoices>(In::settings, "commentary_set_booth", set_booth);
    commands.add<CommentaryModel>(In::settings, "commentary_set_model_size", set_model_size);
    commands.add<CommentaryDevice>(In::settings, "commentary_set_audio_device", set_audio_device);
    commands.add<VoiceToTest>(In::pool, "commentary_test_voice", test_voice);
}

}
