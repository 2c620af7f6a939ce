#include "base/texts.h"
#include "commands/all.h"
#include "commands/reading.h"
#include "database/coaching/brake_attempts.h"
#include "database/driving/lap_traces.h"
#include "input/pedals/brake_drills.h"
#include "input/pedals/pedal_reader.h"

namespace commands {
namespace {

using database::Database;
using input::PedalReader;
using input::PedalType;

PedalType or_brake(std::optional<PedalType> pedal) { return pedal.value_or(PedalType::brake); }

struct OfPedal {
    std::optional<PedalType> pedal;
};
constexpr auto description(Of<OfPedal>) { return record("OfPedal", field<&OfPedal::pedal>()); }

struct OfPedalOnAxis {
    std::optional<PedalType> pedal;
    std::optional<std::uint64_t> device_id;
    std::optional<std::string> axis_type;
};
constexpr auto description(Of<OfPedalOnAxis>) {
    using R = OfPedalOnAxis;
    return record("OfPedalOnAxis", field<&R::pedal>(), field<&R::device_id>("deviceId"),
                  field<&R::axis_type>("axisType"));
}

struct PedalChoice {
    std::optional<PedalType> pedal;
    std::uint64_t device_id = 0;
    std::string axis_type;
    bool inverted = false;
    std::optional<std::string> device_type;
    std::optional<float> calibrated_min, calibrated_max;
};
constexpr auto description(Of<PedalChoice>) {
    using R = PedalChoice;
    return record("PedalChoice", field<&R::pedal>(), field<&R::device_id>("deviceId"),
                  field<&R::axis_type>("axisType"), field<&R::inverted>(),
                  field<&R::device_type>("deviceType"), field<&R::calibrated_min>("calibratedMin"),
                  field<&R::calibrated_max>("calibratedMax"));
}

struct ScoredAttempt {
    input::DrillAttempt attempt;
};
constexpr auto description(Of<ScoredAttempt>) {
    return record("ScoredAttempt", field<&ScoredAttempt::attempt>());
}

struct OfCorner {
    std::optional<std::int64_t> session_id;
    std::optional<std::string> corner;
};
constexpr auto description(Of<OfCorner>) {
    return record("OfCorner", field<&OfCorner::session_id>("sessionId"), field<&OfCorner::corner>());
}

void add_drills(Commands& commands) {
    add_query<OfSession>(commands, "get_pedal_drill_session", [](Database& db, const OfSession& asked) {
        return database::get_session_lap_traces(db, asked.session_id);
    });
    commands.add<ScoredAttempt>(
        In::pool, "save_pedal_drill_attempt", [](const ScoredAttempt& asked, database::Store& store) {
            return input::save_pedal_drill_attempt(*store.write.lock(), asked.attempt);
        });
    add_query<OfCorner>(commands, "get_brake_best_scores", [](Database& db, const OfCorner& asked) {
        return database::get_brake_best_scores(db, asked.session_id, asked.corner.value_or(""));
    });
}

}

void add_pedals(Commands& commands) {
    commands.add(In::order, "get_brake_devices", [](const PedalReader& pedals) { return pedals.devices(); });
    commands.add(In::order, "get_pedal_axes", [](const PedalReader& pedals) { return pedals.all_axes(); });
    commands.add(In::order, "get_controller_names", [](const PedalReader& pedals) { return pedals.names(); });
    commands.add<PedalChoice>(In::order, "configure_brake_input",
                              [](const PedalChoice& asked, PedalReader& pedals) {
                                  return pedals.configure(or_brake(asked.pedal),
                                                          {.device_id = asked.device_id,
                                                           .device_type = asked.device_type.value_or("auto"),
                                                           .axis_type = asked.axis_type,
                                                           .calibrated_min = asked.calibrated_min.value_or(0),
                                                           .calibrated_max = asked.calibrated_max.value_or(1),
                                                           .inverted = asked.inverted});
                              });
    commands.add<OfPedalOnAxis>(
        In::order, "get_pedal_input", [](const OfPedalOnAxis& asked, const PedalReader& pedals) {
            return pedals.position(or_brake(asked.pedal), asked.device_id, asked.axis_type);
        });
    commands.add<OfPedal>(In::order, "start_brake_calibration",
                          [](const OfPedal& asked, PedalReader& pedals, const Texts& texts) {
                              return pedals.start_calibration(or_brake(asked.pedal), texts);
                          });
    commands.add<OfPedal>(In::order, "end_brake_calibration",
                          [](const OfPedal& asked, PedalReader& pedals, const Texts& texts) {
                              return pedals.end_calibration(or_brake(asked.pedal), texts);
                          });
    add_drills(commands);
}

}
