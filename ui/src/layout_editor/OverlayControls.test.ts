import { render } from "@testing-library/svelte";
import { expect, test } from "vitest";

import type { OverlayKey } from "../overlays/all";
import type { Layout } from "../state/layout.svelte";
import OverlayControls from "./OverlayControls.svelte";

test.each<[string, OverlayKey, string[], string]>([
  ["iracing", "tires", ["tires"], "only sends the data for it in the pits"],
  ["iracing:race", "tires", ["tires"], "only sends the data for it in the pits"],
  ["iracing", "fuel", ["fuel"], ""],
  ["acc", "tires", ["tires"], ""],
  ["iracing", "proximity_radar", [], "doesn't send the data for it"],
])("%s: why %s stays blank", (active_layout, overlayName, available, why) => {
  const layout = { now: { active_layout, available, overlays: { [overlayName]: { enabled: false } } } } as unknown as Layout;
  const { container } = render(OverlayControls, { overlayName, layout });
  const said = container.querySelector("p")?.textContent ?? "";
  expect(said.includes(why) && !!said === !!why, said).toBe(true);
});
