import type { Feeds } from "../overlays/kit";

// Tells when the feeds show another session than before, or the same one begun anew. What they do not know for a while
// changes nothing.
export function sessionWatch() {
  let known: { track?: string | null; kind?: number | null; session?: number; clock?: number | null } = {};
  let hasRestarted = false; // the program, and no clock has told since whether it is still the same session
  return ({ timing_tower: tower, race_progress: progress }: Feeds) => {
    const session = (progress?.session ?? tower?.session) || undefined; // 0: none has begun
    const now: typeof known = { track: tower?.track_name || null, kind: tower?.session_type, session, clock: progress?.elapsed_ms };
    const changed = (key: keyof typeof known) => now[key] != null && known[key] != null && now[key] !== known[key];
    // Each run of the program counts its sessions anew.
    const countsAnew = (now.session ?? Infinity) < (known.session ?? 0);
    hasRestarted ||= countsAnew;
    const isEarlier = (now.clock ?? Infinity) < (known.clock ?? 0);
    const isAnother = changed("track") || changed("kind") || (hasRestarted && isEarlier) || (!countsAnew && changed("session"));
    if (isAnother || now.clock != null) hasRestarted = false;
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
