/*
 * Turns a weakness into a record with plain values and a ready sentence of advice. record_of()
 * copies the figures, joins the name from its parts and puts the severity and the places into the
 * advice.
 */
#include "driving/analyses/laps/weakness_record.h"

#include "base/text.h"
#include "base/texts.h"
#include "driving/analyses/laps/weaknesses.h"

namespace driving {
namespace {

// Names two places at most; a third is left out of the sentence but stays in the record's
// locations. No place gives an empty text, so the advice stands alone.
std::string where(const std::vector<std::string>& places, const Texts& texts) {
    if (places.empty()) return {};
    if (places.size() == 1) return texts.translate("weakness.loc_one", {{"a", places[0]}});
    return texts.translate("weakness.loc_two", {{"a", places[0]}, {"b", places[1]}});
}

// The bounds belong to the milder word: 0.7 is still middling, 0.4 still low.
std::string_view how_bad(float severity) {
    if (severity > 0.7F) return "weakness.sev_high";
    return severity > 0.4F ? "weakness.sev_mid" : "weakness.sev_low";
}

}

WeaknessRecord record_of(const Weakness& weakness, const Texts& texts) {
    std::string stored_name;
    // Drops the underscores: "corner_exit" would become "CornerExit".
    for (const std::string_view word : split(weakness.stored_kind(), '_')) stored_name += capitalised(word);
    return {.weakness_type = std::move(stored_name),
            .frequency = weakness.faults,
            .avg_severity = weakness.severity,
            .total_time_loss = static_cast<float>(weakness.loss),
            .impact_score = static_cast<float>(weakness.impact()),
            .locations = weakness.places,
            .recommendation =
                texts.translate(weakness.advice_key(), {{"sev", texts.translate(how_bad(weakness.severity))}})
                + where(weakness.places, texts),
            .time_loss_capped = weakness.is_at_least};
}

}
