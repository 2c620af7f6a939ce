import { expect, test } from "vitest";

import type { Feeds } from "../overlays/kit";
import { sessionBegin, sessionWatch } from "./session";

const race = (session: number, elapsed_ms: number | null = null) =>
  ({ timing_tower: { track_name: "Spa", session_type: 10, session }, race_progress: { elapsed_ms, session } }) as Feeds;

test("a race that begins anew is another session, and a moment without a field is none", () => {
  const told = [race(1), race(1), { timing_tower: null } as Feeds, race(1), race(2), race(2)].map(sessionWatch());
  expect(told).toEqual([false, false, false, false, true, false]);
});

test("a session is another one before anybody has a place in it", () => {
  const told = [race(1), { timing_tower: null, race_progress: { session: 2 } } as Feeds, race(2)].map(sessionWatch());
  expect(told).toEqual([false, true, false]);
});

test("a program that has started anew shows the same race by its clock", () => {
  const same = [race(2, 60_000), race(1), race(1, 90_000), race(1, 91_000), race(2, 0)].map(sessionWatch());
  expect(same).toEqual([false, false, false, false, true]);
  const next = [race(2, 60_000), race(1), race(1, 20_000), race(1, 21_000)].map(sessionWatch());
  expect(next).toEqual([false, false, true, false]);
  const withoutClock = [race(2), race(1), race(1), race(2)].map(sessionWatch());
  expect(withoutClock).toEqual([false, false, false, true]);
});

test("a session began when its clock says, or when it was first seen, and a pause does not move that", () => {
  const beginOf = sessionBegin();
  const told = [race(1), race(1, 60_000), race(1, 61_000), race(2), race(2, 1000)].map((feeds, index) => beginOf(feeds, 100_000 * (index + 1)));
  expect(told).toEqual([0, 140_000, 140_000, 400_000, 400_000]);
});
