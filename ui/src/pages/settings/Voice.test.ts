import { cleanup, fireEvent, render, screen } from "@testing-library/svelte";
import { afterEach, expect, test } from "vitest";

import { everything } from "../../../pictures/recordings";
import { play, type Recording, refused } from "../../bridge/recorded";
import { settings } from "../../state/settings.svelte";
import Voice from "./Voice.svelte";

afterEach(cleanup);

async function open(recording: Recording) {
  const program = play({ ...everything, ...recording });
  await settings.start();
  render(Voice);
  await screen.findByText("James");
  return program;
}

test("a sample waits for a busy engine, and can be stopped", async () => {
  let attempts = 0;
  const { asked } = await open({
    test_voice_preview: () => (++attempts < 3 ? refused("Failed to lock TTS engine") : 60),
    stop_voice_preview: null,
  });
  await screen.findByText("The voice is ready.");
  await fireEvent.click(screen.getByLabelText("Listen to James"));
  await expect.poll(() => attempts, { timeout: 20_000 }).toBe(3);
  expect(asked("test_voice_preview")[2]).toMatchObject({ voiceId: "M1", lang: "en-us" });
  expect(screen.queryByRole("alert")).toBeNull();
  await fireEvent.click(screen.getByLabelText("Stop the sample"));
  expect(asked("stop_voice_preview").length).toBeGreaterThan(0);
});

test("the switch and the device go through their commands", async () => {
  const { asked } = await open({ set_audio_enabled: null, set_audio_output_device: null });
  await fireEvent.click(await screen.findByText("Headset"));
  await fireEvent.click(screen.getByText("Rescan"));
  expect(asked("set_audio_output_device")).toEqual([{ device: "Headset" }, { device: "Headset" }]);
  await fireEvent.click(screen.getByRole("switch"));
  await expect.poll(() => asked("set_audio_enabled")).toEqual([{ enabled: false }]);
});

test("names that did not come are asked for again", async () => {
  const names = everything.localize_voice_names;
  const recording: Recording = { ...everything, localize_voice_names: refused("The program is busy") };
  play(recording);
  await settings.start();
  render(Voice);
  const again = await screen.findByText("Try again");
  play({ ...recording, localize_voice_names: names });
  await fireEvent.click(again);
  await screen.findByText("James");
  expect(screen.queryByText("The program is busy")).toBeNull();
});

test("a voice that does not load says why", async () => {
  await open({ get_voice_status: { state: "failed", error: "vocoder.onnx is cut off" } });
  await screen.findByText("vocoder.onnx is cut off");
});
