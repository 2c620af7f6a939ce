import { render } from "@testing-library/svelte";
import { expect, test } from "vitest";

import { config, everything } from "../../../../pictures/recordings";
import { report } from "../../../../pictures/review";
import { play } from "../../../bridge/recorded";
import { settings } from "../../../state/settings.svelte";
import Advice from "./Advice.svelte";

const piece = { name: "Bruxelles", at: 3000, from: 2500, to: 3500, lost: 0.9, lostOnEntry: 0.7 };

test.each([
  ["what the coach says there", 4, {}, "Bruxelles Get on the throttle earlier out of Bruxelles."],
  ["what he says of a corner that it is paid for in", 4, { name: "Malmedy", from: 2450 }, "Bruxelles Get on the throttle earlier out of Bruxelles."],
  ["what he says there, with the corner learned anew since", 4, {}, "Bruxelles Get on the throttle earlier out of Bruxelles.", []],
  ["a spin", 2, {}, "Bruxelles Spin"],
])("why a corner cost time: %s", async (_, lap_id, other, answer, corner_performance = report.corner_performance) => {
  play(everything);
  await settings.start();
  const lap = report.laps.find((each) => each.lap_id === lap_id);
  const { container } = render(Advice, { report: { ...report, corner_performance }, lap, piece: { ...piece, ...other } } as never);
  expect(container.textContent.trim()).toBe(answer);
});

test.each([
  ["ready", "Bruxelles The coach talks about it from your next lap on."],
  ["missing", "No voice is installed yet: the coach is silent, and gives no advice on your corners. Set up the voice"],
] as const)("what follows the switch when the voice is %s", async (state, answer) => {
  play({ ...everything, get_voice_status: { state, error: "" } as never });
  await settings.start();
  const silent = { ...report, coaching_tips: [], mistakes: [] };
  const { container } = render(Advice, { report: silent, lap: report.laps[3], piece: { ...piece, lostOnEntry: 0 } } as never);
  container.querySelector<HTMLElement>("[role=switch]")!.click();
  await expect.poll(() => container.textContent.trim()).toBe(answer);
});

test("while the coach is off, no switch promises that he talks", async () => {
  play({ ...everything, get_config: { ...config, coaching: { ...config.coaching, enabled: false } } });
  await settings.start();
  const silent = { ...report, coaching_tips: [], mistakes: [] };
  const { container } = render(Advice, { report: silent, lap: report.laps[3], piece: { ...piece, lostOnEntry: 0 } } as never);
  expect(container.textContent).toContain("No advice here.");
  expect(container.querySelector("[role=switch]")).toBeNull();
});
