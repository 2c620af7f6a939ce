import { render } from "@testing-library/svelte";
import { expect, test } from "vitest";

import { everything } from "../../../../pictures/recordings";
import { play } from "../../../bridge/recorded";
import { settings } from "../../../state/settings.svelte";
import WhereFrom from "./WhereFrom.svelte";

test.each([
  ["practice", 0, true],
  ["the race", 10, false],
])("in %s the setup for the race is promised or not", async (_, session_type, isPromised) => {
  play({ ...everything, get_garage_setup: "Corvex Dry 22C", get_telemetry: { session: { session_type } } as never });
  await settings.start();
  const { container } = render(WhereFrom, { game: "acc" });
  await expect.poll(() => container.textContent).toContain("Corvex Dry 22C");
  await expect.poll(() => container.textContent.includes("when you join the race")).toBe(isPromised);
});
