/*
 * Reduces several history rows to one record. The first row is copied as the base and the counts
 * of the others are added to it; the averages are then worked out afresh from the input rows and
 * written over the copied ones. The weight differs by figure: laps, a stored sample count, or
 * nothing for a row that did not measure it, so that a gap does not pull a mean towards 0. The
 * loader at the end merges what the database finds and passes on an empty result.
 */
#include "setups/history/merged.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace setups {
namespace {

using Row = SetupHistoryRecord;
using Rows = std::span<const Row>;

// At least one, so that a row without laps still has a say and its figures are not lost.
double laps_of(const Row& row) { return std::max(row.total_laps, 1U); }

// None where no row weighs anything.
template <class Value, class Weight>
std::optional<float> mean(Rows rows, Value value, Weight weight) {
    // Weighted mean: 2 over 10 laps and 4 over 30 give (20 + 120) / 40 = 3.5. The value is not
    // read where the weight is 0, which lets callers dereference optionals in it.
    double sum = 0, total = 0;
    for (const Row& row : rows) {
        const auto counts = static_cast<double>(std::invoke(weight, row));
        if (counts <= 0) continue;
        sum += counts * static_cast<double>(std::invoke(value, row));
        total += counts;
    }
    return total > 0 ? std::optional(static_cast<float>(sum / total)) : std::nullopt;
}

// A stored 0 was not measured.
template <class Value>
float mean_of_measured(Rows rows, Value value) {
    // 1.2 over 3 laps beside a 0 over 5 stays 1.2 and does not sink to 0.45.
    return mean(rows, value, [&](const Row& row) { return std::invoke(value, row) > 0 ? laps_of(row) : 0; })
        .value_or(0);
}

void merge_wheels(Row& merged, Rows rows) {
    // Wheel by wheel, so a row that lacks one wheel still counts for the other three.
    for (const auto four :
         {&Row::avg_hot_pressure, &Row::avg_pressure_gain, &Row::avg_tire_temp, &Row::avg_brake_temp})
        for (std::size_t wheel = 0; wheel < 4; ++wheel)
            (merged.*four)[wheel] =
                mean_of_measured(rows, [&](const Row& row) { return (row.*four)[wheel]; });
}

void merge_rates(Row& merged, Rows rows) {
    // Here a 0 is a real reading and counts with its laps.
    for (const auto rate : {&Row::lockup_rate_front, &Row::lockup_rate_rear, &Row::wheelspin_rate})
        merged.*rate = mean(rows, rate, laps_of).value_or(0);
    // Laps before the slip threshold was learned have neither kind of slide.
    const auto saw_slides = [](const Row& row) {
        // One kind is enough: with understeer seen, an oversteer rate of 0 is a finding and lowers
        // the mean.
        return row.understeer_rate > 0 || row.oversteer_rate > 0 ? laps_of(row) : 0;
    };
    for (const auto rate : {&Row::understeer_rate, &Row::oversteer_rate})
        merged.*rate = mean(rows, rate, saw_slides).value_or(0);
    // Older rows counted every flicker of an aid.
    const auto debounced = [](const Row& row) { return row.aid_rates_debounced ? laps_of(row) : 0; };
    for (const auto rate : {&Row::tc_activation_rate, &Row::abs_activation_rate})
        merged.*rate = mean(rows, rate, debounced).value_or(0);
    merged.aid_rates_debounced = std::ranges::any_of(rows, &Row::aid_rates_debounced);

    for (const auto group : {&Row::understeer_by_band, &Row::oversteer_by_band, &Row::understeer_no_abs,
                             &Row::oversteer_no_tc}) {
        // Rows without the group weigh 0, which also keeps the dereference below from touching an
        // empty one.
        const auto has_it = [&](const Row& row) { return row.*group ? laps_of(row) : 0; };
        const auto of = [&](std::size_t band) {
            return mean(
                rows, [&](const Row& row) { return (*(row.*group))[band]; }, has_it);
        };
        // The weight is the same for the three bands, so if the first has a mean the other two
        // have one too.
        merged.*group = of(0) ? std::optional(std::array{*of(0), *of(1), *of(2)}) : std::nullopt;
    }
}

void merge_driving(Row& merged, Rows rows) {
    for (const auto g : {&Row::avg_lateral_g, &Row::avg_braking_g}) merged.*g = mean_of_measured(rows, g);
    // Lends its defaults where no row has laps; the weight is the raw lap count here, which can be
    // 0.
    const Row unmeasured;
    for (const auto figure :
         {&Row::avg_corner_entry_speed, &Row::avg_apex_speed, &Row::avg_corner_exit_speed,
          &Row::avg_min_corner_speed, &Row::avg_front_load_ratio, &Row::avg_weight_transfer_variation,
          &Row::avg_overlap_time, &Row::avg_overlap_events, &Row::avg_steering_correlation,
          &Row::avg_steering_smoothness})
        merged.*figure = mean(rows, figure, &Row::total_laps).value_or(unmeasured.*figure);
}

void merge_sampled(Row& merged, Rows rows) {
    for (const auto& [figure, samples] :
         {std::pair{&Row::avg_steering_response_delay_ms, &Row::steering_response_delay_samples},
          {&Row::avg_kerb_impact_severity, &Row::kerb_severity_samples},
          {&Row::avg_fuel_per_lap, &Row::fuel_consumption_samples}})
        merged.*figure = mean(rows, figure, samples).value_or(0);
    for (const auto axle : {&Row::avg_oscillation_front_mm_s2, &Row::avg_oscillation_rear_mm_s2}) {
        // Squares are averaged and the root taken: 3 and 5 with equal samples give 4.12, so strong
        // oscillation weighs more.
        const auto squared = [&](const Row& row) { return std::pow(static_cast<double>(row.*axle), 2); };
        merged.*axle = std::sqrt(mean(rows, squared, &Row::oscillation_samples).value_or(0));
    }
    // Rows without fuel samples are passed over, or their unmeasured minimum could win.
    std::optional<float> least_fuel;
    for (const Row& row : rows) {
        if (row.fuel_consumption_samples > 0)
            least_fuel = std::min(least_fuel.value_or(row.min_fuel_per_lap), row.min_fuel_per_lap);
        merged.max_fuel_per_lap = std::max(merged.max_fuel_per_lap, row.max_fuel_per_lap);
        merged.peak_kerb_impact_severity =
            std::max(merged.peak_kerb_impact_severity, row.peak_kerb_impact_severity);
        // The first row that has a full scale provides it.
        if (!merged.kerb_jolt_full_scale_ms2) merged.kerb_jolt_full_scale_ms2 = row.kerb_jolt_full_scale_ms2;
    }
    merged.min_fuel_per_lap = least_fuel.value_or(0);
}

}

Row merge_setup_history(Rows rows) {
    // A lone row goes back unchanged, its key unmarked.
    Row merged = rows.front();
    if (rows.size() == 1) return merged;
    merged.condition_key += "+merged";
    for (const Row& row : rows.subspan(1)) {
        for (const auto count :
             {&Row::total_laps, &Row::total_sessions, &Row::steering_response_delay_samples,
              &Row::oscillation_samples, &Row::kerb_severity_samples, &Row::fuel_consumption_samples,
              &Row::corner_speed_laps, &Row::corner_speed_sessions})
            merged.*count += row.*count;
        merged.last_updated = std::max(merged.last_updated, row.last_updated);
        // Kept only if the rows agree on it; once reset it cannot come back.
        if (row.track_layout != merged.track_layout) merged.track_layout.reset();
    }
    merge_wheels(merged, rows);
    merge_rates(merged, rows);
    merge_driving(merged, rows);
    merge_sampled(merged, rows);
    return merged;
}

Result<std::optional<Row>> load_setup_telemetry_history(database::Database& db, const database::HistoryOf& of,
                                                        std::string_view suffix) {
    const auto rows = TRY(database::get_setup_history_ending_in(db, of, suffix));
    return rows.empty() ? std::nullopt : std::optional(merge_setup_history(rows));
}

}
