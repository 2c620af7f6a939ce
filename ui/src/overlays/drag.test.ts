import { expect, test } from "vitest";

import { cornerUnder } from "./drag";

// A laptop at 150 %, 1920 pixels wide, with a monitor on its right
const laptop = { position: { x: 0, y: 0 }, size: { width: 1280, height: 800 } };
const right = { position: { x: 1920, y: 0 }, size: { width: 1920, height: 1080 } };

test.each([
  ["over the laptop", 1000, laptop, 700],
  ["at its edge", 1279, laptop, 880],
  ["behind the edge", 1921, right, 1920],
  ["over the other monitor", 2500, right, 2200],
  ["between monitors", 1500, null, 1200],
])("a window that is held at its right half, %s", (_, x, monitor, corner) =>
  expect(cornerUnder({ x, y: 50 }, { x: 0.75, y: 0.1 }, { width: 400, height: 100 }, monitor)).toEqual({ x: corner, y: 40 }));
