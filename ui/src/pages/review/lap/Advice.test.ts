import { render } from "@testing-library/svelte";
import { expect, test } from "vitest";

import { everything } from "../../../../pictures/recordings";
import { report } from "../../../../pictures/review";
import { play } from "../../../bridge/recorded";
import { settings } from "../../../state/settings.svelte";
import Advice from "./Advice.svelte";
import { slowExitBefore } from "./compared";

const [before, piece] = [
  { name: "Les Combes", at: 2300, from: 2000, to: 2500, lost: 0.2, lostOnEntry: 0.1 },
  { name: "Bruxelles", at: 3000, from: 2500, to: 3500, lost: 0.9, lostOnEntry: 0.7 },
];
const exitAt = (speed: number) => slowExitBefore({ trace: [{ d: 2500, speed }], reference: [{ d: 2500, speed: 110 }] } as never, [piece, before], piece);

test.each([
  ["what the coach says there", 4, 110, "Bruxelles Get on the throttle earlier out of Bruxelles."],
  ["a slow exit of the corner before", 4, 93, "Les Combes Brake ten metres later into Les Combes."],
  ["a spin", 2, 110, "Bruxelles Spin"],
])("why a corner cost time: %s", async (_, lap_id, speed, answer) => {
  play(everything);
  await settings.start();
  const lap = report.laps.find((each) => each.lap_id === lap_id);
  const { container } = render(Advice, { report, lap, piece, exit: exitAt(speed) } as never);
  expect(container.textContent.trim()).toBe(answer);
});
