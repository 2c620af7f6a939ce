import { render, screen } from "@testing-library/svelte";
import { flushSync } from "svelte";
import { expect, test, vi } from "vitest";

import { play } from "../bridge/recorded";
import { connection } from "../state/connection.svelte";
import UpdateNotice from "./UpdateNotice.svelte";

test("a new version is offered while nobody drives, and comes with one click", async () => {
  vi.useFakeTimers();
  play({});
  const steps: string[] = [];
  let trouble: string | undefined = "update.read_only";
  window.shell.updater = {
    check: async () => ({ version: "1.8.0", notes: "Quicker.", failure: "Installation was cancelled." }),
    download: async () => (steps.push("download", button()), null),
    install: async () => {
      steps.push(button());
      if (trouble) throw trouble;
      return steps.push("install"), null;
    },
  };
  window.shell.process.restart = async () => (steps.push("restart"), null);
  const button = () => (flushSync(), screen.getAllByRole("button")[0]!.textContent.trim());
  const click = async (name: string) => {
    screen.getByRole("button", { name }).click();
    await vi.advanceTimersByTimeAsync(0);
  };

  connection.connected = true;
  const { container } = render(UpdateNotice);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(container.textContent.trim()).toBe("");
  flushSync(() => (connection.connected = false));
  expect(container.textContent).toContain("Version 1.8.0 is ready. Quicker.");
  expect(container.textContent).toContain("in place: Installation was cancelled.");

  await click("Install and restart");
  expect(container.textContent).toContain("can't be changed");
  trouble = undefined;
  await click("Install and restart");
  const once = ["download", "Downloading…", "Installing…"];
  expect(steps).toEqual([...once, ...once, "install", "restart"]);

  await click("Later");
  expect(container.textContent.trim()).toBe("");
  await vi.advanceTimersByTimeAsync(24 * 3600_000);
  expect(container.textContent).toContain("1.8.0");
  vi.useRealTimers();
});
