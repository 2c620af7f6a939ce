import { render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";

import { everything } from "../../pictures/recordings";
import { play, refused } from "../bridge/recorded";
import { settings } from "../state/settings.svelte";
import SettingRow from "./SettingRow.svelte";

async function open(props: object, update_config: unknown = []) {
  const program = play({ ...everything, update_config: update_config as never });
  await settings.start();
  render(SettingRow, props as never);
  return () => program.asked("update_config").map(({ updates }) => updates);
}
function type(into: string | HTMLElement, value: string) {
  const field = (typeof into === "string" ? screen.getByRole(into) : into) as HTMLInputElement;
  field.value = value;
  field.dispatchEvent(new Event("change", { bubbles: true }));
  return field;
}

test("the type of a setting decides its control, and only what changed is written", async () => {
  let written = await open({ at: "coaching.levels.2.enabled" });
  screen.getByRole("switch", { name: "Car control" }).click();
  expect(written()).toEqual([{ coaching: { levels: { "2": { enabled: true } } } }]);
  await expect.poll(() => settings.get("coaching.levels.2.enabled")).toBe(true);

  written = await open({ at: "ui.units", choices: ["metric", "imperial"] });
  screen.getByRole("radio", { name: "Imperial" }).click();
  expect(written()).toEqual([{ ui: { units: "imperial" } }]);

  written = await open({ at: "audio.volume", range: [0, 1, 0.05] });
  type("slider", "0.5");
  expect(written()).toEqual([{ audio: { volume: 0.5 } }]);

  written = await open({ at: "database.telemetry_retention_days", unit: "days" });
  type("spinbutton", "14");
  expect(written()).toEqual([{ database: { telemetry_retention_days: 14 } }]);

  written = await open({ at: "telemetry.acc_broadcasting_password", secret: true });
  expect(screen.queryByRole("textbox")).toBeNull(); // dots
  type(screen.getByLabelText("Broadcasting password"), "xyz");
  expect(written()).toEqual([{ telemetry: { acc_broadcasting_password: "xyz" } }]);
});

test("a refused value says why, and the old one stands again", async () => {
  await open({ at: "telemetry.f1_udp_port" }, refused("invalid value: integer `70000`, expected u16"));
  const field = type("spinbutton", "70000");
  expect((await screen.findByRole("alert")).textContent).toContain("70000");
  expect(field.value).toBe("20777");

  type("spinbutton", ""); // not a number: nobody is asked
  expect(field.value).toBe("20777");
});
