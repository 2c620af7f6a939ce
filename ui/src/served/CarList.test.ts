import { render } from "@testing-library/svelte";
import { expect, test } from "vitest";

import type { PenaltyEvent, TimingTowerEntry } from "../bridge/contract";
import CarList from "./CarList.svelte";

test("a penalty stands beside its car, and beside none where several have its number", () => {
  const cars = ["7", "2", "2", null].map((car_number, id) => ({ id, car_number, name: `Driver ${id}` }) as TimingTowerEntry);
  const penalties = ["7", "2", "", "Driver 2", "Driver 3"].map((race_number) => ({ race_number, label: "DT" }) as PenaltyEvent);
  const { container } = render(CarList, { cars, penalties, chosen: undefined, choose: () => {} });
  expect([...container.querySelectorAll("button")].map((row) => row.textContent.includes("DT"))).toEqual([true, false, true, true]);
});
