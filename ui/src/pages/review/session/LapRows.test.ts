import { render } from "@testing-library/svelte";
import { expect, test } from "vitest";

import { everything } from "../../../../pictures/recordings";
import { report } from "../../../../pictures/review";
import { play } from "../../../bridge/recorded";
import { settings } from "../../../state/settings.svelte";
import LapRows from "./LapRows.svelte";

test("a game without sectors has no columns for them", async () => {
  play(everything);
  const laps = report.laps.map((lap) => ({ ...lap, sector_1: 0, sector_2: 0, sector_3: 0 }));
  const { container } = render(LapRows, { report: { ...report, laps } as never });
  expect([...container.querySelectorAll("th")].map((head) => head.textContent)).toEqual(["Lap", "Time", ""]);
});

test("a wet lap is not held against a dry one", async () => {
  play(everything);
  await settings.start();
  const laps = report.laps.map((lap) => ({ ...lap, is_wet: lap.lap_number === 2 }));
  const { container } = render(LapRows, { report: { ...report, laps } as never });
  expect([...container.querySelectorAll("td:last-child")].slice(1, 4).map((cell) => cell.textContent.trim())).toEqual(["Wet", "+0.812", "Best"]);
});

// The first lap was the fastest, and does not count for us.
test.each([
  ["as the game has it", 137502, ["2:17.502", "40.080", "1:01.700", "35.722", "Best"]],
  ["of those that count", null, ["2:17.902", "40.200", "1:01.900", "35.802", "Best"]],
])("the best lap and sectors %s", async (_, bestTime, best) => {
  play(everything);
  await settings.start();
  const { container } = render(LapRows, { report: report as never, bestTime });
  expect([...container.querySelectorAll("td.best")].map((cell) => cell.textContent.trim())).toEqual(best);
});

test("beside a better lap from before the program's start none is the best", async () => {
  play(everything);
  await settings.start();
  const { container } = render(LapRows, { report: report as never, bestTime: 137_002 });
  const cells = [...container.querySelectorAll("td:last-child")].map((cell) => cell.textContent.trim());
  expect(cells).not.toContain("Best");
  expect(cells).toContain("+0.900");
});
