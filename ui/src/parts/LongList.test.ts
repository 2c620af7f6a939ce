import { fireEvent, render, screen } from "@testing-library/svelte";
import { createRawSnippet } from "svelte";
import { expect, test, vi } from "vitest";

import LongList from "./LongList.svelte";

vi.stubGlobal("ResizeObserver", class { observe() {} unobserve() {} }); // nothing has a size here

test("who holds an arrow key chooses the next row and the one where he stops, and none between them", async () => {
  vi.useFakeTimers();
  const choose = vi.fn((chosen: number) => void rerender({ chosen }));
  const row = createRawSnippet((item: () => number) => ({ render: () => `<p>${item()}</p>` }));
  const { rerender } = render(LongList<number>, { items: [1, 2, 3, 4, 5, 6], chosen: 0, choose, label: "numbers", row });
  for (let presses = 0; presses < 4; ++presses) {
    await fireEvent.keyDown(screen.getByRole("listbox"), { key: "ArrowDown" });
    vi.advanceTimersByTime(33);
  }
  expect(screen.getByRole("option", { selected: true }).textContent).toContain("5");
  expect(choose.mock.calls).toEqual([[1]]);
  vi.advanceTimersByTime(1000);
  expect(choose.mock.calls).toEqual([[1], [4]]);
  vi.useRealTimers();
});
