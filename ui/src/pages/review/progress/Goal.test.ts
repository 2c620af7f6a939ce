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
