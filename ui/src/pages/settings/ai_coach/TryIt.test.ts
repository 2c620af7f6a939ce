import { cleanup, fireEvent, render, screen } from "@testing-library/svelte";
import { afterEach, expect, test, vi } from "vitest";

import { play, refused } from "../../../bridge/recorded";
import { speechModel } from "../../../state/speechModel.svelte";
import TryIt from "./TryIt.svelte";

afterEach(cleanup);
speechModel.status = { loaded: true, loading: false, error: "" };

async function speak() {
  await fireEvent.pointerDown(await screen.findByText("Hold to talk"));
  await fireEvent.pointerUp(window); // beside the button
}

test("it shows what was understood and the answer, silence, and a microphone that is gone", async () => {
  const command = { kind: "Electronics", value: { tc: false, up: true } } as const;
  const program = play({ start_voice_listening: null, stop_voice_listening: command, test_ai_coach_command: "Noted." });
  render(TryIt);
  await speak();
  await screen.findByText("Understood: ABS +1");
  await screen.findByText("Noted.");
  expect(program.asked("test_ai_coach_command")).toEqual([{ command }]);

  play({ start_voice_listening: null, stop_voice_listening: null });
  await speak();
  await screen.findByText(/Nothing was heard/);
  expect(screen.queryByText("Noted.")).toBeNull();

  play({ start_voice_listening: null, stop_voice_listening: command, test_ai_coach_command: refused("Failed to load model: /a.gguf") });
  await speak();
  await screen.findByText("I have no answer to that right now.");
  expect(screen.queryByText(/Failed/)).toBeNull();

  play({ start_voice_listening: refused("Input device 'Headset' not found") });
  await speak();
  await screen.findByText("Input device 'Headset' not found");
});

test("leaving the page ends the recording", async () => {
  const program = play({ start_voice_listening: null, stop_voice_listening: null });
  const page = render(TryIt);
  await fireEvent.pointerDown(screen.getByText("Hold to talk"));
  page.unmount();
  await vi.waitFor(() => expect(program.asked("stop_voice_listening")).toHaveLength(1));
});
