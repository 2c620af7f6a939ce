#pragma once
#include "base/page_event.h"
#include "overlays/feeds/field.h"

#include <map>

namespace overlays {

struct VscViolation {
    std::string car_number, driver_name;
    std::uint16_t speed_over_kmh = 0;
    std::uint32_t time_over_ms = 0;
    std::int64_t at_ms = 0;
};
constexpr auto description(Of<VscViolation>) {
    using R = VscViolation;
    return record("VscViolation", field<&R::car_number>(), field<&R::driver_name>(),
                  field<&R::speed_over_kmh>(), field<&R::time_over_ms>(), field<&R::at_ms>());
}

struct VscStatus {
    bool active = false;
    std::uint16_t speed_limit_kmh = 50, speed_tolerance_kmh = 5;
    std::uint32_t time_tolerance_ms = 1000;
    std::int64_t started_at_ms = 0;        // of the last phase
    std::vector<VscViolation> violations;  // newest first
};
constexpr auto description(Of<VscStatus>) {
    using R = VscStatus;
    return record("VscStatus", field<&R::active>(), field<&R::speed_limit_kmh>(),
                  field<&R::speed_tolerance_kmh>(), field<&R::time_tolerance_ms>(),
                  field<&R::started_at_ms>(), field<&R::violations>());
}

inline constexpr PageEvent<VscViolation> vsc_violation{"vsc-violation"};

// A speed limit that the stewards put on the whole field, and who breaks it. Race control starts and stops
// it, the builder checks the cars; they share it as a Guarded<VirtualSafetyCar>. Times are ms since 1970.
class VirtualSafetyCar {
public:
    struct Limits {
        std::uint16_t speed_kmh = 0, speed_tolerance_kmh = 0;
        std::uint32_t time_tolerance_ms = 0;
    };

    void start_vsc(Limits limits, std::int64_t now_ms);  // a speed or a time of 0 is the usual one
    void resume_vsc(VscStatus status) { status_ = std::move(status); }  // as an earlier run had it out
    std::vector<VscViolation> stop_vsc(std::int64_t now_ms);            // those who were still too fast
    void set_vsc_limits(Limits limits);                                 // only between phases
    void clear_vsc_violations() { status_.violations.clear(); }
    // The stewards may still go through the list of the last one: it goes with the first phase of this.
    void begin_session() { is_list_old_ = true; }
    [[nodiscard]] const VscStatus& status() const { return status_; }

    // Once a tick. Answers the violations that have ended with it.
    std::vector<VscViolation> check(const std::vector<Car>& cars, std::int64_t now_ms);

private:
    struct Speeding {
        std::int64_t since_ms = 0;
        VscViolation so_far;
    };
    void close(Speeding speeding, std::int64_t now_ms, std::vector<VscViolation>& reported);
    [[nodiscard]] std::vector<VscViolation> close_all(std::int64_t now_ms);

    VscStatus status_;
    std::map<std::int32_t, Speeding> speeding_;  // by id
    std::int64_t checked_at_ms_ = 0;
    bool is_list_old_ = false;
};

}
