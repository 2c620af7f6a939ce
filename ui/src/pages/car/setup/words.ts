import type { Answer } from "../../../bridge/program";
import type { Combo } from "../../../parts/ChooseCombo.svelte";
import { number, withUnit } from "../../../parts/figures";
import { text, texts } from "../../../state/texts.svelte";

export type Plan = Answer<"get_setup_plans">[number];
export type Change = Answer<"get_applied_setup_changes">[number];

export const isOf = (combo: Combo) => (row: Plan | Change) =>
  row.car_name === combo.carName && row.track_name === combo.trackName && (row.game ?? "") === (combo.game ?? "");

// A plan calls a lever "front_bump_damper" and a change "bump_slow_front". The first that fits holds.
const settings = [
  ["tc", /^tc_/], ["abs", /^abs_/], ["brake_bias", /bias/], ["pressure", /pressure/], ["fuel", /fuel/],
  ["ride_height", /ride_height/], ["arb", /arb/], ["springs", /wheel_rate/], ["bump_stop_rate", /stop_rate/],
  ["bump_stop_range", /stop_window/], ["fast_bump", /fast/], ["slow_bump", /bump/], ["rear_wing", /wing/],
  ["splitter", /splitter/], ["preload", /preload/], ["diff_power", /diff_power/], ["duct", /duct/],
  ["camber", /camber/], ["toe", /toe/],
] as const;
// Toe moves both wheels of its axle, whichever is named.
const places = [
  ["front", /front|^toe_f/], ["rear", /rear(?!_wing)|^toe_r/],
  ["fl", /_f_?l$/], ["fr", /_f_?r$/], ["rl", /_r_?l$/], ["rr", /_r_?r$/],
] as const;

// "Anti-roll bar, front". Nothing for one that a later version has stored.
export function leverName(lever: string): string | undefined {
  const setting = settings.find(([, pattern]) => pattern.test(lever))?.[0];
  const place = places.find(([, pattern]) => pattern.test(lever))?.[0];
  return setting && text(`lever.${setting}`) + (place ? `, ${text(`lever.at.${place}`)}` : "");
}

// "+1 click", "−0.5 psi"
export function step({ parameter, direction, amount }: Plan["changes"][number]): string {
  if (direction === "no_change") return text("setup.keep");
  const size = Math.abs(amount);
  const unit = /pressure/.test(parameter) ? "psi" : /bias/.test(parameter) ? "pct" : /fuel/.test(parameter) ? "l" : "clicks";
  const figure = number(size, unit === "psi" || unit === "pct" || !Number.isInteger(size) ? 1 : 0);
  return `${direction === "decrease" ? "−" : "+"}${withUnit(figure, texts.say(`unit.${unit}`, { size }))}`;
}

// "3 → 4 clicks", as the garage shows them
export function beforeAndAfter(change: Change): string {
  const values = [change.applied_before, change.applied_after].map((value) => (value ?? NaN) * change.display_scale + change.display_offset);
  const isWhole = change.display_unit === "blanking" || values.every(Number.isInteger); // an axle's mean may lie between two clicks
  const decimals = change.display_decimals || Number(!isWhole);
  const figures = values.map((value) => number(value, decimals)).join(" → ");
  return withUnit(figures, texts.find(`unit.${change.display_unit}`) ?? "").trim();
}

// "race_wet" -> "Race, wet"
export function variantName(variant: string | null): string {
  const [session, weather] = variant?.split("_") ?? [];
  return [texts.find(`session.${session}`), texts.find(`setup.${weather}`)].filter(Boolean).join(", ");
}
