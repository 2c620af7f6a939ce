import { fireEvent, render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";

import { everything } from "../../../../pictures/recordings";
import { play } from "../../../bridge/recorded";
import { settings } from "../../../state/settings.svelte";
import Goal from "./Goal.svelte";

test("a slip of typing does not replace the goal", async () => {
  const { asked } = play({ ...everything, set_user_goal: null });
  await settings.start();
  render(Goal, { combo: {}, sessions: [], best: 149.1, changed: () => {} } as never);
  const set = async (time: string) => {
    await fireEvent.input(screen.getByRole("textbox"), { target: { value: time } });
    await fireEvent.click(screen.getByText("Set"));
  };
  await set("1:28.5");
  screen.getByText("That's too far from your best lap, 2:29.100.");
  expect(asked("set_user_goal")).toEqual([]);
  await set("2:28.5");
  expect(asked("set_user_goal")).toEqual([{ targetLapTime: 148.5 }]);
});

test("a goal that is being typed outlasts the laps that are driven meanwhile", async () => {
  play(everything);
  const goal = { target_lap_time: 148.5, set_at: 0 };
  const given = { combo: {}, sessions: [], best: 149.1, changed: () => {} };
  const { rerender } = render(Goal, { ...given, goal } as never);
  const field = screen.getByRole("textbox") as HTMLInputElement;
  expect(field.value).toBe("2:28.500");
  await fireEvent.input(field, { target: { value: "2:2" } });
  await rerender({ ...given, goal: { ...goal } } as never);
  expect(field.value).toBe("2:2");
});

test.each([
  ["between two runs of his first evening", [149], 150, "50%"],
  ["the same with another entry of the car than before", [149.5, 149], 150, "33.3"],
  ["before his first lap", [149], 0, "0%"],
])("a goal is measured from when it was set: %s", async (_, bests, start_pb, width) => {
  play(everything);
  await settings.start();
  const goal = { target_lap_time: 148, set_at: 100, start_pb };
  const sessions = bests.map((best_lap_time, started_at) => ({ started_at, best_lap_time }));
  const { container } = render(Goal, { combo: {}, sessions, best: 149, goal, changed: () => {} } as never);
  expect(container.querySelector("i")!.style.width).toContain(width);
});
