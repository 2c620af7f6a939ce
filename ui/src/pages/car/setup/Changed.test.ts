import { render } from "@testing-library/svelte";
import { expect, test } from "vitest";

import { everything } from "../../../../pictures/recordings";
import { setups } from "../../../../pictures/setups";
import { play } from "../../../bridge/recorded";
import { settings } from "../../../state/settings.svelte";
import Changed from "./Changed.svelte";
import type { Change } from "./words";

test("a change that cost time says that it was dropped", async () => {
  const [first, second] = setups.get_applied_setup_changes as [Change, Change];
  play({ ...everything, get_applied_setup_changes: [{ ...first, taken_back: true }, second] });
  await settings.start();
  const combo = { carName: first.car_name, trackName: first.track_name, game: first.game } as never;
  const { container } = render(Changed, { combo, pending: 0 });
  await expect.poll(() => [...container.querySelectorAll("li")].map((row) => row.textContent?.includes("Dropped: your laps were slower"))).toEqual([true, false]);
});
