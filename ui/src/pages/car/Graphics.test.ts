import { fireEvent, render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";

import { plugin } from "../../../pictures/graphics";
import { everything } from "../../../pictures/recordings";
import type { PerformanceRecommendation } from "../../bridge/contract";
import { play, refused } from "../../bridge/recorded";
import LmuPlugin from "../../parts/LmuPlugin.svelte";
import Machine from "../../parts/Machine.svelte";
import { settings } from "../../state/settings.svelte";
import Advice from "./graphics/Advice.svelte";
import Graphics from "./Graphics.svelte";

test("a game is asked for in capitals, and gets neither ACC's keys nor defaults for a file that was not understood", async () => {
  const program = play(everything);
  await settings.start();
  const { container } = render(Graphics);
  const page = () => container.textContent.replace(/\s+/g, " ");
  const choose = (value: string) => fireEvent.change(screen.getByRole("combobox"), { target: { value } });
  await expect.poll(page).toContain("dLSSEnable");
  expect(page()).toContain("Visible cars All");

  await choose("iracing");
  await expect.poll(page).toContain("Off → DLSS Balanced");
  expect(page()).not.toContain("dLSSEnable");
  await choose("ams2");
  await expect.poll(page).toContain("could not be read");
  expect(page()).not.toMatch(/DLSS|Resolution/);
  await choose("forza");
  expect(program.asked("get_full_performance_analysis")).toEqual([{ game: "ACC" }, { game: "IRACING" }, { game: "AMS2" }]);
});

test.each([
  ["Config not found: ACC menuSettings.json not found", "Start the game once"],
  ["Parse error: [json.exception.parse_error.101] parse error at line 1", "it could not be read"],
  ["Config not found: /menuSettings.json: Permission denied", "Permission denied"],
  ["Config not found: C:\\Users\\Jo\\menuSettings.json: Access is denied", "Access is denied"],
])("without settings: %s", async (refusal, words) => {
  const analysis = { settings: null, issues: [], recommendations: [] } as never;
  play({ ...everything, get_full_performance_analysis: analysis, get_graphics_settings: refused(refusal) });
  await settings.start();
  const { container } = render(Graphics);
  await expect.poll(() => container.textContent).toContain(words);
});

test.each([
  ["iracing", "maxCarsVisible", true],
  ["f1", "maxCarsVisible", false],
  ["iracing", "resolutionQuality", false],
  ["ac_evo", "carLODSet", false],
  ["ac_evo", "shadowQuality", true],
])("%s: %s is only advised on where the game's file tells it", (game, setting_name, isShown) => {
  const advice = { priority: 4, title: "Lower it", current_value: "24", recommended_value: "16", quality_impact: "Minimal", setting_name };
  const { container } = render(Advice, { game, issues: [], recommendations: [advice as PerformanceRecommendation] });
  expect(container.textContent.includes("Lower it")).toBe(isShown);
});

test.each([
  [{ game_path: null, dll_shipped: true }, "not found", undefined],
  [{}, "put it into /games/Le Mans Ultimate/Plugins", undefined],
  [{ dll_shipped: true }, "not installed yet", "Install"],
  [{ dll_installed: true }, "not enabled", "Enable"],
  [{ dll_installed: true, config_valid: true }, "installed and enabled", undefined],
])("the plug-in has a button only where that can succeed: %o", async (status, words, button) => {
  play({ check_lmu_plugin_status: { ...plugin, dll_installed: false, config_valid: false, dll_shipped: false, ...status } });
  render(LmuPlugin);
  expect((await screen.findByRole("status", {}, { timeout: 10_000 })).textContent).toContain(words);
  expect(screen.queryByRole("button")?.textContent.trim()).toBe(button);
});

test.each([
  ["Unknown GPU", "is not known", "entry level"],
  ["Intel UHD Graphics", "entry level", "is not known"],
])("%s: what is not known is not called slow", async (gpu_name, said, unsaid) => {
  const { check_hardware_requirements: found, check_system_requirements } = everything;
  const check = { ...(found as object), hardware: { ...(found as { hardware: object }).hardware, gpu_name }, warnings: [{ component: "GPU Tier" }] };
  play({ check_hardware_requirements: check as never, check_system_requirements });
  const { container } = render(Machine);
  await expect.poll(() => container.textContent).toContain(said);
  expect(container.textContent).not.toContain(unsaid);
});
