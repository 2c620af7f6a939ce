import { expect, test } from "vitest";

import type { Feeds } from "../overlays/kit";
import { sessionWatch } from "./session";

test("a race that begins anew is another session, and a moment without a field is none", () => {
  const isAnother = sessionWatch();
  const race = (session: number) => ({ timing_tower: { track_name: "Spa", session_type: 10, session }, camera_state: { session_index: 2 } }) as Feeds;
  const told = [race(1), race(1), { timing_tower: null } as Feeds, race(1), race(2), race(2)].map(isAnother);
  expect(told).toEqual([false, false, false, false, true, false]);
});
