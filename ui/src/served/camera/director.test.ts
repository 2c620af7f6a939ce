import { expect, test } from "vitest";

import type { BroadcastEvent, BroadcastEventType, TimingTowerEntry } from "../../bridge/contract";
import { type Cut, direct, duringReplay, type Field, raceOf, startDirector } from "./director";
import { manualReplay, withNews } from "./events";

const cars = [-2, 0, 1, 2, 3].map((id) => ({ id, pit: Number(id === 1) }) as TimingTowerEntry);
const event = (event_type: BroadcastEventType, second: number, car_index: number) => ({ event_type, time_ms: second * 1000, car_index }) as BroadcastEvent;

// Every cut with its second. The game keeps listing what has happened, and plays a replay for as long as was asked. Others
// may ask for one, too, or for a car.
function broadcast(happenings: BroadcastEvent[], [from, to]: [number, number], bufferFrom = 0, field = (_: number): Omit<Field, "camera"> => ({ cars }),
  others: { replay?: number; watch?: [second: number, car: number] } = {}) {
  const cuts: [number, Cut][] = [];
  const listed = (now: number) => withNews([], happenings.filter(({ time_ms }) => time_ms <= now));
  let [state, replayEnd, shown] = [startDirector(listed(from * 1000), from * 1000), 0, -1];
  for (let now = from * 1000; now <= to * 1000; now += 1000) {
    if (others.replay === now / 1000) replayEnd = now + 15_000;
    if (others.watch?.[0] === now / 1000) shown = others.watch[1];
    const camera = { is_replay_playing: now < replayEnd, replay_window: { lower: bufferFrom * 1000, upper: now }, focused_car_index: shown };
    const [next, cut] = direct(state, { ...field(now / 1000), camera }, listed(now), now);
    state = next;
    if (cut) cuts.push([now / 1000, cut]);
    if (cut && "replay" in cut) replayEnd = now + cut.replay.duration_ms;
    if (cut && "follow" in cut) shown = cut.follow;
  }
  return cuts;
}
const replays = (...given: Parameters<typeof broadcast>) => broadcast(...given).filter(([, cut]) => "replay" in cut);

test("with nothing new it goes down the field, past who has left and the cars in the pits", () => {
  expect(broadcast([event("Accident", 90, 3)], [100, 145])).toEqual([0, 2, 3, 0].map((follow, n) => [100 + 15 * n, { follow }]));
});

test("an incident cuts into any shot but that of another; a fight does not", () => {
  const happenings = [event("Battle", 101, 2), event("Accident", 102, 3), event("Penalty", 104, 0), event("Battle", 109, 2), event("GreenFlag", 115, -1)];
  expect(broadcast(happenings, [100, 115])).toEqual([[100, { follow: 0 }], [102, { follow: 3 }], [109, { follow: 2 }]]);
});

test("a replay waits for 12 quiet seconds and a minute since the last, and must lie in the buffer", () => {
  const happenings = [event("Accident", 105, 3), event("Overtake", 111, 2), event("Overtake", 140, 0)];
  expect(replays(happenings, [100, 200])).toEqual([
    [123, { replay: { start_session_time: 94_000, duration_ms: 15_000, event_time_ms: 105_000, initial_car_index: 3 } }],
    [183, { replay: { start_session_time: 129_000, duration_ms: 15_000, event_time_ms: 140_000, initial_car_index: 0 } }],
  ]);
  expect(replays(happenings, [100, 139], 101)).toEqual([]);
  expect(broadcast([...happenings, event("Accident", 125, 0)], [100, 136]).at(-1)![0]).toBe(123);
});

test("what somebody else has replayed is not replayed again, but what happened meanwhile is", () => {
  const crash = event("Accident", 105, 3);
  expect(replays([crash], [100, 200], 0, undefined, { replay: 110 })).toEqual([]);
  expect(replays([crash, event("Accident", 115, 2)], [100, 200], 0, undefined, { replay: 110 })).toMatchObject([[170, { replay: { initial_car_index: 2 } }]]);
});

// Of a race whose time is up at 100 s. They come home at these seconds; one of them stands before the line.
const finish = (sessionType: number, homes = [130, 135, 150, 160, 170], standing = 1) => (now: number) => {
  const entries = homes.map((home, id) => ({
    id, position: id + 1, pit: now < home || id === standing ? 0 : null, stopped: id === standing, lap_distance: (200 + now - home) % 100 / 100,
  }) as TimingTowerEntry);
  const feeds = { timing_tower: { session_type: sessionType, session_phase: now < 100 ? 5 : 6 }, race_progress: { remaining_ms: Math.max(100 - now, 0) * 1000 } };
  return { race: raceOf(feeds as never), cars: entries };
};

test("the first three come home in the picture, and no replay runs over the finish", () => {
  const happenings = [event("Overtake", 75, 4), event("Battle", 124, 4), event("Accident", 145, 3)];
  const cuts = broadcast(happenings, [70, 165], 0, finish(10));
  const shownAt = (time: number) => cuts.filter(([second]) => second <= time).at(-1)![1];
  expect([121, 129, 141, 149].map(shownAt)).toEqual([0, 0, 2, 2].map((follow) => ({ follow })));
  expect(replays(happenings, [70, 220], 0, finish(10))).toEqual([]);
  expect(broadcast(happenings, [70, 165], 0, finish(4))).not.toContainEqual([121, { follow: 0 }]); // in qualifying
});

test("a third who is a lap down comes home in the picture before the second, and not before the winner", () => {
  const cuts = broadcast([], [95, 224], 0, finish(10, [130, 225, 210], -1));
  const shownAt = (time: number) => cuts.filter(([second]) => second <= time).at(-1)![1];
  expect([109, 129, 209, 224].map(shownAt)).toEqual([0, 0, 2, 1].map((follow) => ({ follow })));
});

test("the winner comes home in the picture, although a steward has just watched another car", () => {
  expect(broadcast([], [95, 129], 0, finish(10), { watch: [125, 4] }).at(-1)).toEqual([125, { follow: 0 }]);
});

// Twenty cars that start at 100 s. They drive 2 s apart, but the sixth is on the tail of the fifth.
const start = (now: number) => {
  const entries = Array.from({ length: 20 }, (_, id) =>
    ({ id, position: id + 1, pit: 0, stopped: false, lap_distance: 0.5, gap_ms: id === 5 ? 200 : id ? 2000 : null }) as TimingTowerEntry);
  return { race: raceOf({ timing_tower: { session_type: 10, session_phase: now < 100 ? 3 : 5 } } as never), cars: entries };
};

test("the front rows are shown before the start, then the leader, then who fights", () => {
  const shown = broadcast([], [0, 300], 0, start).map(([second, cut]) => [second, "follow" in cut ? cut.follow : -1] as const);
  expect(shown.filter(([second]) => second < 100).map(([, car]) => car)).toEqual([0, 1, 2, 3, 4, 5, 0]);
  const inRace = shown.filter(([second]) => second >= 100);
  expect(inRace.slice(0, 2)).toEqual([[100, 0], [115, 5]]);
  const timesOf = (car: number) => inRace.filter(([, each]) => each === car).length;
  expect(timesOf(5)).toBeGreaterThan(2);
  expect(timesOf(0)).toBeGreaterThan(2);
  expect(Math.max(...inRace.map(([, car]) => car))).toBeLessThan(10);
});

test("who may get past at any moment is in the picture for most of the time", () => {
  const fight = (now: number) => {
    const field = start(now);
    const cars = field.cars.map((car) => (car.id === 5 ? { ...car, gap_ms: 90 } : car.id === 1 ? { ...car, gap_ms: 800 } : car));
    return { ...field, cars };
  };
  const shown = broadcast([], [0, 400], 0, fight).map(([second, cut]) => [second, "follow" in cut ? cut.follow : -1] as const);
  const secondsOf = (wanted: number) =>
    shown.reduce((sum, [second, car], i) => sum + (car === wanted && second >= 100 ? (shown[i + 1]?.[0] ?? 400) - second : 0), 0);
  expect(secondsOf(5)).toBeGreaterThan(150);
  expect(secondsOf(0)).toBeGreaterThan(20);
});

test.each(["race", "qualifying"])("who takes the lead of a %s while another shot has its time is shown behind it", (session) => {
  const field = (now: number) => {
    const { race, cars } = start(now);
    const isPassed = now >= 133;
    return { race: session === "race" ? race : undefined, cars: cars.map((car) => (isPassed && car.position < 3 ? { ...car, position: 3 - car.position, gap_ms: car.id ? null : 2000 } : car)) };
  };
  const shown = broadcast([event("Battle", 131, 8), event("Overtake", 133, 1)], [0, 144], 0, field);
  expect(shown.filter(([second]) => second > 130).slice(0, 2)).toEqual([[131, { follow: 8 }], [137, { follow: 1 }]]);
});

test("behind a replay that was started by hand it goes on", () => {
  const started = direct(startDirector([], 0), { cars, camera: { is_replay_playing: false, replay_window: null, focused_car_index: 0 } }, [], 0)[0];
  let state = duringReplay(started, event("Overtake", 90, 3), 1000);
  const cuts = [2, 10, 17].map((second) => {
    const [next, cut] = direct(state, { cars, camera: { is_replay_playing: second < 16, replay_window: null, focused_car_index: 0 } }, [], second * 1000);
    state = next;
    return cut;
  });
  expect(cuts).toEqual([undefined, undefined, { follow: 0 }]);
});

test.each([[30_000, 0, 85_000], [10_000, 0, 92_000], [1000, 0, 100_000], [30_000, 95_000, 95_000]])(
  "a replay of %i ms by hand, with a buffer from %i, starts at %i",
  (duration, lower, start) => expect(manualReplay(event("Overtake", 100, 1), duration, { lower, upper: 2e5 }).start_session_time).toBe(start),
);
