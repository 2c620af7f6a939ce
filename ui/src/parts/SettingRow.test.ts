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
  screen.getByRole("switch", { name: "Car control", description: /^Trail braking/ }).click();
  expect(written()).toEqual([{ coaching: { levels: { "2": { enabled: true } } } }]);
  await expect.poll(() => settings.get("coaching.levels.2.enabled")).toBe(true);

  written = await open({ at: "ui.units", choices: ["metric", "imperial"] });
  screen.getByRole("radio", { name: "Imperial" }).click();
  expect(written()).toEqual([{ ui: { units: "imperial" } }]);

  written = await open({ at: "audio.volume", range: [0, 1, 0.05] });
  type("slider", "0.5");
  expect(written()).toEqual([{ audio: { volume: 0.5 } }]);

  written = await open({ at: "database.telemetry_retention_days", unit: "days" });
  type("textbox", "14");
  expect(written()).toEqual([{ database: { telemetry_retention_days: 14 } }]);

  written = await open({ at: "telemetry.acc_broadcasting_password", secret: true });
  expect(type(screen.getByLabelText("Broadcasting password"), "xyz").type).toBe("password");
  expect(written()).toEqual([{ telemetry: { acc_broadcasting_password: "xyz" } }]);
});

test("a refused value says why, and the old one stands again", async () => {
  await open({ at: "telemetry.f1_udp_port" }, refused("No space left on device"));
  const field = type("textbox", "20778");
  expect((await screen.findByRole("alert")).textContent).toContain("No space");
  expect(field.value).toBe("20777");
});

test.each([
  ["207777", false, "Enter a whole number from 1 to 65535."],
  ["0", false, "Enter a whole number from 1 to 65535."],
  ["20777.5", false, "Enter a whole number from 1 to 65535."],
  ["0.5", true, "Enter a number from 1 to 65535."],
  ["many", false, "Enter a whole number from 1 to 65535."],
  ["", false, undefined],
])("a number mistyped as '%s' is answered with what is possible, and nobody else is asked", async (typed, decimals, answer) => {
  const written = await open({ at: "telemetry.f1_udp_port", limits: [1, 65535], decimals });
  const field = type("textbox", typed);
  await expect.poll(() => screen.queryByRole("alert")?.textContent).toBe(answer);
  expect(field.value).toBe("20777");
  expect(written()).toEqual([]);
  type("textbox", "20778");
  expect(written()).toEqual([{ telemetry: { f1_udp_port: 20778 } }]);
  await expect.poll(() => screen.queryByRole("alert")).toBeNull();
});

test("a comma is a decimal point", async () => {
  const written = await open({ at: "database.telemetry_max_gb", decimals: true });
  type("textbox", "1,5");
  expect(written()).toEqual([{ database: { telemetry_max_gb: 1.5 } }]);
});

test("what the program or another window has changed stands there at once, and nothing that is being typed is lost", async () => {
  let now = everything.get_config as typeof settings.config;
  const program = play({ ...everything, get_config: () => now });
  await settings.start();
  render(SettingRow, { at: "telemetry.acc_broadcasting_port" } as never);
  const field = screen.getByRole("textbox") as HTMLInputElement;
  now = { ...now, telemetry: { ...now.telemetry, acc_broadcasting_port: 9001 } };
  program.tell("settings-changed", ["telemetry"]);
  await expect.poll(() => field.value).toBe("9001");

  field.value = "90";
  now = { ...now, audio: { ...now.audio, volume: 0.1 } };
  program.tell("settings-changed", ["audio"]);
  await expect.poll(() => settings.get("audio.volume")).toBe(0.1);
  expect(field.value).toBe("90");
});
