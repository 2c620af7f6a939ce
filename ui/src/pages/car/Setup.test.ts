import { render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";

import { everything } from "../../../pictures/recordings";
import { newCar } from "../../../pictures/setups";
import type { Answer } from "../../bridge/program";
import { play } from "../../bridge/recorded";
import { connection } from "../../state/connection.svelte";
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
