import { render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";

import { everything } from "../../../pictures/recordings";
import { newCar } from "../../../pictures/setups";
import type { Answer } from "../../bridge/program";
import { play } from "../../bridge/recorded";
import { connection } from "../../state/connection.svelte";
import { place } from "../../state/place.svelte";
import { settings } from "../../state/settings.svelte";
import Setup from "./Setup.svelte";

test("a car that is being driven is there before its first lap time", async () => {
  const before = (everything.get_sessions_with_tips as Answer<"get_sessions_with_tips">)[0]!;
  const now = { ...before, session_id: before.session_id + 1, best_lap_time: 0 };
  play({ ...everything, ...newCar, get_sessions_with_tips: [now, { ...before, game: "f1" }] });
  await settings.start();
  connection.connected = true;
  render(Setup);
  const shown = async () => (await screen.findByRole<HTMLSelectElement>("combobox")).selectedOptions[0]?.text;
  await expect.poll(shown).toContain("Competizione");
  connection.connected = false;
  await expect.poll(shown).toContain("F1");
});

test("what holds for the session under way is not told of another track", async () => {
  const spa = { ...(everything.get_sessions_with_tips as Answer<"get_sessions_with_tips">)[0]!, track_name: "spa" };
  const imola = { ...spa, session_id: spa.session_id - 1, track_name: "imola" };
  play({ ...everything, ...newCar, get_sessions_with_tips: [spa, imola], has_fixed_setup: true, lacks_base_setup: false });
  await settings.start();
  connection.connected = true;
  const { container } = render(Setup);
  await expect.poll(() => container.textContent).toContain("This session has a fixed setup");
  place.replace(`/car/setup/${imola.session_id}`);
  await expect.poll(() => container.textContent).toContain("Join a session");
  place.replace("/");
  connection.connected = false;
});
