import { afterEach, expect, test, vi } from "vitest";

import { every } from "./every";

afterEach(() => vi.useRealTimers().restoreAllMocks());

test.each([
  ["in front", false, true, 9],
  ["without the focus", false, false, 3],
  ["hidden", true, false, 0],
])("a window %s", (_, hidden, focused, looks) => {
  vi.useFakeTimers();
  const isHidden = vi.spyOn(document, "hidden", "get").mockReturnValue(hidden);
  vi.spyOn(document, "hasFocus").mockReturnValue(focused);
  const look = vi.fn();
  const stop = every(250, look);
  vi.advanceTimersByTime(2000);
  expect(look).toHaveBeenCalledTimes(looks);

  isHidden.mockReturnValue(false);
  document.dispatchEvent(new Event("visibilitychange"));
  stop();
  vi.advanceTimersByTime(2000);
  expect(look).toHaveBeenCalledTimes(looks + 1);
});
