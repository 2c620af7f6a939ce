import { render } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";

import { everything } from "../../../../pictures/recordings";
import { play } from "../../../bridge/recorded";
import { settings } from "../../../state/settings.svelte";
import Pace from "./Pace.svelte";

vi.mock("../../../parts/chart/SessionsChart.svelte", () => ({ default: () => {} })); // jsdom draws no charts

test("what he has gained stays, whatever he drove last, and no wet lap changes his figures", async () => {
  const session = (best_lap_time: number, is_wet = false) => ({ session_id: 1, started_at: 0, total_laps: 9, average_lap_time: 151, best_lap_time, is_wet });
  const sector = (sector_time: number) => ({ sector_time });
  play({
    ...everything,
    get_personal_best: ({ wet }) => ({ best_lap_time: wet ? 147.8 : 148.5, best_sector_1: 50.1, best_sector_2: 49.2, best_sector_3: 49.2 }) as never,
    get_optimal_lap_data: {
      optimal_lap_time: 147.7, best_sector_1: sector(49.9), best_sector_2: sector(48.8), best_sector_3: sector(49),
      pb_sector_1: 50, pb_sector_2: 48.8, pb_sector_3: 49,
    } as never,
  });
  await settings.start();
  const sessions = [session(152, true), session(150), session(148.5), session(147.8, true), session(149.9)];
  const { container, getByText } = render(Pace, { combo: {}, sessions } as never);
  getByText("Your best lap is 1.50 s faster than in your first session.");
  const held = () => [...container.querySelectorAll("td:last-child")].map((cell) => cell.textContent);
  await expect.poll(held).toEqual(["0.200 s", "0.400 s", "0.200 s"]);
});
