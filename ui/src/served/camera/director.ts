import type { BroadcastEvent, CameraStateData, TimingTowerEntry } from "../../bridge/contract";
import type { Feeds } from "../../overlays/kit";
import { kinds, markOf, replayOf, type ReplayRequest } from "./events";

export interface DirectorState {
  seen: ReadonlySet<string>;
  shot: { car?: number; since: number; urgent: boolean };
  lastImportantAt: number;
  lastReplayAt: number;
  worthAReplay: BroadcastEvent[]; // newest first
}
export interface Field {
  race?: { isOver: boolean; msLeft: number }; // over: its time is up, and the leader on his last lap
  cars: TimingTowerEntry[];
  camera: Pick<CameraStateData, "is_replay_playing" | "replay_window">;
}
export type Cut = { follow: number } | { replay: ReplayRequest };

const ms = {
  shortestShot: 6000, // viewers need that long to see who it is
  idleShot: 15_000,
  quietBeforeReplay: 12_000,
  betweenReplays: 60_000,
  replayBefore: 11_000,
  replayAfter: 4000,
};

export function raceOf({ timing_tower: tower, race_progress: progress }: Feeds): Field["race"] {
  const [race, over] = [10, 6];
  if (tower?.session_type === race) return { isOver: tower.session_phase === over, msLeft: progress?.remaining_ms ?? Infinity };
}

// What happened before it was switched on is not its business.
export const startDirector = (events: BroadcastEvent[], now: number): DirectorState => ({
  seen: new Set(events.map(markOf)),
  shot: { since: -Infinity, urgent: false },
  lastImportantAt: now,
  lastReplayAt: -Infinity,
  worthAReplay: [],
});

// A replay that somebody has started by hand is a shot like any other.
export const duringReplay = (state: DirectorState, { car_index }: BroadcastEvent, now: number): DirectorState => ({
  ...state,
  shot: { car: car_index, since: now, urgent: true },
  lastReplayAt: now,
  worthAReplay: [],
});

const priority = (event: BroadcastEvent) => kinds[event.event_type]?.priority;
const isReplayable = ({ event_type }: BroadcastEvent) => event_type === "Accident" || event_type === "Overtake";

// The automatic director: the podium at the flag, incidents at once, fights when the shot has had its time, replays when
// it is quiet, and otherwise down the field. `events` are newest first.
export function direct(before: DirectorState, { race, cars, camera }: Field, events: BroadcastEvent[], now: number): [DirectorState, Cut?] {
  const news = events.filter((event) => !before.seen.has(markOf(event)) && cars.some(({ id }) => id === event.car_index));
  const state: DirectorState = {
    ...before,
    seen: new Set(events.map(markOf)),
    lastImportantAt: news.some((event) => priority(event) === "high" || isReplayable(event)) ? now : before.lastImportantAt,
    worthAReplay: [...news.filter(isReplayable), ...before.worthAReplay].slice(0, 10),
  };
  if (camera.is_replay_playing) return [state];
  const follow = (car: number, urgent = false): [DirectorState, Cut] => [{ ...state, shot: { car, since: now, urgent } }, { follow: car }];
  const podium = stillOutOfPodium(cars);
  const finisher = race?.isOver ? nextFinisher(podium) : undefined;
  if (finisher) return state.shot.car === finisher.id ? [state] : follow(finisher.id, true);
  const hadItsTime = now - state.shot.since >= ms.shortestShot;

  const incident = news.find((event) => priority(event) === "high");
  if (incident && (hadItsTime || !state.shot.urgent)) return follow(incident.car_index, true);
  if (!hadItsTime) return [state];
  const fight = news.find((event) => priority(event) === "medium");
  if (fight) return follow(fight.car_index);

  const mayMissFlag = race && (race.isOver ? podium.length > 0 : race.msLeft < ms.replayBefore + ms.replayAfter);
  const shown = mayMissFlag ? undefined : replayDue(state, camera, now);
  if (shown) {
    const replay = replayOf(shown, shown.time_ms - ms.replayBefore, ms.replayBefore + ms.replayAfter);
    return [duringReplay(state, shown, now), { replay }];
  }
  const next = now - state.shot.since >= ms.idleShot ? nextOnTrack(cars, state.shot.car) : undefined;
  return next ? follow(next.id) : [state];
}

function replayDue(state: DirectorState, { replay_window: buffer }: Field["camera"], now: number) {
  if (!buffer || now - state.lastImportantAt < ms.quietBeforeReplay || now - state.lastReplayAt < ms.betweenReplays) return;
  const inBuffer = state.worthAReplay.filter(({ time_ms }) => time_ms - ms.replayBefore >= buffer.lower && time_ms + ms.replayAfter <= buffer.upper);
  return inBuffer.find((event) => priority(event) === "high") ?? inBuffer[0];
}

// Who is home is neither on the track nor in the pits. Nobody waits for one who stands or has pitted.
const stillOutOfPodium = (cars: TimingTowerEntry[]) => cars.filter(({ id, position, pit, stopped }) => id >= 0 && position <= 3 && pit === 0 && !stopped);

// On his last tenth. Until the winner is home, nobody else finishes; then a third who is laps down may come before the second.
function nextFinisher(podium: TimingTowerEntry[]) {
  const candidates = podium[0]?.position === 1 ? podium.slice(0, 1) : podium;
  return candidates.find(({ lap_distance }) => lap_distance > 0.9);
}

// Below 0: he has left.
function nextOnTrack(cars: TimingTowerEntry[], after: number | undefined) {
  const from = cars.findIndex(({ id }) => id === after) + 1;
  return [...cars.slice(from), ...cars.slice(0, from)].find((car) => car.id >= 0 && !car.pit && !car.stopped);
}
