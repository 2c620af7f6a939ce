import { render } from "@testing-library/svelte";
import { expect, test } from "vitest";

import { everything } from "../../../../pictures/recordings";
import { play } from "../../../bridge/recorded";
import { connection } from "../../../state/connection.svelte";
import { settings } from "../../../state/settings.svelte";
import WhereFrom from "./WhereFrom.svelte";

test("a folder that takes no setup is named in place of the promise, on its own game's page", async () => {
  const unsaved = { game: "acc", folder: "D:\\Setups", reason: "Access is denied." };
  play({ ...everything, get_unsaved_setup: unsaved, get_garage_setup: null });
  await settings.start();
  const { container, rerender } = render(WhereFrom, { game: "acc" });
  await expect.poll(() => container.textContent).toMatch(/D:\\Setups.*Access is denied/);
  expect(container.textContent).not.toContain("within seconds");
  await rerender({ game: "lmu" });
  await expect.poll(() => container.textContent).toContain("within seconds");
});

test("for a car without a base setup nobody is sent to look for one", async () => {
  play({ ...everything, lacks_base_setup: (given) => (given?.car ?? "Ferrari") === "Ferrari" });
  await settings.start();
  const combo = { trackName: "spa", carName: "Ferrari", carModel: "Ferrari", game: "acc" };
  const { container, rerender } = render(WhereFrom, { game: "acc", combo });
  await expect.poll(() => container.textContent).toContain("no base setup for this car");
  expect(container.textContent).not.toContain("Corvex");
  await rerender({ game: "acc", combo: { ...combo, carName: "BMW" } });
  await expect.poll(() => container.textContent).toContain("Corvex");
  await rerender({ game: "acc", combo: undefined }); // before his first lap
  await expect.poll(() => container.textContent).toContain("no base setup for this car");
});

test("in a session with a fixed setup no file is promised", async () => {
  play({ ...everything, has_fixed_setup: true });
  await settings.start();
  connection.connected = true;
  const { container, rerender } = render(WhereFrom, { game: connection.game });
  await expect.poll(() => container.textContent).toContain("fixed setup");
  expect(container.textContent).not.toContain("Corvex");
  await rerender({ game: "lmu" });
  await expect.poll(() => container.textContent).toContain("Corvex");
  connection.connected = false;
});

test.each([
  ["practice", 0, true],
  ["the race", 10, false],
])("in %s the setup for the race is promised or not", async (_, session_type, isPromised) => {
  play({ ...everything, get_garage_setup: "Corvex Dry 22C", get_telemetry: { session: { session_type } } as never });
  await settings.start();
  const { container, rerender } = render(WhereFrom, { game: "acc" });
  await expect.poll(() => container.textContent).toContain("Corvex Dry 22C");
  await expect.poll(() => container.textContent.includes("when you join the race")).toBe(isPromised);
  await rerender({ game: "lmu" });
  await expect.poll(() => container.textContent).not.toContain("Corvex Dry 22C");
});
