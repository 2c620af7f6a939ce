import { cleanup, fireEvent, render, screen } from "@testing-library/svelte";
import { afterEach, expect, test } from "vitest";

import { play, refused, silent } from "../bridge/recorded";
import ModelDownload from "./ModelDownload.svelte";

afterEach(cleanup);

const info = (installed: boolean) =>
  ({ url: "https://hub.example/a/b", size_mb: 383, licence: "OpenRAIL-M", licence_url: "https://l.example/", installed }) as never;

test("damaged files are not taken for installed, and can be repaired", async () => {
  play({ get_whisper_model_info: info(true), check_whisper_model_exists: false, download_whisper_model: "ready" });
  render(ModelDownload, { model: "speech" });
  await fireEvent.click(await screen.findByText("Repair"));
  await screen.findByText("Installed");
});

test("it names size, source and licence, fetches at a click, and keeps its bar between pages", async () => {
  let attempts = 0;
  const program = play({
    get_voice_model_info: info(false),
    download_piper_models: () => (++attempts === 1 ? refused("Download interrupted") : silent),
  });
  const first = render(ModelDownload, { model: "voice" });
  expect((await screen.findByText("OpenRAIL-M")).getAttribute("href")).toBe("https://l.example/");
  expect(screen.getByText("hub.example").parentElement!.textContent).toContain("383 MB");
  expect(attempts).toBe(0);

  await fireEvent.click(screen.getByText("Download"));
  await screen.findByText("The downloaded file is incomplete or damaged. Please try again.");
  await fireEvent.click(await screen.findByText("Try again"));
  first.unmount();
  program.tell("download-progress", { downloaded_bytes: 2 ** 26, total_bytes: 2 ** 28, percentage: 25, speed_mbps: 7.5 });
  render(ModelDownload, { model: "voice" });
  await screen.findByText("64 of 256 MB, 7.5 MB/s");
  await screen.findByText("Connecting", {}, { timeout: 8000 }); // the line has gone silent
  program.tell("download-progress", { downloaded_bytes: 2 ** 27, total_bytes: 2 ** 28, percentage: 50, speed_mbps: 7.5 });
  await screen.findByText("128 of 256 MB, 7.5 MB/s");
}, 15_000);

test("a canceled download is no failure", async () => {
  let end!: (refusal: unknown) => void;
  const program = play({
    get_llm_model_info: info(false),
    download_llm_model: () => new Promise((_, reject) => (end = reject)),
    cancel_model_download: () => (end("Download canceled"), null),
  });
  render(ModelDownload, { model: "1B" });
  await fireEvent.click(await screen.findByText("Download"));
  await fireEvent.click(await screen.findByText("Cancel"));
  await screen.findByText("Download");
  expect(program.asked("cancel_model_download").length).toBe(1);
  expect(screen.queryByRole("alert")).toBeNull();
});
