import { render } from "@testing-library/svelte";
import { expect, test } from "vitest";

import { everything } from "../../../../pictures/recordings";
import { advisory } from "../../../../pictures/setups";
import { play } from "../../../bridge/recorded";
import { settings } from "../../../state/settings.svelte";
import Planned from "./Planned.svelte";

test("what he has asked for himself is confirmed once, also beside a finding for the same lever", async () => {
  const noted = "Traction control one step up. Noted.";
  const [first] = advisory.changes;
  const asked = { ...first!, parameter: "tc_level", description: noted, recommendation: noted };
  const plan = { ...advisory, changes: [asked, { ...asked, parameter: "tc2_level", description: `${noted} The rear wheels spin.` }, first!] };
  play({ ...everything, get_setup_plans: [plan] });
  await settings.start();
  const combo = { carModel: plan.car_model, trackName: plan.track_name, game: plan.game } as never;
  const { container } = render(Planned, { combo, pending: 0, advisory: false });
  const texts = () => [...container.querySelectorAll("li > div:last-child")].map((why) => why.textContent?.replace(/\s+/g, " ").trim());
  await expect.poll(texts).toEqual([noted, `${noted} The rear wheels spin.`, expect.stringContaining(first!.recommendation)]);
});
