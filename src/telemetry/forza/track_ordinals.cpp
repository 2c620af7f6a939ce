/*
 * Finds the name for a track that the game gives only as a number. A built-in table proposes a
 * track for the ordinal, judge_track compares a measured lap with the length in that table, and
 * the verdict decides whether name_of_track gives the proposed name or "forza_" with the number.
 * The verdicts stand in one guarded map. keep_confirmed_tracks has to run before
 * save_confirmed_tracks, which writes nothing until it knows the file, and rejections are never
 * written.
 */
#include "telemetry/forza/track_ordinals.h"

#include "base/assets.h"
#include "base/guarded.h"
#include "base/log.h"
#include "base/record/json.h"
#include "names/track_identity.h"
#include "platform/read_text.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>
#include <vector>

namespace telemetry::forza {
namespace {

constexpr LogTarget target{"corvex_lumora_lib::telemetry::forza::track_ordinals"};

struct Track {
    std::int32_t ordinal = 0;
    std::string name, layout;
    std::optional<std::string> alias;  // what the rest of the program knows it as
    float km = 0;
};
constexpr auto description(Of<Track>) {
    using T = Track;
    return record("Track", field<&T::ordinal>(required), field<&T::name>(required),
                  field<&T::layout>(required), field<&T::alias>(), field<&T::km>(required));
}

const Track* find_track(std::int32_t ordinal) {
    // Read once, at the first call. If the asset cannot be read the table stays empty, and each
    // track goes by its number. Nothing changes the vector afterwards, so the returned pointers
    // stay valid.
    static const std::vector<Track> tracks = [] {
        auto read = asset("forza/track_ordinals.json").and_then(from_json<std::vector<Track>>);
        if (!read) target.error("Failed to read the built-in track ordinals: {}", read.error().text);
        return read.value_or(std::vector<Track>());
    }();
    const auto track = std::ranges::find(tracks, ordinal, &Track::ordinal);
    return track == tracks.end() ? nullptr : &*track;
}

enum class Verdict : std::uint8_t { confirmed, rejected };
struct Verdicts {
    std::map<std::int32_t, Verdict> all;
    std::string file;  // empty: they are not kept
    bool is_saved = true;
};
Guarded<Verdicts> verdicts;

std::optional<Verdict> verdict_on(std::int32_t ordinal) {
    return verdicts.with([&](const Verdicts& known) {
        const auto verdict = known.all.find(ordinal);
        return verdict == known.all.end() ? std::nullopt : std::optional(verdict->second);
    });
}

bool is_as_long(float length, float expected) {
    constexpr float tolerance = 0.03F;
    // The tolerance is a share of the expected length: for 5000 m a lap of 5100 m is off by 0.02
    // and fits, one of 5200 m by 0.04 and does not. An expected length of 0 never fits, which also
    // keeps the division from it.
    return expected > 0 && std::fabs(length - expected) / expected <= tolerance;
}

std::optional<std::string> known_key(const Track& track) {
    if (track.alias) {
        // The alias counts only if the length known for it agrees with the table's own, so a wrong
        // entry cannot mix two tracks.
        const auto length = names::resolve_track_alias(*track.alias, track.layout).known_length();
        return length && is_as_long(*length, track.km * 1000) ? track.alias : std::nullopt;
    }
    // A track that only this game has must not be taken for one that sounds like it.
    std::string name = track.name + " " + track.layout;
    return names::resolve_track_alias(name, track.layout).is_known ? std::nullopt
                                                                   : std::optional(std::move(name));
}

}

TrackName name_of_track(std::int32_t ordinal) {
    std::string by_number = fmt::format("forza_{}", ordinal);
    const Track* track = find_track(ordinal);
    if (track && verdict_on(ordinal) == Verdict::confirmed)
        if (auto key = known_key(*track)) return {*std::move(key), track->layout, std::move(by_number)};
    return {.key = std::move(by_number)};
}

bool is_rejected(std::int32_t ordinal) { return verdict_on(ordinal) == Verdict::rejected; }

void judge_track(std::int32_t ordinal, float measured_lap) {
    const Track* track = find_track(ordinal);
    if (!track) return;
    const auto before = verdict_on(ordinal);
    const float expected = track->km * 1000;
    // A rejection is final, since no later lap can fit after it. A confirmed track can still be
    // rejected by a lap of another length.
    const bool fits = before != Verdict::rejected && is_as_long(measured_lap, expected);
    const Verdict verdict = fits ? Verdict::confirmed : Verdict::rejected;
    if (verdict == before) return;
    verdicts.with([&](Verdicts& known) {
        known.all[ordinal] = verdict;
        known.is_saved = false;
    });
    if (fits)
        target.info("[FORZA] Track ordinal {} confirmed: measured lap {:.0f} m matches {} {} ({:.0f} m)",
                    ordinal, measured_lap, track->name, track->layout, expected);
    else
        target.info(
            "[FORZA] Track ordinal {0} rejected: measured lap {1:.0f} m, table says {2} {3} ({4:.0f} m); "
            "keying it forza_{0}",
            ordinal, measured_lap, track->name, track->layout, expected);
}

void keep_confirmed_tracks(const std::filesystem::path& file) {
    std::vector<std::int32_t> confirmed;
    if (const auto text = platform::read_utf8_text(file))
        confirmed = from_json<std::vector<std::int32_t>>(*text).value_or(std::vector<std::int32_t>());
    verdicts.with([&](Verdicts& known) {
        known.file = file.string();
        // try_emplace leaves a verdict of this run as it is: a track rejected before the file was
        // read stays rejected.
        for (const std::int32_t ordinal : confirmed) known.all.try_emplace(ordinal, Verdict::confirmed);
    });
}

void save_confirmed_tracks() {
    std::vector<std::int32_t> confirmed;
    const std::string file = verdicts.with([&](Verdicts& known) {
        for (const auto& [ordinal, verdict] : known.all)
            if (verdict == Verdict::confirmed) confirmed.push_back(ordinal);
        // Takes the file name and marks the verdicts as saved in one step under the guard, so that
        // the disk is written without holding it. An empty name means that there is nothing to
        // write.
        return std::exchange(known.is_saved, true) ? std::string() : known.file;
    });
    if (file.empty()) return;
    if (const auto saved = platform::replace_file(file, to_json(confirmed)); !saved)
        target.info("[FORZA] The confirmed tracks are not saved: {}", saved.error().text);
}

}
