import { render, screen } from "@testing-library/svelte";
import { afterEach, expect, test, vi } from "vitest";

import { play } from "../../../bridge/recorded";
import Newer from "./Newer.svelte";

afterEach(() => vi.restoreAllMocks());

test.each([
  ["is offered to who reads", 5, true, 1, 0],
  ["comes by itself while the game has the focus", 5, false, 1, 1],
  ["is none when it is the one that is shown", 4, true, 0, 0],
])("a newer lap %s", async (_, latest, focused, buttons, shown) => {
  vi.spyOn(document, "hasFocus").mockReturnValue(focused);
  const { asked } = play({ get_latest_traced_lap: { lap_id: latest, track_name: "spa", car_name: "" } });
  const show = vi.fn();
  render(Newer, { than: 4, show });
  await expect.poll(() => asked("get_latest_traced_lap").length).toBe(1);
  await expect.poll(() => screen.queryAllByRole("button").length).toBe(buttons);
  expect(show).toHaveBeenCalledTimes(shown);
});
