import { expect, test } from "vitest";

import { beforeAndAfter, type Change, leverName, type Plan, step, variantName } from "./words";

test.each([
  ["tire_pressure_f_r", "pressure_fr", "Tire pressure, front right"],
  ["tire_pressure_all", "pressure_all", "Tire pressure"],
  ["rear_bump_damper", "bump_slow_rear", "Bump damping, rear"],
  ["front_bump_fast_damper", "bump_fast_front", "Fast bump damping, front"],
  ["rear_bump_stop_window", "bump_stop_window_rear", "Bump stop range, rear"],
  ["front_bump_stop_rate", "bump_stop_rate_front", "Bump stop rate, front"],
  ["camber_r_l", "camber_rl", "Camber, rear left"],
  ["toe_f_r", "toe_front", "Toe, front"],
  ["rear_wing", "rear_wing", "Rear wing"],
])("%s and %s are one lever", (planned, applied, name) => expect([leverName(planned), leverName(applied)]).toEqual([name, name]));

test("no key is shown for what has no words", () => {
  expect([leverName("drs"), variantName("sprint_damp"), variantName(null)]).toEqual([undefined, "", ""]);
});

test("values stand as the garage shows them", () => {
  const planned = (parameter: string, direction: string, amount: number, before: number | null = null) =>
    step({ parameter, direction, amount, before, after: before && before - amount, unit: "clicks", decimals: 0 } as Plan["changes"][number]);
  expect([planned("front_arb", "decrease", 1), planned("rear_wing", "increase", 2), planned("brake_bias", "decrease", 1)]).toEqual(["−1 click", "+2 clicks", "−1.0%"]);
  expect(planned("front_arb", "decrease", 1, 4)).toBe("4 → 3 clicks");
  const change = { applied_before: 10, applied_after: 11, display_scale: 1, display_offset: 53, display_unit: "mm", display_decimals: 0 } as Change;
  expect(beforeAndAfter(change)).toBe("63 → 64 mm");
  expect(beforeAndAfter({ ...change, applied_after: 10.5, display_offset: 0, display_unit: "" })).toBe("10.0 → 10.5");
  const duct = { ...change, applied_before: 4, applied_after: 5, display_scale: -100 / 6, display_offset: 100, display_unit: "blanking" };
  expect(beforeAndAfter(duct)).toBe("33 → 17% blanking");
});
