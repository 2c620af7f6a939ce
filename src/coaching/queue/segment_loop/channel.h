#pragma once
#include "coaching/queue/segment_loop/line.h"

#include <cstddef>
#include <map>
#include <optional>
#include <random>
#include <set>
#include <string>
#include <utility>
#include <vector>

// The segment loop coaches one corner after the other: before it what to do, after it how it went, and why.
// Its lines go through the same queue, but they belong to a place on the lap, and the loop hears whether each
// was heard.
namespace coaching {

// A corner that the loop wants to say something about.
struct PlannedCorner {
    std::int16_t segment = 0;
    std::uint64_t lap_epoch = 0;  // on which it is driven
    LapPlace approach;            // where its line must have been said
    double speech_s = 0;
    bool gear_call = false;     // only the gear is called
    double gear_share = 0;      // of the line, by which the gear is called
    std::optional<int> rank{};  // of the loop's focus; the higher, the more it matters
    bool open = true;           // it may get its line; see QueueCore::open_corner_plan
};
struct Straight {
    double start_m = 0, end_m = 0;
    std::int16_t segment = 0;  // of the corner behind it
};

struct LoopSettings {
    std::size_t max_tries = 3;
    std::optional<std::size_t> corner_cap;  // corners of a lap that may get a line; absent: all
    bool coach_every_corner = false;
    bool gear_call_every_corner = false;
};

// What was said, asked for and refused since the loop began.
struct SegmentMemory {
    std::map<std::int16_t, std::uint64_t> heard;                            // segment, lap of its last line
    std::map<std::int16_t, std::pair<std::uint64_t, std::string>> refused;  // segment, lap and reason
    std::map<std::string, int, std::less<>> heard_keys;                     // key, number of the last lap
    std::map<std::string, int, std::less<>> requested_whys;                 // the same
    std::map<std::string, std::set<std::size_t>, std::less<>> variant_history;  // wordings heard lately
    std::map<std::int16_t, std::string> last_text;                              // of each segment
    std::map<std::int16_t, std::uint64_t> shortened;  // segment, lap without time for its full line
    double speech_s = 0, dynamic_speech_s = 0;
};

struct LoopChannel {
    // Written by the segment loop
    std::uint64_t lap_epoch = 0;
    bool active = false;       // it may speak
    bool holds_back = false;   // only what cannot wait, as a result is owed
    bool owes_result = false;  // how the last corner went will follow in a moment
    bool ahead_of_reference = false;
    bool may_be_race = false;
    double tick_s = 1.0 / 30;
    std::size_t foci = 0;                         // corners that it is working on
    std::shared_ptr<const ReferenceTimes> times;  // absent: nothing is timed
    std::vector<Straight> straights;

    // Read by it
    std::vector<PlannedCorner> plan;
    LoopSettings settings;  // those that hold until the next delivery reset
    SegmentMemory memory;

    // Kept by the queue
    LoopSettings next_settings;
    bool in_battle = false;
    bool explains_why = true;
    std::string language, voice;     // that its waiting lines were made for
    bool presynthesis_busy = false;  // the speech of one of them is being made
    std::mt19937_64 chance;          // for the wordings; unless seeded, a recorded drive gives the same lines
    // The lines that a summary stands for, by its number
    std::map<std::uint64_t, std::vector<std::pair<std::uint64_t, std::string>>> summary_rows;
};

}
