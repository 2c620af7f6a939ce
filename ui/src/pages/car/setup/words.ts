import type { Answer } from "../../../bridge/program";
import type { Combo } from "../../../parts/ChooseCombo.svelte";
import { number, withUnit } from "../../../parts/figures";
import { text, texts } from "../../../state/texts.svelte";

export type Plan = Answer<"get_setup_plans">[number];
export type Change = Answer<"get_applied_setup_changes">[number];

export const isOf = (combo: Combo) => (row: Plan | Change) =>
  row.car_model === combo.carModel && row.track_name === combo.trackName && (row.game ?? "") === (combo.game ?? "");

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

// "3 → 4 clicks"
function fromTo(values: number[], unit: string, wanted: number): string {
  const isWhole = unit === "blanking" || values.every(Number.isInteger); // an axle's mean may lie between two clicks
  const figures = values.map((value) => number(value, wanted || Number(!isWhole))).join(" → ");
  return withUnit(figures, texts.find(`unit.${unit}`) ?? "").trim();
}

// The same, or "+1 click", "−0.5 psi" where nobody knows from what
export function step({ parameter, direction, amount, before, after, unit: shown, decimals }: Plan["changes"][number]): string {
  if (before !== null && after !== null) return fromTo([before, after], shown, decimals);
  if (direction === "no_change") return text("setup.keep");
  const size = Math.abs(amount);
  const unit = /pressure/.test(parameter) ? "psi" : /bias/.test(parameter) ? "pct" : /fuel/.test(parameter) ? "l" : "clicks";
  const figure = number(size, unit === "psi" || unit === "pct" || !Number.isInteger(size) ? 1 : 0);
  return `${direction === "decrease" ? "−" : "+"}${withUnit(figure, texts.say(`unit.${unit}`, { size }))}`;
}

export function beforeAndAfter(change: Change): string {
  const values = [change.applied_before, change.applied_after].map((value) => (value ?? NaN) * change.display_scale + change.display_offset);
  return fromTo(values, change.display_unit, change.display_decimals);
}

// "race_wet" -> "Race, wet"
export function variantName(variant: string | null): string {
  const [session, weather] = variant?.split("_") ?? [];
  return [texts.find(`session.${session}`), texts.find(`setup.${weather}`)].filter(Boolean).join(", ");
}
