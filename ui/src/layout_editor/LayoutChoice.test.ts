import { render } from "@testing-library/svelte";
import { expect, test } from "vitest";

import type { Layout } from "../state/layout.svelte";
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
