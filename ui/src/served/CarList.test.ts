import { render } from "@testing-library/svelte";
import { expect, test } from "vitest";

import type { PenaltyEvent, TimingTowerEntry } from "../bridge/contract";
import CarList from "./CarList.svelte";

test("a penalty stands beside its car, and beside none where several have its number", () => {
  const cars = ["7", "2", "2", null].map((car_number, id) => ({ id, car_number, name: `Driver ${id}` }) as TimingTowerEntry);
  const penalties = ["7", "2", "", "Driver 2", "Driver 3"].map((race_number) => ({ race_number, label: "DT", ts_ms: 1 }) as PenaltyEvent);
  const { container } = render(CarList, { cars, room: { penalties, begunAt: 0 }, chosen: undefined, choose: () => {} });
  expect([...container.querySelectorAll("button")].map((row) => row.textContent.includes("DT"))).toEqual([true, false, true, true]);
});

test("the penalties of the race before are none of this one, but their points count all evening", () => {
  const cars = ["7", "8"].map((car_number, id) => ({ id, car_number, name: `Driver ${id}` }) as TimingTowerEntry);
  const penalties = [["7", "DSQ", 1, 2], ["7", "DT", 9, 1], ["8", "WARN", 1, null]].map(([race_number, label, ts_ms, pp]) => ({ race_number, label, ts_ms, pp }) as PenaltyEvent);
  const { container } = render(CarList, { cars, room: { penalties, begunAt: 5 }, chosen: undefined, choose: () => {} });
  expect([...container.querySelectorAll("button")].map((row) => row.querySelector(".gs-warning")?.textContent)).toEqual(["3 PP | DT", undefined]);
});

test("a game that tells only the driver's own place has no list", () => {
  const car = { id: -1, position: 3, car_number: null, name: "" } as TimingTowerEntry;
  const { container } = render(CarList, { cars: [car], room: { penalties: [], begunAt: 0 }, chosen: undefined, choose: () => {} });
  expect(container.textContent).toBe("This game doesn't say who else is racing.");
});
