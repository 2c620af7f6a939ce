import { render } from "@testing-library/svelte";
import { expect, test } from "vitest";

import { everything } from "../../../../pictures/recordings";
import { play } from "../../../bridge/recorded";
import { settings } from "../../../state/settings.svelte";
import Repeats from "./Repeats.svelte";

test("what to do in a corner is not buried under the reports of every lap", async () => {
  const trend = (total_tips: number, category: string, loop_cause: string | null = null) =>
    ({ category, loop_cause, trend: "Stable", per_session: [{ total_tips, laps: 10 }] }) as never;
  const sectors = ["S1", "S2", "S3"].map((sector) => `sector_feedback:${sector}`);
  const reports = ["lap_completion", "tire_warmup", ...sectors, "differential", "optimal", "in_lap"];
  const later = "loop.action.brake_later";
  play({
    ...everything,
    get_coaching_tip_trends: [
      ...reports.map((category) => trend(30, category)),
      trend(9, "loop_action:L1:Pouhon", later),
      trend(5, "loop_feedback:L1:Pouhon", later),
      trend(4, "loop_action:L1:Rivage", later),
    ],
  });
  await settings.start();
  const { container } = render(Repeats, { combo: {} } as never);
  const topics = () => [...container.querySelectorAll("td.words")].map((cell) => cell.textContent);
  await expect.poll(() => topics().slice(0, 3)).toEqual(["Brake later · Pouhon", "Brake later · Rivage", "Lap times"]);
});

test.each([
  ["This track", ["Less often", "Steady"]],
  ["This car", ["", "Steady"]],
])("what he has not heard for some sessions is not steady: %s", async (scope, expected) => {
  const trend = (corner: string, tips: number[]) =>
    ({
      category: `loop_action:L1:${corner}`,
      loop_cause: "loop.action.brake_later",
      trend: "Stable",
      per_session: tips.map((total_tips) => ({ total_tips, laps: 10 })), // the newest first, in which the coach was off
    }) as never;
  const trends = [trend("Pouhon", [0, 0, 0, 0, 5]), trend("Rivage", [0, 2, 2, 1, 0])];
  play({ ...everything, get_coaching_tip_trends: trends, get_coaching_tip_trends_aggregate_for_car: trends });
  await settings.start();
  const { container, getByText } = render(Repeats, { combo: {} } as never);
  getByText(scope).click();
  const words = () => [...container.querySelectorAll("td:last-child")].map((cell) => cell.textContent.trim());
  await expect.poll(words).toEqual(expected);
});

test.each([
  ["who practises, too,", [5, 5, 5], "Steady"],
  ["who only races", [], "Less often"],
])("the advice on a corner, of which the coach says little in races, for a driver %s", async (_, practised, expected) => {
  const trends = (tips: number[], trend: string) =>
    tips.length ? [{ category: "loop_action:L1:Rivage", loop_cause: "loop.action.no_coast", trend, per_session: tips.map((total_tips) => ({ total_tips, laps: 10 })) }] : [];
  const answer = ({ onlyPractices }: { onlyPractices?: boolean | null }) =>
    (onlyPractices ? trends(practised, "Stable") : trends([1, 2, 1, ...practised], "Improving")) as never;
  play({ ...everything, get_coaching_tip_trends: answer });
  await settings.start();
  const { container } = render(Repeats, { combo: {} } as never);
  await expect.poll(() => container.querySelector("td:last-child")?.textContent.trim()).toBe(expected);
});
