import { render } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";

import { everything } from "../../../../pictures/recordings";
import { report, review } from "../../../../pictures/review";
import { play } from "../../../bridge/recorded";
import { settings } from "../../../state/settings.svelte";
import { compared, type Delta } from "./compared";
import Comparison from "./Comparison.svelte";

vi.mock("./Traces.svelte", () => ({ default: () => {} })); // jsdom draws no charts, and no map

test.each([
  ["that counts", {}, "Lap 3 2:17.242", "0.66 s faster than your next best, 2:17.902."],
  ["that the game took away", { is_valid: false }, "Lap 3 2:17.242 Invalid", "0.66 s faster than your best, 2:17.902, but this lap doesn't count."],
  ["that is the best by a hair", { lap_time: 137.892 }, "Lap 3 2:17.892", "0.01 s faster than your next best, 2:17.902."],
])("a fast lap %s", async (_, told, title, answer) => {
  const laps = report.laps.slice(2, 4).map((lap) => (lap.lap_id === 3 ? { ...lap, lap_time: 137.242, ...told } : lap));
  const delta = review.get_delta_trace as Delta;
  const points = delta.points.map((point) => ({ ...point, cumulative_delta: -point.cumulative_delta }));
  play({ ...everything, get_session_report: { ...report, laps }, get_lap_trace_3d: [], get_delta_trace: { ...delta, points } });
  await settings.start();
  const of = await compared([report.session_id, 3]);
  const { container } = render(Comparison, { of, children: () => {} } as never);
  expect(container.querySelector("h1")!.textContent.replace(/\s+/g, " ")).toBe(title);
  expect(container.querySelector(".answer")!.textContent).toContain(answer);
});
