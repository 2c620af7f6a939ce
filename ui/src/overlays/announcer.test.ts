import { expect, test } from "vitest";

import type { PenaltyEvent, RaceEvent } from "../bridge/contract";
import { Announcer, RoomLog, withdrawalOf } from "./announcer";
import { raceNumberOf } from "./field";
import { samplesIn } from "./samples";

const given = (id: string, ts_ms: number, command = "drive_through", race_number = "8") =>
  ({ id, ts_ms, command, race_number, label_long: id, reason: "" }) as PenaltyEvent;

test("of the room's first real answer only the last cards are news, and nothing is news twice", () => {
  const room = new RoomLog();
  expect(room.take({ penalties: [], server_ts_ms: 0 })).toEqual([]); // sharing is off, or the service is away
  expect(room.take({ penalties: [given("start", 2, "vsc_start"), given("end", 1, "vsc_end"), given("old", 3)], server_ts_ms: 60_000 })).toEqual([]);
  expect([room.safetyCar, room.since]).toEqual([true, 58_000]);
  const news = room.take({ penalties: [given("old", 3), given("new", 60_500), given("over", 60_600, "vsc_end")], server_ts_ms: 62_000 });
  expect([news, room.safetyCar, room.penalties.length]).toEqual([[given("new", 60_500)], false, 2]);
});

test("a page that is loaded anew goes on with the cards that were up or to come", () => {
  const penalties = [10, 60, 65, 70].map((second) => given(`at ${second}`, second * 1000, "drive_through", `${second}`));
  const news = new RoomLog().take({ penalties, server_ts_ms: 90_000 });
  expect(news.map(({ id }) => id)).toEqual(["at 65", "at 70"]);

  const announcer = new Announcer();
  announcer.hearStewards([given("first", 1)]);
  expect(announcer.cardAt(0)).toBeNull();
  announcer.hearGame({ timing_tower: samplesIn(String).timing_tower }, 100);
  expect(announcer.cardAt(100)?.driver_name).toBe("Lena Hartmann");
});

test("the cards of a race end with it, also on a page that is loaded before the next one", () => {
  const tower = samplesIn(String).timing_tower!;
  const toBegin = { timing_tower: { ...tower, session_type: 10, session_phase: 3 } };
  const stayed = new Announcer();
  stayed.hearGame({ timing_tower: tower }, 0);
  stayed.hearStewards([given("up", 1), given("to come", 2)], 3);
  expect(stayed.cardAt(0)?.penalty).toBe("up");
  stayed.newSession();
  stayed.hearGame(toBegin, 100);
  expect(stayed.cardAt(100)).toBeNull();

  const loaded = new Announcer();
  loaded.hearGame(toBegin, 0);
  loaded.hearStewards([given("old", 1), given("new", 99_000)], 100_000);
  expect(loaded.cardAt(0)?.penalty).toBe("new");
});

test("one penalty that two stewards give at once is one, and two from one steward are two", () => {
  const room = new RoomLog();
  const penalties = [given("dt-100-anna", 100), given("dt-145-ben", 145), given("dt-9000-anna", 9000), given("dt-40000-ben", 40_000)];
  const cases = [...penalties, given("dt-150-ben", 150, "time_5"), given("dt-160-ben", 160, "drive_through", "9")];
  room.take({ penalties: cases, server_ts_ms: 41_000 });
  expect(room.take({ penalties: [penalties[1]!], server_ts_ms: 42_000 })).toEqual([]);
  expect(room.penalties.map(({ ts_ms }) => ts_ms)).toEqual([100, 150, 160, 9000, 40_000]);
});

test("a penalty that is withdrawn is gone, and may be given again", () => {
  const room = new RoomLog();
  const takesBack = (event: PenaltyEvent, ts_ms: number) => ({ ...event, id: withdrawalOf(event.id), command: "warning", ts_ms });
  const standing = () => room.penalties.map(({ id }) => id);
  const [slip, again, other] = [given("dsq-1-anna", 1000), given("dsq-2-anna", 9000), given("dt-3-anna", 2000, "time_5")];
  room.take({ penalties: [slip, other], server_ts_ms: 3000 });
  const withdrawn = takesBack(slip, 4000);
  expect(room.take({ penalties: [withdrawn], server_ts_ms: 5000 })).toEqual([withdrawn]);
  expect(standing()).toEqual([other.id]);
  expect(room.take({ penalties: [slip, withdrawn, again], server_ts_ms: 9000 })).toEqual([again]);
  expect(standing()).toEqual([other.id, again.id]);
  expect(new RoomLog().take({ penalties: [slip, withdrawn], server_ts_ms: 5000 })).toEqual([withdrawn]);
});

test("of a penalty that two stewards gave at once the other's still stands when one is withdrawn", () => {
  const room = new RoomLog();
  const [anna, ben] = [given("dt-100-anna", 100), given("dt-145-ben", 145)];
  room.take({ penalties: [anna, ben], server_ts_ms: 1000 });
  room.take({ penalties: [{ ...anna, id: withdrawalOf(anna.id), command: "warning", ts_ms: 2000 }], server_ts_ms: 3000 });
  expect(room.penalties).toEqual([ben]);
});

test("a safety car outlasts a failed poll, but not its room", () => {
  const room = new RoomLog();
  room.take({ penalties: [given("start", 1, "vsc_start")], server_ts_ms: 9000 });
  expect([1, 2, 3, 4].map(() => (room.take({}), room.safetyCar))).toEqual([true, true, true, false]);
});

test("a card names nobody where several cars have the number, or none", () => {
  const timing_tower = samplesIn(String).timing_tower!;
  const [first, second] = timing_tower.entries;
  const entries = [{ ...first!, car_number: "2" }, { ...second!, car_number: "2" }, { ...second!, car_number: null }];
  const announcer = new Announcer();
  announcer.hearGame({ timing_tower: { ...timing_tower, entries } }, 0);
  announcer.hearStewards([given("first", 1, "drive_through", "2"), given("second", 2, "drive_through", "")]);
  expect([0, 21_000].map((now) => announcer.cardAt(now)?.driver_name)).toEqual(["", ""]);
});

test("a card names a driver whose game tells no numbers, or gives his to another car, too", () => {
  const timing_tower = samplesIn(String).timing_tower!;
  const entries = [null, "2", "2"].map((car_number, id) => ({ ...timing_tower.entries[0]!, id, car_number, name: `Driver ${id}` }));
  const announcer = new Announcer();
  announcer.hearGame({ timing_tower: { ...timing_tower, entries } }, 0);
  announcer.hearStewards([...entries.map((car) => raceNumberOf(car, entries)), "Who has left"].map((whom) => given(whom, 1, "time_5", whom)));
  expect([0, 21_000, 42_000, 63_000].map((now) => announcer.cardAt(now))).toMatchObject([
    { car_number: "", driver_name: "Driver 0" },
    { car_number: "2", driver_name: "Driver 1" },
    { car_number: "2", driver_name: "Driver 2" },
    { car_number: "", driver_name: "Who has left" },
  ]);
});

test("a card has the number of a driver who shares his name once", () => {
  const timing_tower = samplesIn(String).timing_tower!;
  const entries = ["13", "130"].map((car_number, id) => ({ ...timing_tower.entries[0]!, id, car_number, name: `Chloé Castelli #${car_number}` }));
  const announcer = new Announcer();
  announcer.hearGame({ timing_tower: { ...timing_tower, entries } }, 0);
  announcer.hearStewards([given("first", 1, "drive_through", "13")]);
  expect(announcer.cardAt(0)).toMatchObject({ car_number: "13", driver_name: "Chloé Castelli" });
});

test("cards come one at a time, and an echo gets none", () => {
  const announcer = new Announcer();
  const race_events: RaceEvent[] = [];
  function gameGives(car_index: number, detail: string, now: number) {
    race_events.unshift({ event_type: "penalty", timestamp: `${now}`, car_index, detail } as RaceEvent);
    announcer.hearGame({ timing_tower: samplesIn(String).timing_tower, race_events }, now);
  }
  const cardsAt = (...times: number[]) => times.map((now) => announcer.cardAt(now)?.penalty);

  gameGives(2, "before the page was opened", 0);
  announcer.hearStewards([given("first", 1), given("second", 2, "time_5", "45")]);
  expect(announcer.cardAt(0)).toMatchObject({ penalty: "first", driver_name: "Lena Hartmann" });
  gameGives(1, "echo of one that waits", 1000);
  expect(cardsAt(19_999, 20_000, 20_320)).toEqual(["first", undefined, "second"]);
  gameGives(0, "echo", 24_999);
  gameGives(0, "the game's own", 25_000);
  gameGives(0, "the game's own", 25_500);
  gameGives(0, "a second one", 26_000);
  expect(cardsAt(41_000, 62_000, 83_000)).toEqual(["the game's own", "a second one", undefined]);
});
