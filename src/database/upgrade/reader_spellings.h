#pragma once
#include "database/upgrade/steps.h"

namespace database {

// Steps 48 and 49: the last rows that stood under a reader's own spelling of a track move to the track's key.
// A row whose place is taken stays, and is noted in track_key_fold_conflicts.
Result<> move_reader_spellings(Upgrade& upgrade);
Result<> fold_struggle_tracks(Upgrade& upgrade);

}
