import { expect, test } from "vitest";

import type { TimingTowerEntry } from "../../bridge/contract";
import { carOf } from "./penalties";

const cars = [{ id: 3, name: "Anna" }, { id: 4, name: "Ben" }].map((car) => ({ ...car, car_number: null }) as TimingTowerEntry);

test.each([
  [{ car: 4, name: "Ben" }, 4],
  [{ car: 3, name: "Zoe" }, undefined], // who has left; Anna has joined since
  [{ name: "Ben" }, undefined],
])("a steward's case %o is about car %s", (about, id) =>
  expect(carOf({ race_number: "", reason: "", lap: null, pp: null, ...about }, cars)?.id).toBe(id));
