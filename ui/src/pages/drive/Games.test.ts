import { render } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";

import { connection } from "../../state/connection.svelte";
import Games from "./Games.svelte";

test.each([
  ["Win32", "f1", true],
  ["Win32", "acc", false],
  ["Linux x86_64", "f1", false],
])("on %s a driver of %s hears of the firewall's question: %s", (system, game, hears) => {
  vi.spyOn(navigator, "platform", "get").mockReturnValue(system);
  vi.spyOn(connection, "game", "get").mockReturnValue(game);
  expect(render(Games).container.textContent.includes("Windows asks")).toBe(hears);
});
