/*
 * Turns a booth line into sound and holds the caller until it has been heard. The clip is made
 * first, because its length decides whether the line fits before the deadline; then the line waits
 * for the one on air, is written to the transcript and goes to the audio thread. The time until
 * which the air is taken is shared, and each line sent moves it on. A turn may be superseded at
 * any moment, so the waits are cut into short sleeps that check it again.
 */
#include "broadcast/commentary/on_air.h"

#include "base/log.h"
#include "base/record/json.h"
#include "base/row_for.h"
#include "base/text.h"
#include "base/unicode.h"

#include <algorithm>
#include <thread>

namespace commentary {
namespace {

using namespace std::chrono_literals;

// In order: the silence kept after a line, the room a line needs after its end, and the longest
// sleep before a turn is checked again.
constexpr auto pause_between_lines = 400ms, echo = 300ms, look_every = 20ms;
constexpr auto taken_ahead = 50ms;  // the audio thread answers before the sound card has played anything

std::vector<std::string_view> characters(std::string_view text) {
    std::vector<std::string_view> all;
    while (!text.empty()) {
        all.push_back(first_characters(text, 1));
        text.remove_prefix(all.back().size());
    }
    return all;
}

bool is_letter(std::string_view character) { return is_unicode_letter(first_code_point(character)); }

// Needs at least four letters, each changed by lowering: "SMITH" shouts, "LEE" and "SMITHs" do
// not. Letters of scripts without case never shout.
bool shouts(const std::vector<std::string_view>& word) {
    const auto letters = std::ranges::count_if(word, is_letter);
    return letters > 3 && std::ranges::all_of(word, [](std::string_view character) {
               return !is_letter(character) || lower(character) != character;
           });
}

// Refuses an empty clip or one that ends in the middle of a frame. An error that is already there
// passes through.
Result<voice::Clip> checked(Result<voice::Clip> clip) {
    if (clip && ((*clip)->empty() || (*clip)->size() % voice::frame_bytes != 0))
        return fail("Commentary voice engine returned invalid stereo PCM");
    return clip;
}

tl::unexpected<Error> does_not_fit() {
    return fail_with(no_room, "Commentary does not fit the remaining replay segment");
}

}

// "SMITH-JONES" becomes "Smith-Jones", as a letter is lowered only after another letter. Words
// with a digit, or without an ASCII vowel (Y counts as one), are left as they are.
std::string without_shouting(std::string_view text) {
    std::string calm;
    for (const std::string_view piece : split(text, ' ')) {
        const auto word = characters(piece);
        const bool has_digit = piece.find_first_of("0123456789") != piece.npos;
        const bool has_vowel = piece.find_first_of("AEIOUY") != piece.npos;
        const bool is_name = !has_digit && has_vowel && shouts(word);
        // The address check keeps a space at the very start of the text, where calm is still
        // empty.
        if (!calm.empty() || piece.data() != text.data()) calm += ' ';
        for (std::size_t i = 0; i < word.size(); ++i)
            calm += is_name && i > 0 && is_letter(word[i - 1]) ? lower(word[i]) : std::string(word[i]);
    }
    return calm;
}

Result<> SpokenOutput::speak(const BoothLine& line) {
    if (!turn_.is_current()) return commentary_cancelled();
    const std::string& voice = line.speaker == Speaker::lead ? voices_.lead : voices_.analyst;
    constexpr std::array speeds{0.9F, 1.0F, 1.05F};
    const bool shines = line.speaker == Speaker::lead && line.delivery == BoothLine::Delivery::excited;
    const auto clip = checked(air_.synthesize({.text = without_shouting(line.text),
                                               .voice = voice,
                                               .language = "en-us",
                                               .speed = row_for(speeds, line.delivery),
                                               .expression = shines ? 2.0F : 0.0F,
                                               .wait_for_engine = true}));
    if (!clip) {
        // A line that could not be voiced still gets into the transcript.
        TRY(append_transcript_line(turn_, air_.transcript, line, voice));
        return fail("{}", clip.error().text);  // the voice's codes mean something else here
    }
    const Seconds seconds(voice::seconds_of(**clip));
    const auto length = std::chrono::duration_cast<Instant::duration>(seconds);
    TRY(wait_for_line_on_air(length));
    // Needed even after the wait, which returns without looking at the deadline when the air is
    // free.
    if (!turn_.fits_before_deadline(length + echo)) return does_not_fit();
    // Written before sending, so a line the audio thread then fails to take is in the transcript
    // as well.
    TRY(append_transcript_line(turn_, air_.transcript, line, voice));
    TRY(send(line, *clip));
    // Once the audio thread has taken the line, speaking counts as done, even if the turn ends
    // while it sounds.
    if (sounds_to_its_end(length))
        runtime_log.info("[COMMENTARY] spoke ({}, {:.1f}s) {}", line.variant, seconds.count(),
                         json_quoted(line.text));
    else
        runtime_log.info("[COMMENTARY] turn superseded while on air ({}); runner stops waiting {}",
                         line.variant, json_quoted(line.text));
    return {};
}

Result<> SpokenOutput::wait_for_line_on_air(Instant::duration length) const {
    for (bool waits = false;; waits = true) {
        const auto left = air_.until.load() + pause_between_lines - air_.clock.now();
        if (left <= 0s) return {};
        // Gives up at once instead of waiting in vain. With 1.4 s left to wait, a line of 2 s and
        // the echo, 3.7 s must remain before the deadline.
        if (!turn_.fits_before_deadline(left + length + echo)) {
            runtime_log.info("[COMMENTARY] line dropped: the line on air leaves it no room");
            return does_not_fit();
        }
        if (!turn_.is_current()) return commentary_cancelled();
        if (!waits)
            runtime_log.info("[COMMENTARY] line waits {:.1f}s for the line on air", Seconds(left).count());
        std::this_thread::sleep_for(std::min<Instant::duration>(left, look_every));
    }
}

// Until the audio thread has taken the line. Either it plays it, or we have given it up: never both.
Result<> SpokenOutput::send(const BoothLine& line, const voice::Clip& clip) const {
    constexpr auto longest_wait = 5s;
    constexpr std::string_view failed = "Audio playback acknowledgement failed: ";
    const std::string& voice = line.speaker == Speaker::lead ? voices_.lead : voices_.analyst;
    auto [reply, answers] = make_channel<Result<>>();
    voice::CommentaryTurn command;
    command.play.pcm = clip;
    command.reply = std::move(reply);
    command.speaker = line.speaker;
    command.voice = voice;
    // Copied before the command is moved away; both sides then look at the same flag.
    const auto abandoned = command.abandoned;
    // Tells a closed audio channel from a turn that was no longer current, in which case nothing
    // is sent.
    bool is_sent = false;
    if (!turn_.if_current([&] { is_sent = air_.audio.send(std::move(command)); }))
        return commentary_cancelled();
    if (!is_sent) return fail("audio thread gone: {}", voice::audio_thread_gone);

    for (const Instant give_up = air_.clock.now() + longest_wait;;) {
        if (!turn_.is_current()) {
            *abandoned = true;
            return commentary_cancelled();
        }
        if (const auto answer = answers.receive_for(look_every)) return *answer;
        if (answers.ended()) return fail("{}channel is empty and sending half is closed", failed);
        // The exchange settles who was first. If the flag was already set, the audio thread has
        // claimed the line, so the loop goes on waiting for its answer.
        if (air_.clock.now() >= give_up && !abandoned->exchange(true))
            return fail("{}timed out waiting on channel", failed);
    }
}

bool SpokenOutput::sounds_to_its_end(Instant::duration length) const {
    const Instant end = air_.clock.now() + length;
    // Not taken back when the turn ends early, so the next line still waits for this one. For a
    // clip of 2 s the air is taken for 2.05 s, while this call waits 2.3 s.
    if (!turn_.if_current([&] { air_.until = end + taken_ahead; })) return false;
    for (auto left = length + echo; left > 0s; left = end + echo - air_.clock.now()) {
        std::this_thread::sleep_for(std::min<Instant::duration>(left, look_every));
        if (!turn_.is_current()) return false;
    }
    return true;
}

}
