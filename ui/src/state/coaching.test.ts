import { expect, test } from "vitest";

import { everything } from "../../pictures/recordings";
import { play } from "../bridge/recorded";
import { coaching } from "./coaching.svelte";

test("who has no voice reads what the coach would have said", async () => {
  const line = (text: string, status: string, skip_reason: string | null) => ({ text, status, skip_reason }) as never;
  play({
    ...everything,
    get_session_stats: {} as never,
    get_session_coaching_tips: [line("Final lap.", "skipped", "voice_failed"), line("Brake later.", "skipped", "expired"), line("Box now.", "played", null)],
  });
  await coaching.look();
  expect(coaching.lines.map(({ text }) => text)).toEqual(["Box now.", "Final lap."]);
});
