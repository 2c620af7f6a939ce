import { render } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";

import { everything } from "../../../pictures/recordings";
import { play } from "../../bridge/recorded";
import { settings } from "../../state/settings.svelte";
import Lap from "./Lap.svelte";

test("the first lap comes by itself, and is asked for once", async () => {
  let laps = 0;
  const { asked } = play({
    ...everything,
    get_session_stats: () => ({ total_laps: laps }) as never,
    get_latest_traced_lap: () => (laps ? everything.get_latest_traced_lap : null) as never,
    get_lap_trace_3d: [], // jsdom draws no charts
    get_lap_inputs: [],
    get_delta_trace: null,
  });
  await settings.start();
  vi.useFakeTimers();
  render(Lap);
  await vi.advanceTimersByTimeAsync(6000);
  laps = 1;
  await vi.advanceTimersByTimeAsync(6000);
  expect(asked("get_corner_names").length).toBe(1);
  vi.useRealTimers();
});
