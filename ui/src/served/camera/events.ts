import type { BroadcastEvent, BroadcastEventType, ReplayWindow } from "../../bridge/contract";

// The kinds that a director cares about. Laps and personal bests would bury them.
export const kinds: Partial<Record<BroadcastEventType, { name: string; priority: "high" | "medium" | "low" }>> = {
  Accident: { name: "Incident", priority: "high" },
  Penalty: { name: "Penalty", priority: "high" },
  Overtake: { name: "Overtake", priority: "medium" },
  Battle: { name: "Battle", priority: "medium" },
  BestSessionLap: { name: "Fastest lap", priority: "medium" },
  GreenFlag: { name: "Green flag", priority: "medium" },
  SessionOver: { name: "Session over", priority: "low" },
  PitEntry: { name: "Into the pits", priority: "low" },
  PitExit: { name: "Out of the pits", priority: "low" },
};

export const markOf = ({ event_type, time_ms, car_index }: BroadcastEvent) => `${event_type} ${time_ms} ${car_index}`;

// Two who fight are reported again and again: their last fight stands for all.
const rowOf = (event: BroadcastEvent) =>
  event.event_type === "Battle" ? `Battle ${[event.driver_name, event.driver2_name].sort()}` : markOf(event);

// The game's list rolls, and repeats itself thirty times a second. Newest first; the same array while nothing is new.
export function withNews(known: BroadcastEvent[], listed: BroadcastEvent[]): BroadcastEvent[] {
  const most = 200; // more than the game ever lists, or the oldest would come back as news
  const all = new Map(known.map((event) => [rowOf(event), event]));
  const news = listed.filter((event) => event.event_type in kinds && !(all.get(rowOf(event))?.time_ms! >= event.time_ms));
  if (!news.length) return known;
  for (const event of news.sort((a, b) => a.time_ms - b.time_ms)) all.set(rowOf(event), event);
  const newestFirst = [...all.values()].sort((a, b) => b.time_ms - a.time_ms);
  // A large field fights so much that the crash would be gone before its replay.
  return newestFirst.filter((event, index) => index < most || kinds[event.event_type]!.priority === "high");
}

export interface ReplayRequest {
  start_session_time: number;
  duration_ms: number;
  event_time_ms: number;
  initial_car_index: number;
}

// It names the event as the game did: the commentary finds it by that.
export const replayOf = (event: BroadcastEvent, start: number, duration: number): ReplayRequest =>
  ({ start_session_time: start, duration_ms: duration, event_time_ms: event.time_ms, initial_car_index: event.car_index });

// Mostly what led up to it. An event from the buffer's first seconds gets what there is.
export function manualReplay(event: BroadcastEvent, duration: number, buffer: ReplayWindow | null | undefined) {
  const start = event.time_ms - Math.min(15_000, Math.max(0, duration - 2000));
  const earliest = buffer && buffer.lower <= event.time_ms ? buffer.lower : 0;
  return replayOf(event, Math.max(start, earliest), duration);
}
