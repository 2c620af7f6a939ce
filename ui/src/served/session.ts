import type { Feeds } from "../overlays/kit";

// Tells when the feeds show another session than before, or the same one begun anew. What they do not know for a while
// changes nothing.
export function sessionWatch() {
  let known: { track?: string | null; kind?: number | null; session?: number; clock?: number | null } = {};
  return ({ timing_tower: tower, race_progress: progress }: Feeds) => {
    const now: typeof known = { track: tower?.track_name || null, kind: tower?.session_type, session: progress?.session ?? tower?.session, clock: progress?.elapsed_ms };
    const changed = (key: keyof typeof known) => now[key] != null && known[key] != null && now[key] !== known[key];
    // Each run of the program counts its sessions anew. Behind a restart the clock tells whether it is still the same one.
    const hasRestarted = (now.session ?? Infinity) < (known.session ?? 0);
    const isEarlier = (now.clock ?? Infinity) < (known.clock ?? 0);
    const isAnother = changed("track") || changed("kind") || (hasRestarted ? isEarlier : changed("session"));
    if (hasRestarted && !isAnother && now.clock == null) return false; // it comes in a moment
    known = isAnother ? now : { track: now.track ?? known.track, kind: now.kind ?? known.kind, session: now.session ?? known.session, clock: now.clock ?? known.clock };
    return isAnother;
  };
}

// Tells when the session of the feeds began, by a clock that outlasts it. It stays where it was when the game is paused.
export function sessionBegin() {
  const isAnother = sessionWatch();
  let begunAt: number | undefined;
  return (feeds: Feeds, now: number) => {
    const elapsed = feeds.race_progress?.elapsed_ms;
    if (isAnother(feeds)) begunAt = now - (elapsed ?? 0);
    else if (elapsed != null) begunAt ??= now - elapsed;
    return begunAt ?? 0;
  };
}
