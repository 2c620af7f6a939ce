#pragma once
#include "base/guarded.h"
#include "base/page_event.h"
#include "base/profiler.h"
#include "base/threads.h"
#include "coaching/queue/message_queue.h"
#include "database/database.h"
#include "database/driving/sample_writer.h"
#include "driving/readings/hot_pressures.h"
#include "driving/tick/analyses.h"
#include "driving/tick/baseline_fuel.h"
#include "tracks/section_data.h"

#include <filesystem>

class Notices;
class Texts;

namespace coaching {
class FocusWriter;
}

namespace driving {

struct CoachingState;
struct LapResult;
struct LiveRows;

// What the driving step works with. The references live longer than it does.
struct StepParts {
    const Clock& clock;
    Profiler& profiler;
    TryOnly<database::Database> store;    // the handle that writes, with the samples attached
    Guarded<database::Database>& reader;  // the one that only reads; never locked on the loop's thread
    database::SampleWriter& samples;
    BlockingPool& pool;  // for slow reads
    TryOnly<coaching::MessageQueue> queue;
    const Texts& texts;
    const tracks::SectionData& sections;
    std::filesystem::path home;  // where Steam is looked for
    LiveRows& rows;
    CoachingState& coaching_state;
    Emit emit;
    BaselineFuel baseline_fuel = {};
    IdealPressures ideal_pressures = {};
    // For the setup history: called once a lap is written, with the store in hand. May be empty
    std::function<void(const LapResult&, database::Database&)> lap_written = {};
    std::span<const Analysis> analyses = analysis_table();
    Notices* notices = nullptr;                           // hear when nothing can be recorded
    const coaching::FocusWriter* focus_writer = nullptr;  // keeps what is practised, from visit to visit
    std::function<bool()> is_weak_machine = [] { return false; };  // asked every tick; false while unknown
    // Asked every tick: whether laps under other names of the car have turned out to be its own since.
    std::function<bool()> has_found_laps = [] { return false; };
    std::function<void(bool begins)> announce_pause = [](bool) {};  // at once, past the queue
};

}
