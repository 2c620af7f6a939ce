import { afterEach, expect, test, vi } from "vitest";

import type { Feeds } from "../../overlays/kit";
import { streamSource } from "./source";

afterEach(() => void (vi.useRealTimers(), vi.unstubAllGlobals()));

test("a result stays on air without its game, until another track is driven whose game tells of no cars", async () => {
  vi.useFakeTimers();
  const sockets: { onmessage?: (message: object) => void }[] = [];
  vi.stubGlobal("WebSocket", class { onmessage = undefined; constructor() { sockets.push(this); } close() {} });
  let shown: Feeds = {};
  const to = { feeds: (feeds: Feeds) => (shown = { ...shown, ...feeds }), look() {}, newSession: () => (shown = {}) };
  await streamSource("timing_tower", () => {}).listen(to);
  const hear = (type: string, data: object) => (sockets[0]!.onmessage!({ data: JSON.stringify({ type, data }) }), vi.advanceTimersByTime(1000));
  const withoutCars = (track: string, speed: number) => (hear("overlay_data", { timing_tower: null }), hear("telemetry", { track, speed }));

  hear("overlay_data", { timing_tower: { track_name: "Spa", session_type: 10, session: 1 } });
  withoutCars("Spa", 90); // on the lap behind the flag
  for (const inMenu of ["", "Unknown", "Monza"]) withoutCars(inMenu, 0);
  withoutCars("Unknown", 90);
  expect(shown.timing_tower?.track_name).toBe("Spa");
  withoutCars("forza_530", 90);
  hear("overlay_data", { timing_tower: null });
  expect(shown.timing_tower).toBeNull();
});
