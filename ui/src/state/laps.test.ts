import { render } from "@testing-library/svelte";
import type { Component } from "svelte";
import { expect, test, vi } from "vitest";

import { everything } from "../../pictures/recordings";
import { play, refused } from "../bridge/recorded";
import Setup from "../pages/car/Setup.svelte";
import PedalTraining from "../pages/drive/pedals/PedalTraining.svelte";
import Lap from "../pages/review/Lap.svelte";
import Progress from "../pages/review/Progress.svelte";
import Sessions from "../pages/review/Sessions.svelte";
import { settings } from "./settings.svelte";

test.each(Object.entries({ Sessions, Progress, Lap, Setup, PedalTraining }))("%s, left open, asks again after a lap", async (_, page) => {
  let laps = 0;
  const stored = () => (laps ? refused("asked again") : []) as never;
  play({
    ...everything,
    get_session_stats: () => ({ total_laps: laps }) as never,
    get_latest_traced_lap: () => (laps ? { lap_id: 1, track_name: "spa", car_name: "bmw" } : null) as never,
    get_sessions_with_tips: stored,
  });
  await settings.start();
  vi.useFakeTimers();
  const { container } = render(page as Component);
  await vi.advanceTimersByTimeAsync(6000);
  expect(container.textContent).not.toContain("asked again");
  laps = 1;
  await vi.advanceTimersByTimeAsync(6000);
  expect(container.textContent).toContain("asked again");
  vi.useRealTimers();
});
