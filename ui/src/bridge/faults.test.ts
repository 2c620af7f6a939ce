import { expect, test } from "vitest";

import { reportFaults } from "./faults";
import { play } from "./recorded";

test("the log gets a fault's kind and place, and none of its words", () => {
  const program = play({ frontend_log: null });
  reportFaults();
  const fault = new TypeError("Max Mustermann is not a function");
  fault.stack = "TypeError: Max Mustermann is not a function\n    at show (app://localhost/assets/index.js:7:123)";
  dispatchEvent(new ErrorEvent("error", { error: fault }));
  expect(program.asked("frontend_log")).toEqual([{ message: "TypeError app://localhost/assets/index.js:7:123" }]);
});
