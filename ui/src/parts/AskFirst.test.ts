import { fireEvent, render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";

import AskFirst from "./AskFirst.svelte";

test("the second click of a double one answers nothing, and Escape keeps it wherever the focus is", async () => {
  let deleted = 0;
  render(AskFirst, { action: "sessions.delete", question: "sessions.delete_really", act: async () => ++deleted });
  const click = (words: string, detail: number) => fireEvent.click(screen.getByRole("button", { name: words }), { detail });
  await click("Delete session", 1);
  await click("Delete session", 2);
  await click("Keep it", 2);
  expect(deleted).toBe(0);
  screen.getByRole("group");

  (document.activeElement as HTMLElement).blur();
  await fireEvent.keyDown(document.body, { key: "Escape" });
  expect(screen.queryByRole("group")).toBeNull();

  await click("Delete session", 1);
  await click("Delete session", 1);
  expect(deleted).toBe(1);
});

test("who keeps it is back at the button", async () => {
  render(AskFirst, { action: "sessions.delete", question: "sessions.delete_really", act: async () => {} });
  expect(document.activeElement).toBe(document.body);
  await fireEvent.click(screen.getByRole("button", { name: "Delete session" }));
  await fireEvent.click(screen.getByRole("button", { name: "Keep it" }));
  expect(document.activeElement).toBe(screen.getByRole("button", { name: "Delete session" }));
});
