import type { Feeds } from "../overlays/kit";

// Tells when the feeds show another session than before, or the same one begun anew. What they do not know for a while
// changes nothing.
export function sessionWatch() {
  let known: unknown[] = [];
  return ({ timing_tower, camera_state }: Feeds) => {
    const now = [timing_tower?.track_name || null, timing_tower?.session_type, timing_tower?.session, camera_state?.session_index];
    const isAnother = now.some((value, i) => value != null && known[i] != null && value !== known[i]);
    known = isAnother ? now : now.map((value, i) => value ?? known[i]);
    return isAnother;
  };
}
