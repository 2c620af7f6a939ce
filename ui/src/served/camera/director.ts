import type { BroadcastEvent, CameraStateData, TimingTowerEntry } from "../../bridge/contract";
import { isToBegin } from "../../overlays/field";
import type { Feeds } from "../../overlays/kit";
import { kinds, markOf, replayOf, type ReplayRequest } from "./events";

export interface DirectorState {
  seen: ReadonlySet<string>;
  shot: { car?: number; since: number; urgent: boolean };
  lastImportantAt: number;
  lastReplayAt: number;
  worthAReplay: BroadcastEvent[]; // newest first
  wasOnGrid: boolean;
  wasInReplay: boolean;
  shownAt: ReadonlyMap<number, number>; // by car
  leader?: number; // the last one whom the viewers have seen lead
}
export interface Field {
  race?: { isToBegin: boolean; isOver: boolean; msLeft: number }; // over: its time is up, and the leader on his last lap
  cars: TimingTowerEntry[];
  camera: Pick<CameraStateData, "is_replay_playing" | "replay_window" | "focused_car_index">;
}
export type Cut = { follow: number } | { replay: ReplayRequest };

const ms = {
  shortestShot: 6000, // viewers need that long to see who it is
  idleShot: 15_000,
  untilObeyed: 2000, // by the game
  quietBeforeReplay: 12_000,
  betweenReplays: 60_000,
  replayBefore: 11_000,
  replayAfter: 4000,
  forgets: 45_000, // who was shown is worth a look again
  noFight: 1500, // from one car to the next
  anyMoment: 300, // ... and he may get past
};
const [frontRows, frontOfField] = [6, 10]; // cars

export function raceOf({ timing_tower: tower, race_progress: progress }: Feeds): Field["race"] {
  const [race, running, over] = [10, 5, 6];
  if (tower?.session_type !== race) return;
  const phase = tower.session_phase ?? running;
  return { isToBegin: isToBegin(tower), isOver: phase >= over, msLeft: progress?.remaining_ms ?? Infinity };
}

// What happened before it was switched on is not its business.
export const startDirector = (events: BroadcastEvent[], now: number): DirectorState => ({
  seen: new Set(events.map(markOf)),
  shot: { since: -Infinity, urgent: false },
  lastImportantAt: now,
  lastReplayAt: -Infinity,
  worthAReplay: [],
  wasOnGrid: false,
  wasInReplay: false,
  shownAt: new Map(),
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

// The automatic director: the leader at the start, the podium at the flag, incidents at once, what happens in fights when
// the shot has had its time, replays when it is quiet, and otherwise who is worth a look. `events` are newest first.
export function direct(before: DirectorState, { race, cars, camera }: Field, events: BroadcastEvent[], now: number): [DirectorState, Cut?] {
  const news = events.filter((event) => !before.seen.has(markOf(event)) && cars.some(({ id }) => id === event.car_index));
  const leader = cars.find(({ position }) => position === 1);
  const state: DirectorState = {
    ...before,
    seen: new Set(events.map(markOf)),
    lastImportantAt: news.some((event) => priority(event) === "high" || isReplayable(event)) ? now : before.lastImportantAt,
    worthAReplay: [...news.filter(isReplayable), ...before.worthAReplay].slice(0, 10),
    wasOnGrid: race?.isToBegin ?? false,
    wasInReplay: camera.is_replay_playing,
    leader: leader && before.shot.car === leader.id ? leader.id : before.leader,
  };
  // Not everyone asks here for a replay: others do it at their desks, or in the game.
  const isByOthers = !before.wasInReplay && now - before.lastReplayAt > ms.untilObeyed;
  if (camera.is_replay_playing) return [isByOthers ? { ...state, lastReplayAt: now, worthAReplay: [] } : state];
  const follow = (car: number, urgent = false): [DirectorState, Cut] =>
    [{ ...state, shot: { car, since: now, urgent }, shownAt: new Map(state.shownAt).set(car, now) }, { follow: car }];
  if (before.wasOnGrid && race && !race.isToBegin && leader) return follow(leader.id);
  const podium = stillOutOfPodium(cars);
  const finisher = race?.isOver ? nextFinisher(podium) : undefined;
  // A steward may have put another car into the picture.
  const isObeyed = camera.focused_car_index === state.shot.car || now - state.shot.since < ms.untilObeyed;
  if (finisher) return state.shot.car === finisher.id && isObeyed ? [state] : follow(finisher.id, true);
  const hadItsTime = now - state.shot.since >= ms.shortestShot;

  const incident = news.find((event) => priority(event) === "high");
  if (incident && (hadItsTime || !state.shot.urgent)) return follow(incident.car_index, true);
  if (!hadItsTime) return [state];
  // He may have taken the lead, or pole, while another shot had to have its time.
  const isNewLeader = state.leader !== undefined && leader && isRacing(leader) && leader.id !== state.leader;
  if (!race?.isToBegin && isNewLeader) return follow(leader.id);
  const placeOf = (car?: number) => cars.find(({ id }) => id === car)?.position ?? 0;
  const [fight] = news.filter((event) => priority(event) === "medium").sort((a, b) => placeOf(a.car_index) - placeOf(b.car_index));
  if (fight && placeOf(fight.car_index) <= Math.max(placeOf(state.shot.car), frontOfField)) return follow(fight.car_index);

  // Behind the flag the others come home, and the commentary tells the result.
  const mayMissFlag = race && (race.isOver || race.msLeft < ms.replayBefore + ms.replayAfter);
  const shown = mayMissFlag ? undefined : replayDue(state, camera, now);
  if (shown) {
    const replay = replayOf(shown, shown.time_ms - ms.replayBefore, ms.replayBefore + ms.replayAfter);
    return [duringReplay(state, shown, now), { replay }];
  }
  if (now - state.shot.since < ms.idleShot) return [state];
  const next = race && !race.isToBegin ? worthALook(cars, state, now) : nextOnTrack(race ? cars.slice(0, frontRows) : cars, state.shot.car);
  return next && next.id !== state.shot.car ? follow(next.id) : [state];
}

function replayDue(state: DirectorState, { replay_window: buffer }: Field["camera"], now: number) {
  if (!buffer || now - state.lastImportantAt < ms.quietBeforeReplay || now - state.lastReplayAt < ms.betweenReplays) return;
  const inBuffer = state.worthAReplay.filter(({ time_ms }) => time_ms - ms.replayBefore >= buffer.lower && time_ms + ms.replayAfter <= buffer.upper);
  return inBuffer.find((event) => priority(event) === "high") ?? inBuffer[0];
}

// Who is home is neither on the track nor in the pits. Nobody waits for one who stands or has pitted.
const isRacing = ({ id, pit, stopped }: TimingTowerEntry) => id >= 0 && pit === 0 && !stopped;
const stillOutOfPodium = (cars: TimingTowerEntry[]) => cars.filter((car) => car.position <= 3 && isRacing(car));

// On his last tenth. Until the winner is home, nobody else finishes; then a third who is laps down may come before the second.
function nextFinisher(podium: TimingTowerEntry[]) {
  const candidates = podium[0]?.position === 1 ? podium.slice(0, 1) : podium;
  return candidates.find(({ lap_distance }) => lap_distance > 0.9);
}

// Of a race when nothing happens: who is close to the car ahead, near the front before all others, and now and then the
// leader. Behind the flag he is the winner. Less is better, in ms.
function worthALook(cars: TimingTowerEntry[], { shot, shownAt }: DirectorState, now: number) {
  const isHome = ({ id, pit }: TimingTowerEntry) => id >= 0 && pit == null;
  const price = (car: TimingTowerEntry) => {
    const ahead = cars.find(({ position }) => position === car.position - 1);
    const gap = ahead && isRacing(ahead) ? Math.min(car.gap_ms ?? ms.noFight, ms.noFight) : ms.noFight;
    const isHot = gap < ms.anyMoment; // shown for longer, and again sooner
    const unseenFor = now - (shownAt.get(car.id) ?? -Infinity);
    const boredom = car.id === shot.car ? (isHot ? (now - shot.since) / 100 : 3000) : Math.max(ms.forgets - unseenFor, 0) / (isHot ? 120 : 30);
    return gap + 100 * car.position + boredom - (car.position === 1 ? 1000 : 0);
  };
  const racing = cars.filter((car) => isRacing(car) || (car.position === 1 && isHome(car)));
  const all = cars.some(isRacing) ? racing : cars.filter(isHome);
  return all.map((car) => [price(car), car] as const).sort(([a], [b]) => a - b)[0]?.[1];
}

// Below 0: he has left.
function nextOnTrack(cars: TimingTowerEntry[], after: number | undefined) {
  const from = cars.findIndex(({ id }) => id === after) + 1;
  return [...cars.slice(from), ...cars.slice(0, from)].find((car) => car.id >= 0 && !car.pit && !car.stopped);
}
