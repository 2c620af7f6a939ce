import { render, screen } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";

import { Room } from "../room.svelte";
import SafetyCar from "./SafetyCar.svelte";

test("who was too fast in an earlier VSC is listed apart", async () => {
  const violation = { speed_over_kmh: 20, time_over_ms: 3000 };
  const violations = [{ ...violation, car_number: "8", driver_name: "Anna", at_ms: 900 }, { ...violation, car_number: "9", driver_name: "Ben", at_ms: 400 }];
  const status = { active: true, speed_limit_kmh: 50, speed_tolerance_kmh: 5, time_tolerance_ms: 1000, started_at_ms: 500, violations };
  vi.stubGlobal("fetch", async () => new Response(JSON.stringify({ ok: true, status })));
  render(SafetyCar, { room: new Room(1000), prepare: () => {} });
  const shown = await screen.findAllByText(/Anna|Ben|earlier/);
  expect(shown.map((each) => each.textContent)).toEqual(["#8 Anna", "In an earlier VSC", "#9 Ben"]);
});
