import { expect, test } from "vitest";

import { continued } from "./trace";

const upTo = (end: number, count: number) => ({ end, brake: Array.from({ length: count }, (_, index) => end - count + index + 1) });

test("a trace goes on with what is new of each message", () => {
  let drawn = continued(null, upTo(150, 150));
  for (const end of [152, 154, 160]) drawn = continued(drawn, upTo(end, 15)); // two messages were lost
  expect(drawn).toEqual(upTo(160, 150));
  expect(continued(drawn, upTo(160, 15))).toEqual(drawn);
  expect(continued(drawn, upTo(300, 15)), "the page has slept").toEqual(upTo(300, 15));
  expect(continued(upTo(300, 15), upTo(302, 150)), "all of them").toEqual(upTo(302, 150));
  expect(continued(upTo(300, 15), upTo(302, 15)), "it grows until then").toEqual(upTo(302, 17));
  expect(continued(drawn, upTo(2, 2)), "another session").toEqual(upTo(2, 2));
  expect(continued(drawn, null)).toBeNull();
});
