#include "ai_coach/answers/figure_check.h"

#include "ai_coach/answers/prompts.h"
#include "base/text.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace ai_coach {
namespace {

// "1:42.3" is two of them; "1.2.3" is none.
std::vector<double> values_of(std::string_view number) {
    std::vector<double> values;
    for (const std::string_view piece : split(number, ':')) {
        double value = 0;
        const auto [end, error] = std::from_chars(piece.data(), piece.data() + piece.size(), value);
        if (error == std::errc() && end == piece.data() + piece.size()) values.push_back(value);
    }
    return values;
}

bool is_said_as(double figure, double said) {
    const auto is_near = [&](double value) { return std::abs(value - said) <= 0.005; };
    const auto is_shortened = [&](double scale) {
        return is_near(std::trunc(figure * scale) / scale) || is_near(std::round(figure * scale) / scale);
    };
    return is_near(figure) || std::ranges::any_of(std::array{1.0, 10.0, 100.0}, is_shortened);
}

struct Figures {
    std::vector<double> all;

    void add(std::optional<double> figure) {
        if (!figure || !std::isfinite(*figure)) return;
        const double size = std::abs(*figure);
        all.push_back(size);
        if (size >= 60) all.insert(all.end(), {std::floor(size / 60), std::fmod(size, 60)});
    }
    void add_gap(double seconds) {
        add(seconds);
        add(seconds * 1000);
    }
    void add_share(double share) {
        add(share);
        add(share * 100);
    }
    void add_texts(std::initializer_list<std::string_view> texts) {
        for (const std::string_view text : texts)
            for (const std::string& number : numbers_in_text(text))
                for (const double value : values_of(number)) add(value);
    }
};

void add_laps(Figures& figures, const SessionSummary& session) {
    figures.add(session.laps);
    for (const float figure : {session.minutes, session.last_lap, session.personal_best}) figures.add(figure);
    if (session.last_lap > 0 && session.personal_best > 0) {
        const float delta = session.last_lap - session.personal_best;
        figures.add_gap(delta);
        figures.add(delta / session.personal_best * 100);
    }
    figures.add(session.optimal_lap);
    if (session.optimal_lap) figures.add_gap(std::max(0.0F, session.personal_best - *session.optimal_lap));
    if (!session.sectors) return;
    for (const auto& [time, delta] : *session.sectors) {
        figures.add(time);
        if (!delta) continue;
        figures.add_gap(*delta);
        figures.add(time - *delta);
    }
}

void add_car(Figures& figures, const SessionSummary& session) {
    for (const float value : session.live_values) figures.add(value);
    if (const auto& fuel = session.fuel) {
        figures.add(fuel->laps);
        for (const auto litres : {fuel->litres, fuel->burn_per_lap, fuel->last_lap_burn})
            if (litres) figures.add(his_fuel(session, *litres));
        figures.add_texts({fuel->strategy});
    }
    if (const auto& tyres = session.tyres) {
        for (std::size_t wheel = 0; wheel < 4; ++wheel) {
            if (tyres->temperatures) figures.add(his_degrees(session, (*tyres->temperatures)[wheel]));
            if (tyres->pressures) figures.add((*tyres->pressures)[wheel]);
            if (tyres->cold_pressures) figures.add((*tyres->cold_pressures)[wheel]);
            if (tyres->wear) figures.add_share((*tyres->wear)[wheel]);
        }
        figures.add(average_of_valid_readings(tyres->pressures));
        figures.add_texts({tyres->temperature_word, tyres->pressure_word, tyres->wear_note});
    }
}

}

std::vector<double> answer_allowed_figures(const SessionSummary& session) {
    Figures figures;
    add_laps(figures, session);
    add_car(figures, session);
    if (const auto& weakness = session.top_weakness) {
        figures.add_share(weakness->severity);
        figures.add_gap(weakness->time_cost);
        figures.add_texts({weakness->areas, weakness->details});
    }
    figures.add_texts({session.time_of_day, session.track, session.session, session.technique,
                       session.top_corners, session.vehicle_dynamics, session.consistency, session.trend,
                       session.training, session.race_strategy});
    for (const std::string& line : session.recent_coaching) figures.add_texts({line});
    return std::move(figures.all);
}

std::optional<std::string> first_unsupported_figure(std::string_view reply,
                                                    const std::vector<double>& allowed) {
    const auto passes = [&](double said) {
        return (said <= 20 && said == std::trunc(said))
               || std::ranges::any_of(allowed, [&](double figure) { return is_said_as(figure, said); });
    };
    for (const std::string& number : numbers_in_text(reply))
        if (!std::ranges::all_of(values_of(number), passes)) return number;
    return std::nullopt;
}

std::vector<std::string> numbers_in_text(std::string_view text) {
    constexpr std::string_view digits = "0123456789";
    std::vector<std::string> numbers;
    for (std::size_t from = 0; (from = text.find_first_of(digits)) != std::string_view::npos;) {
        text.remove_prefix(from);
        const std::string_view run = text.substr(0, text.find_first_not_of("0123456789.,:"));
        numbers.push_back(replace_all(run.substr(0, run.find_last_of(digits) + 1), ",", "."));
        text.remove_prefix(run.size());
    }
    return numbers;
}

}
