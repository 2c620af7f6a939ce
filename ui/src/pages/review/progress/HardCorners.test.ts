import { render } from "@testing-library/svelte";
import { expect, test } from "vitest";

import { everything } from "../../../../pictures/recordings";
import { report } from "../../../../pictures/review";
import { play } from "../../../bridge/recorded";
import { settings } from "../../../state/settings.svelte";
import HardCorners from "./HardCorners.svelte";

test("the corner that the coach spoke of most comes first, also when it was learned anew since", async () => {
  for (const anew of ["", "Pouhon"]) {
    const corner_performance = report.corner_performance.filter(({ corner_name }) => corner_name !== anew);
    play({ ...everything, get_session_report: { ...report, corner_performance, map_trace: [] } });
    await settings.start();
    const { container } = render(HardCorners, { combo: {}, sessionId: 1 } as never);
    const rows = () => [...container.querySelectorAll("tbody tr")].map((row) => row.textContent);
    await expect.poll(rows).toHaveLength(5);
    expect(rows()[0]).toBe(anew ? "Pouhon––" : "Pouhon172.0177.0");
  }
});

test("a race in whose traffic no corner was measured hides none", async () => {
  play({
    ...everything,
    get_session_progression: [1, 2].map((session_id) => ({ session_id, best_lap_time: 137.9 })) as never,
    get_session_report: (({ sessionId }: { sessionId: number }) =>
      ({ ...report, map_trace: [], corner_performance: sessionId === 2 ? [] : report.corner_performance })) as never,
    get_top_problem_corners: [],
    get_corner_names: [],
  });
  await settings.start();
  const { container } = render(HardCorners, { combo: {}, sessionId: 2 } as never);
  await expect.poll(() => container.querySelectorAll("tbody tr").length).toBeGreaterThan(2);
});
