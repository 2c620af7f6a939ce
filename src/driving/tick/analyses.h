#pragma once
#include "base/contain.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

namespace driving {

class Lines;
class WhenHeard;
struct Analysis;
struct DrivingSnapshot;
struct Heard;
struct Tick;

// Every analysis, in running order. It matters: of a family of lines that keeps quiet after one, the first
// wins.
[[nodiscard]] std::span<const Analysis> analysis_table();

// The places of the driving step at which analyses judge; each runs at one of them, by its cadence.
enum class Place : std::uint8_t { on_track, lap_end, after_laps };

// With what a record is reset, beside the session.
enum class BelongsTo : std::uint8_t { session, track, corners };

// Tells the types of records apart, also in a constant table.
using RecordType = const char*;
template <class Record>
inline char record_type_tag = 0;
template <class Record>
constexpr RecordType record_type() {
    return &record_type_tag<Record>;
}

// The records of the analyses. They belong to the loop's thread; others read the DrivingSnapshot.
class Analyses {
public:
    explicit Analyses(std::span<const Analysis> rows = analysis_table());
    Analyses(const Analyses&) = delete;
    Analyses& operator=(const Analyses&) = delete;

    // Needs only the header of that record.
    template <class Record>
    [[nodiscard]] Record& get() {
        return *static_cast<Record*>(find(record_type<Record>()));
    }

    // For the step itself, which also runs with a part of the table. Null: it has no row.
    template <class Record>
    [[nodiscard]] Record* get_if() {
        return static_cast<Record*>(find_if(record_type<Record>()));
    }

    void run(Place place, const Tick& tick, Lines& lines);
    // What `run` does for each row, on a record of that row's type.
    void run_row(Place place, const Analysis& row, void* record, const Tick& tick, Lines& lines);
    // Behind all work on a completed lap.
    void end_lap(const Tick& tick, Lines& lines);
    void heard(const WhenHeard& then, const Heard& heard);
    void publish(const Tick& tick, DrivingSnapshot& snapshot);
    // Those that belong to `what`, or to something that ends with it.
    void reset(BelongsTo what);

    [[nodiscard]] std::vector<std::string_view> names() const;

private:
    struct Entry {
        const Analysis* row;
        std::shared_ptr<void> record;
    };
    [[nodiscard]] void* find(RecordType type) const;
    [[nodiscard]] void* find_if(RecordType type) const;
    template <class Work>
    void each(Work work);

    std::vector<Entry> entries_;
    KnownFailures known_failures_;
};

}
