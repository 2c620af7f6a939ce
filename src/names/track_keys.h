#pragma once
#include <string>
#include <string_view>

namespace names {

// Four ways from a track's name to a key. They look alike and must stay apart: rows on the users' disks were
// stored under each of them.
//
//                         Nürburgring GP    Circuit of the Americas    Autodromo Enzo e Dino Ferrari
// resolve_track_alias     nurburgring       cota                       imola
// fold_name_accents       nurburgring_gp    cota                       autodromo_enzo_e_dino_ferrari
// canonical_track_key     nürburgring       cota                       autodromo_enzo_e_dino_ferrari
// normalize_section_...   nürburgring gp    circuit of the americas    autodromo enzo e dino ferrari
//
// resolve_track_alias (track_identity.h) is the identity of the track being driven.

// The key of most database tables: TrackName::folded in stored_names.h.
[[nodiscard]] std::string fold_name_accents(std::string_view name);
// The key of briefings and baseline setups.
[[nodiscard]] std::string canonical_track_key(std::string_view name);
// What the names of a simulator's tracks are compared by when section data is looked up.
[[nodiscard]] std::string normalize_section_track_name(std::string_view name);

}
