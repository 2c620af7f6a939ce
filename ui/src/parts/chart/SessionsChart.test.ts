import { render, screen } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";

import { everything } from "../../../pictures/recordings";
import { play } from "../../bridge/recorded";
import { settings } from "../../state/settings.svelte";
import SessionsChart from "./SessionsChart.svelte";

vi.stubGlobal("ResizeObserver", class { observe() {} unobserve() {} });
vi.mock("./uplot", () => ({ loadPlot: () => new Promise(() => {}) })); // nothing is drawn here

test("who can't see the chart hears its values", async () => {
  play(everything);
  await settings.start();
  const session = (day: number, best: number, isWet = false) => ({ id: day, startedAt: Date.UTC(2026, 4, day, 12) / 1000, best, average: best, isWet });
  render(SessionsChart, { label: "Progress", sessions: [session(1, 138.25), session(2, 151, true), session(3, 137.5)] });
  expect(screen.getByRole("img").getAttribute("aria-label")).toBe("Progress, Best lap, May 1: 2:18.2, May 3: 2:17.5");
});
