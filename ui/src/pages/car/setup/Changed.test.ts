import { render } from "@testing-library/svelte";
import { expect, test } from "vitest";

import { everything } from "../../../../pictures/recordings";
import { setups } from "../../../../pictures/setups";
import { play } from "../../../bridge/recorded";
import { settings } from "../../../state/settings.svelte";
import Changed from "./Changed.svelte";
import type { Change } from "./words";

test.each([
  ["cost time says that it was dropped", { taken_back: true }, [true, false]],
  ["no setup has was only told to the driver", { applied_to_setup: null }, [false]],
])("a change that %s", async (_, more, dropped) => {
  const [first, second] = setups.get_applied_setup_changes as [Change, Change];
  play({ ...everything, get_applied_setup_changes: [{ ...first, ...more }, second] });
  await settings.start();
  const combo = { carModel: first.car_model, trackName: first.track_name, game: first.game } as never;
  const { container } = render(Changed, { combo, pending: 0 });
  await expect.poll(() => [...container.querySelectorAll("li")].map((row) => row.textContent?.includes("Dropped: your laps were slower"))).toEqual(dropped);
});
