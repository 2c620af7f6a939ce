import type { PenaltyEvent, TimingTowerEntry } from "../../bridge/contract";
import { withdrawalOf } from "../../overlays/announcer";

// The other stations, the overlays and the commentary all read these words.
export const penalties = [
  { command: "drive_through", label: "DT", label_long: "Drive-through penalty" },
  ...[10, 20, 30].map((s) => ({ command: `stop_go_${s}`, label: `SG${s}`, label_long: `Stop and go, ${s} seconds` })),
  ...[5, 10].map((s) => ({ command: `time_${s}`, label: `+${s} s`, label_long: `${s} second time penalty` })),
  { command: "disqualified", label: "DSQ", label_long: "Disqualified" },
  { command: "warning", label: "WARN", label_long: "Warning" },
];

// With the penalty points that are proposed for each. They are advice: no sum brings a penalty by itself.
export const speeding = { reason: "Speeding under the VSC", pp: 1 };
export const infractions = [
  { reason: "Causing a collision", pp: 2 },
  { reason: "Forcing a car off the track", pp: 2 },
  { reason: "Unsafe rejoin", pp: 2 },
  { reason: "Track limits", pp: 1 },
  { reason: "Blocking", pp: 1 },
  { reason: "Ignoring blue flags", pp: 1 },
  { reason: "Jump start", pp: 1 },
  { reason: "Pit lane infringement", pp: 1 },
  speeding,
];

// What the steward has chosen so far
export interface Case {
  race_number: string;
  name: string;
  car?: number; // its id
  reason: string;
  lap: number | null;
  pp: number | null;
}

// Some games tell no numbers, or give one to several cars, and all may give the id of who has left to the next who joins.
export const carOf = ({ car, name }: Case, cars: TimingTowerEntry[]) => cars.find((each) => each.id === car && each.name === name);

export const withdrawal = ({ id, label_long, ...penalty }: PenaltyEvent): PenaltyEvent =>
  ({ ...penalty, id: withdrawalOf(id), ts_ms: 0, command: "warning", label: "withdrawn", label_long: `Withdrawn: ${label_long}`, pp: null });

// Ends the id of every penalty of this page. Over plain HTTP there is no crypto.randomUUID.
const station = crypto.getRandomValues(new Uint32Array(1))[0]!.toString(36);

// Who presses again because nobody has answered gives the same penalty, and every station knows it by its id.
export function verdict({ race_number, reason, lap, pp }: Case, penalty: (typeof penalties)[number], unanswered: PenaltyEvent[] = []): PenaltyEvent {
  const id = `${penalty.command}-${Date.now()}-${station}`;
  const whole = (value: number | null) => (value == null ? null : Math.round(value));
  const event = { id, ts_ms: 0, race_number, ...penalty, reason: reason.trim(), lap: whole(lap), sector: null, pp: whole(pp) };
  return unanswered.find((before) => JSON.stringify({ ...event, id: before.id }) === JSON.stringify(before)) ?? event;
}
