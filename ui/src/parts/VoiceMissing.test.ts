import { fireEvent, render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";

import { everything } from "../../pictures/recordings";
import { play, refused } from "../bridge/recorded";
import { downloads } from "../state/downloads.svelte";
import { settings } from "../state/settings.svelte";
import VoiceMissing from "./VoiceMissing.svelte";

test("a download that failed says why wherever the voice is missed, and can be tried again there", async () => {
  let attempts = 0;
  play({
    ...everything,
    get_voice_status: { state: "missing", error: "" } as never,
    get_voice_model_info: { url: "https://hub.example/a", size_mb: 383, licence_url: "", installed: false } as never,
    download_piper_models: () => (++attempts, refused("refusal.download_broke_off")),
  });
  await settings.start();
  render(VoiceMissing);
  await screen.findByText(/^No voice is installed yet/);
  await downloads.start("voice");
  await screen.findByText("A network error interrupted the download. Please try again.");
  await fireEvent.click(await screen.findByText("Try again"));
  await expect.poll(() => attempts).toBe(2);
});
