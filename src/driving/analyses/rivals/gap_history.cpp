#include "driving/analyses/rivals/gap_history.h"

#include "base/log.h"

#include <cmath>

namespace driving {

namespace {

constexpr double shortest_span_s = 10;

}

void GapHistory::follow(const Neighbour& car, double now, double window_s) {
    constexpr float jump_s = 1;
    constexpr double pause_s = 10;  // in less nobody has been through the pits
    constexpr std::size_t most = 2400;
    if (!samples_.empty()) {
        const Sample last = samples_.back();
        const bool has_jumped = std::fabs(car.gap - last.gap) > jump_s;
        if (car.id != car_ || now < last.time || now - last.time >= pause_s || has_jumped) samples_.clear();
        if (now < last.time)
            log_info("[GAP] session time went backwards ({:.1f}s -> {:.1f}s), restarting gap history",
                     last.time, now);
        else if (car.id == car_ && has_jumped && jump_logged_.start_if_due(now))
            log_info("[GAP] gap jumped {:.1f}s -> {:.1f}s between samples, restarting gap history", last.gap,
                     car.gap);
    }
    car_ = car.id;
    samples_.push_back({now, car.gap});
    while (now - samples_.front().time > window_s || samples_.size() > most) samples_.pop_front();
}

std::optional<float> GapHistory::latest() const {
    return samples_.empty() ? std::nullopt : std::optional(samples_.back().gap);
}

double GapHistory::span_s() const {
    return samples_.empty() ? 0 : samples_.back().time - samples_.front().time;
}

GapHistory::Sample GapHistory::mean(std::size_t from, std::size_t count) const {
    double time = 0, gap = 0;
    for (std::size_t i = from; i < from + count; ++i) {
        time += samples_[i].time;
        gap += double{samples_[i].gap};
    }
    const auto n = static_cast<double>(count);
    return {time / n, static_cast<float>(gap / n)};
}

std::optional<float> GapHistory::change_per_lap(std::optional<float> pace) const {
    const std::size_t quarter = samples_.size() / 4;
    if (!pace || quarter == 0) return std::nullopt;
    const Sample first = mean(0, quarter), last = mean(samples_.size() - quarter, quarter);
    const double passed = last.time - first.time;
    if (passed < shortest_span_s) return std::nullopt;
    return *pace * (last.gap - first.gap) / static_cast<float>(passed);
}

std::optional<GapHistory::Trend> GapHistory::trend(std::optional<float> pace) const {
    const auto judge = [](float change, float steady) {
        if (std::fabs(change) < steady) return Trend::stable;
        return change > 0 ? Trend::opening : Trend::closing;
    };
    if (pace) {
        const auto change = change_per_lap(pace);
        return change ? std::optional(judge(*change, 0.3F)) : std::nullopt;
    }
    if (samples_.size() < 3 || span_s() < shortest_span_s) return std::nullopt;
    const std::size_t half = samples_.size() / 2;
    return judge(mean(samples_.size() - half, half).gap - mean(0, half).gap, 0.1F);
}

bool GapHistory::is_steady() const {
    constexpr float steady_s = 0.3F;
    return samples_.size() < 2
           || std::fabs(samples_.back().gap - mean(0, samples_.size() - 1).gap) < steady_s;
}

std::optional<float> GapHistory::mean_at(double time) const {
    constexpr double around_s = 5;
    std::size_t from = 0, count = 0;
    for (std::size_t i = 0; i < samples_.size(); ++i) {
        if (samples_[i].time <= time - around_s)
            from = i + 1;
        else if (samples_[i].time <= time)
            ++count;
    }
    return count > 0 ? std::optional(mean(from, count).gap) : std::nullopt;
}

}
