import { render } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";

import CommentaryCard from "./CommentaryCard.svelte";

test("the card says that an AI commentates for as long as it is heard", async () => {
  vi.useFakeTimers({ toFake: ["setInterval"] });
  const state = { ai_live: true, go_live: true, status: "speaking", speak_aloud: true, labels: { ai: "AI commentary", neutral: "Live commentary" } };
  vi.stubGlobal("fetch", async (path: string) => new Response(JSON.stringify({ ...state, request_id: path.split("=")[1] })));
  const { container } = render(CommentaryCard);
  async function isMarked(now: Partial<typeof state>) {
    Object.assign(state, now);
    vi.advanceTimersByTime(500);
    await new Promise((done) => setTimeout(done, 20));
    return container.textContent!.includes("AI commentary");
  }
  expect(await isMarked({})).toBe(true);
  expect(await isMarked({ speak_aloud: false })).toBe(true); // its sentence goes on
  expect(await isMarked({ status: "waiting" })).toBe(false);
  expect(await isMarked({ status: "speaking" })).toBe(false); // only written
  expect(await isMarked({ speak_aloud: true })).toBe(true);
});
