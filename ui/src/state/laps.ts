import { createSubscriber } from "svelte/reactivity";

import { program } from "../bridge/program";
import { every } from "./every";

// Called by an effect, or by the question of an <Ask>, which then runs again after each lap that was stored: no event
// tells of one, and a page may stay open on a second monitor for a whole evening.
export const followLaps = createSubscriber((again) => {
  let before: string | undefined;
  async function look() {
    const [running, latest] = await Promise.all([program.get_session_stats(), program.get_latest_traced_lap()]);
    const now = `${running?.total_laps} ${latest?.lap_id}`; // the second also tells of a drive that nobody could watch
    if (before !== undefined && now !== before) again();
    before = now;
  }
  return every(5000, () => look().catch(() => {}));
});
