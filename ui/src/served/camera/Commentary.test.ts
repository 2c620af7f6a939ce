import { fireEvent, render, screen } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";

import type { TranscriptLine } from "../commentary";
import Commentary from "./Commentary.svelte";

test("the newest line comes into sight, but who reads back is left alone", async () => {
  vi.useFakeTimers({ toFake: ["setInterval"] });
  const lines: Partial<TranscriptLine>[] = [];
  const scrollTo = (Element.prototype.scrollTo = vi.fn());
  vi.stubGlobal("fetch", async () => new Response(JSON.stringify({ lines })));
  const { container } = render(Commentary);
  const list = container.querySelector(".lines")!;
  vi.spyOn(list, "scrollHeight", "get").mockReturnValue(900);
  async function says(text: string) {
    lines.push({ speaker: "lead", text, created_at_ms: lines.length + 1 });
    vi.advanceTimersByTime(2000);
    await screen.findByText(text);
  }
  await says("Green!");
  expect(scrollTo).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(2000);
  await fireEvent.scroll(list); // to the top
  await says("And a pass!");
  expect(scrollTo).toHaveBeenCalledTimes(1);
  list.scrollTop = 900;
  await fireEvent.scroll(list);
  await says("What a race!");
  expect(scrollTo).toHaveBeenCalledTimes(2);
});
