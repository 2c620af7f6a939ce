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
  const layout = { now: { active_layout } } as Layout;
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
