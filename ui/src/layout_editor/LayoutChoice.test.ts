import { render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";

import { everything } from "../../pictures/recordings";
import { play } from "../bridge/recorded";
import { connection } from "../state/connection.svelte";
import { Layout } from "../state/layout.svelte";
import LayoutChoice from "./LayoutChoice.svelte";

test.each([
  ["acc", true],
  ["forza", false], // names no kind of session
  ["forza:race", true], // arranged before: it can be left, and deleted
])("%s: an arrangement for one kind of session", (active_layout, isOffered) => {
  const layout = { now: { active_layout, stored_layouts: [active_layout] } } as Layout;
  const { container } = render(LayoutChoice, { layout });
  expect(container.querySelectorAll("button, input").length > 0).toBe(isOffered);
});

test("a look at another arrangement during a race has a way back", async () => {
  const { asked } = play({ ...everything, set_overlay_layout: null });
  connection.connected = true;
  const layout = new Layout();
  layout.now = { active_layout: "acc", live_layout: "acc:race" } as Layout["now"];
  render(LayoutChoice, { layout });
  screen.getByRole("button", { name: "Back to this session's layout" }).click();
  expect(asked("set_overlay_layout")).toEqual([{ gameId: "acc", sessionType: "race" }]);
});

test("an arrangement of its own is deleted only after a question, and offered only where there is one", async () => {
  const { asked } = play({ ...everything, clear_overlay_layout: null });
  const layout = new Layout();
  const see = (stored_layouts: string[]) => ({ active_layout: "acc:race", stored_layouts }) as Layout["now"];
  layout.now = see(["acc"]);
  render(LayoutChoice, { layout });
  expect(screen.queryByRole("button", { name: "Use the game's layout" })).toBeNull();
  layout.now = see(["acc", "acc:race"]);
  (await screen.findByRole("button", { name: "Use the game's layout" })).click();
  const really = await screen.findByRole("group", { name: "Use the game's layout" });
  expect(asked("clear_overlay_layout")).toEqual([]);
  really.querySelector<HTMLElement>(".grave")!.click();
  expect(asked("clear_overlay_layout")).toEqual([{ gameId: "acc", sessionType: "race" }]);
});
