import { expect, test } from "vitest";

import "./wheelOverNumbers";

test("the wheel over a number field leaves the field, and no other one", () => {
  for (const [type, stays] of [["number", false], ["text", true]] as const) {
    const field = document.body.appendChild(Object.assign(document.createElement("input"), { type }));
    field.focus();
    field.dispatchEvent(new WheelEvent("wheel", { bubbles: true }));
    expect(document.activeElement === field).toBe(stays);
  }
});
