#pragma once
#include "broadcast/commentary/field_looks.h"
#include "broadcast/commentary/lines/phrase.h"
#include "settings/sections/commentary.h"
#include "settings/sections/ui.h"
#include "tracks/track_briefings.h"

namespace commentary {

// What the lead commentator can put into his call beyond the event itself.
struct LeadKnowledge {
    const FieldLooks& looks;
    const tracks::TrackBriefings& briefings;
    settings::CarNaming naming = settings::CarNaming::names;
    settings::DisplayUnits units = settings::DisplayUnits::metric;  // as on the overlays
};

// The job has its drivers' own names; here they become what they are called on air.
[[nodiscard]] Phrase commentary_lead_lines(const CommentaryJob& job, const LeadKnowledge& knows);

}
