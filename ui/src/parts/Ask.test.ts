import { render, screen } from "@testing-library/svelte";
import { createRawSnippet, flushSync } from "svelte";
import { expect, test, vi } from "vitest";

import { play } from "../bridge/recorded";
import Ask from "./Ask.svelte";

// A question whose answers the test gives itself.
function open() {
  const program = play({});
  const asked: { answer: (value: unknown) => void; refuse: (reason: unknown) => void }[] = [];
  const { container } = render(Ask<unknown>, {
    question: () => new Promise((answer, refuse) => asked.push({ answer, refuse })),
    nothing: "sessions.nothing",
    renew: ["session-changed"],
    children: createRawSnippet((value: () => unknown) => ({ render: () => `<p>${JSON.stringify(value())}</p>` })),
  });
  const renew = () => program.tell("session-changed", { session_phase: 5, new_session: true });
  return { asked, renew, shown: () => (flushSync(), container.textContent.trim()) };
}

test("waiting, refused, asked again, nothing there, there", async () => {
  vi.useFakeTimers();
  const { asked, renew, shown } = open();
  await vi.advanceTimersByTimeAsync(100);
  expect(screen.queryByRole("status")).toBeNull(); // a quick answer shall not flicker
  await vi.advanceTimersByTimeAsync(100);
  expect(screen.getByRole("status")).toBeTruthy();
  vi.useRealTimers();

  asked[0]!.refuse("database is locked");
  await expect.poll(shown).toContain("database is locked");
  screen.getByRole("button", { name: "Try again" }).click();
  asked[1]!.answer([]);
  await expect.poll(shown).toContain("Your sessions will appear here");

  renew();
  asked[2]!.answer(["a lap"]);
  await expect.poll(shown).toBe('["a lap"]');
});

test("an answer that comes too late changes nothing", async () => {
  const { asked, renew, shown } = open();
  await expect.poll(() => asked.length).toBe(1);
  renew();
  asked[1]!.answer("new");
  await expect.poll(shown).toBe('"new"');
  asked[0]!.answer("old");
  await Promise.resolve();
  expect(shown()).toBe('"new"');
});
