import { render } from "@testing-library/svelte";
import { flushSync, tick } from "svelte";
import { afterEach, beforeAll, expect, test, vi } from "vitest";

import german from "../../../assets/texts/pages/de.json";
import type { OverlayLook, TimingTowerEntry } from "../bridge/contract";
import { catalogue } from "../bridge/overlays";
import { load, type OverlayKey } from "./all";
import { rowsThatFit } from "./field";
import Frame from "./Frame.svelte";
import Instrument from "./Instrument.svelte";
import { type Feeds, gearInUse, makeKit, signed, steady } from "./kit";
import { Outline } from "./outline";
import { pitOrder } from "./rules";
import { samplesIn } from "./samples";
import type { Source } from "./source";

const keys = Object.keys(catalogue) as OverlayKey[];
const texts: Record<string, string> = german;
const samples = samplesIn((key) => texts[key]);
const kitIn = (units: "metric" | "imperial") => makeKit((key) => texts[key] ?? expect.fail(`no text ${key}`), "de", units);
const kit = kitIn("metric");
const changed = (change: (key: string, value: unknown) => unknown): Feeds => JSON.parse(JSON.stringify(samples), change);
const settled = () => vi.dynamicImportSettled().then(tick);

beforeAll(async () => {
  HTMLCanvasElement.prototype.getContext = () => null;
  await Promise.all(keys.map(load));
}, 120_000);
afterEach(() => void vi.useRealTimers());

async function drawn(key: OverlayKey, feeds: Feeds, its = kit) {
  const { width, height } = catalogue[key];
  const { container } = render(Instrument, { key, feeds, kit: its, width, height, transparent: true });
  await settled();
  return container.querySelector(".instrument")!;
}

// The last two come from the frame itself.
const sentTo = (key: OverlayKey): string[] => [...catalogue[key].feeds, "briefing", "race_control"];

test.each(keys)("%s reads only what its window gets", async (key) => {
  const unsent = new Set<string>();
  const watched = new Proxy(samples, {
    get(feeds, name: keyof Feeds) {
      if (name in feeds && !sentTo(key).includes(name)) unsent.add(name);
      return feeds[name];
    },
  });
  await drawn(key, watched);
  expect([...unsent], "missing in its row of src/overlays/catalogue.cpp").toEqual([]);
});

test.each(keys)("%s draws nothing without data, and takes names as text", async (key) => {
  expect(texts, "a title in assets/texts/pages/").toHaveProperty([`overlay.title.${key}`]);
  expect((await drawn(key, {})).children).toHaveLength(0);

  const markup = "<img src=x onerror=alert(1)>";
  const overlay = await drawn(key, changed((field, value) => (/^(name|driver1|driver_name)$/.test(field) ? markup : value)));
  expect(overlay.children.length, "what it draws of samples.ts").toBeGreaterThan(0);
  expect(overlay.querySelector("img")).toBeNull();
  if (key === "standings") expect(overlay.textContent).toContain(markup);

  // What is no number comes as null.
  const broken = await drawn(key, changed((_, value) => (typeof value === "number" && !Number.isInteger(value) ? null : value)));
  expect(broken.innerHTML).not.toMatch(/NaN|null|undefined/);
});

test("a frame follows the units, waits for the layout, fades and forgets", async () => {
  let to!: Parameters<Source["listen"]>[0];
  const source = { listen: async (hear) => void (to = hear), texts: async (_) => texts } as Source;
  const { container } = render(Frame, { key: "speedometer", source });
  const look = { language: "de", units: "metric", layout_ready: true, positioning: false } as OverlayLook;
  const drive = () => to.feeds({ speedometer: { ...samples.speedometer!, speed: 100 } });
  async function after(told: () => void) {
    told();
    await settled();
    return container.textContent!.trim();
  }

  expect(await after(() => (to.look({ ...look, layout_ready: false }), drive()))).toBe("");
  expect(await after(() => to.look(look))).toContain("100 km/h");
  expect(await after(() => to.look({ ...look, units: "imperial" }))).toContain("62 mph");
  expect(await after(to.newSession)).toBe("");

  vi.useFakeTimers();
  drive();
  vi.advanceTimersByTime(3000);
  flushSync();
  expect(container.querySelector("main")!.style.opacity).toBe("0");
});

test("a short layout is not briefed with the facts of the whole circuit", async () => {
  let to!: Parameters<Source["listen"]>[0];
  const source = { listen: async (hear) => void (to = hear), texts: async (_) => texts, briefing: async (_) => samples.briefing } as Source;
  const { container } = render(Frame, { key: "track_briefing", source });
  to.look({ language: "de", layout_ready: true } as OverlayLook);
  for (const [lap_length, isShown] of [[null, true], [6930, true], [4910, false], [7004, true]] as const) {
    to.feeds({ timing_tower: { ...samples.timing_tower!, track_name: "Spa", lap_length } });
    await settled();
    expect(container.textContent!.includes("Stavelot"), `${lap_length}`).toBe(isShown);
  }
});

test("a window hears whether its overlay draws anything", async () => {
  let to!: Parameters<Source["listen"]>[0];
  const told: boolean[] = [];
  const source = { listen: async (hear) => void (to = hear), texts: async (_) => texts, draws: (anything) => void told.push(anything) } as Source;
  render(Frame, { key: "steering_smoothness", source });
  to.look({ language: "de", layout_ready: true } as OverlayLook);
  for (const rate of [null, 1.2, 1.3, null]) {
    to.feeds({ steering_smoothness: { ...samples.steering_smoothness!, rate } });
    await settled();
  }
  expect(told).toEqual([false, true, false]);
});

test("the penalty overlay asks race control by itself, and a new session does not end its card", async () => {
  let to!: Parameters<Source["listen"]>[0];
  const penalties = [{ id: "1", race_number: "82", label_long: "Drive-through penalty" }];
  const raceControl = async (since: number) => ({ penalties: since ? penalties : [], server_ts_ms: 9000, vsc: { active: false } });
  const source = { listen: async (hear) => void (to = hear), texts: async (_) => texts, raceControl } as Source;
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "performance"] });
  const { container } = render(Frame, { key: "penalty_announcement", source });
  to.look({ language: "de", layout_ready: true } as OverlayLook);
  await settled();
  vi.advanceTimersByTime(2500);
  await expect.poll(() => container.textContent, { timeout: 20_000 }).toContain("Drive-through penalty");
  to.newSession();
  await settled();
  await expect.poll(() => container.textContent, { timeout: 20_000 }).toContain("Drive-through penalty");
}, 60_000);

test("a tower that is too short keeps the top three and the own car", () => {
  const cars = Array.from({ length: 30 }, (_, index) => ({ position: index + 1, focused: index === 19 }) as TimingTowerEntry);
  expect(rowsThatFit(cars, 6).map((car) => car.position)).toEqual([1, 2, 3, 19, 20, 21]);
});

test.each([
  [{ stop_kind: 0, litres_short: 0.3, save_per_lap: 0.03, asks_to_save: false }, "Sprit reicht bis ins Ziel", "gain"],
  [{ stop_kind: 0, litres_short: 0.2, save_per_lap: 0.004 }, "Spar 0,01 L pro Runde", "warning"],
  [{ stop_kind: 0, feasibility: "marginal", litres_short: 2.4, save_per_lap: 0.04 }, "Spar 0,04 L pro Runde", "warning"],
  [{ stop_kind: 0, litres_short: 0.4, save_per_lap: 0.2 }, "Spar 0,20 L pro Runde", "warning"],
  [{ stop_kind: 0, feasibility: "marginal", litres_short: 2, save_per_lap: 0.4 }, "Spar 0,40 L pro Runde", "warning"],
  [{ stop_kind: 0, feasibility: "critical", litres_short: 4, save_per_lap: 0.9 }, "Spar 0,90 L pro Runde", "loss"],
  [{ feasibility: "impossible", save_per_lap: 0, litres_to_add: 0, stop_lap: 18 }, "Box in Runde 18", "ink"],
  [{ energy_to_set: 0.342, stop_lap: 9 }, "Box in Runde 9, Energie 35 %", "ink"],
  [{ stop_kind: 2 }, undefined, undefined],
])("the order for %o", (plan, words, colour) => {
  const order = pitOrder({ ...samples.pit_strategy!, ...plan }, kit);
  expect([order?.words, order?.colour]).toEqual([words, colour && `var(--${colour})`]);
});

test.each([
  ["fuel", { laps_left: 1.5 }, "loss"],
  ["fuel", { laps_left: 1.5, is_enough: true }, ""],
  ["stint", { stint_left_ms: 200_000 }, "warning"],
  ["stint", { stint_left_ms: 200_000, is_last: true }, "ink"],
] as const)("what lasts to the flag is no alarm: %s %o", async (key, change, colour) => {
  const overlay = await drawn(key, { [key]: { ...samples[key]!, litres: null, ...change } });
  expect(/--(loss|warning|ink)\)/.exec(overlay.innerHTML)?.[1] ?? "").toBe(colour);
});

test("in a race over many stops those are counted, not its litres", async () => {
  const fuel = { ...samples.fuel!, litres: 88, needed: 1420.7, stints_short: 11.4 };
  const { textContent } = await drawn("fuel", { fuel });
  expect(textContent).toContain("12 Stopps");
  expect(textContent).not.toContain("−");
});

test.each([
  ["metric", 0.17, "−0,2 L"],
  ["imperial", 0.17, ""],
  ["imperial", 0.4, "−0,1 gal"],
] as const)("fuel is short only where the figure says so: %s, %f L", async (units, missing, shown) => {
  const fuel = { ...samples.fuel!, litres: 10, needed: 10 + missing };
  const { textContent } = await drawn("fuel", { fuel }, kitIn(units));
  expect(/−[\d,]+ (L|gal)/.exec(textContent!)?.[0] ?? "").toBe(shown);
});

test("until its laps are known, a tank without litres is a share", async () => {
  const fuel = { ...samples.fuel!, litres: null, needed: null, per_lap: 0, laps_left: 0, share: 0.934 };
  expect((await drawn("fuel", { fuel })).textContent).toContain("93%");
});

test("who brakes at the very point is neither early nor late", async () => {
  let to!: Parameters<Source["listen"]>[0];
  const source = { listen: async (hear) => void (to = hear), texts: async (_) => texts } as Source;
  const { container } = render(Frame, { key: "brake_point_marker", source });
  to.look({ language: "de", units: "metric", layout_ready: true } as OverlayLook);
  const shown: string[] = [];
  for (const last_offset_m of [null, 6.2, 0.4]) {
    to.feeds({ brake_point_marker: { distance_m: 900, last_offset_m } });
    await settled();
    shown.push(container.textContent!.trim());
  }
  expect(shown).toEqual(["", "6 m zu spät", "0 m"]);
});

test("the lap behind the flag is none of the race", async () => {
  const overlay = await drawn("endurance_timer", { endurance_timer: { ...samples.endurance_timer!, lap_number: 5, total_laps: 4 } });
  expect(overlay.textContent).toContain("4 / 4");
});

test.each([
  ["00:14:13", "14:13 Runde 3 / 6"],
  ["00:00:00", "Runde 3 / 6"], // by laps alone
])("the endurance timer tells how long the race still goes: %s", async (remaining, shown) => {
  const endurance_timer = { elapsed: "00:11:10", remaining, lap_number: 3, total_laps: 6 };
  expect((await drawn("endurance_timer", { endurance_timer })).textContent!.trim()).toBe(shown);
});

test.each([
  [{ class_position: null }, "P5 / 22 1.8 0.7"],
  [{}, "P4 GT3 P5 / 22 1.8 0.7"],
  [{ on_best_laps: true, class_position: null }, "P5 / 22 P4 +1.80 P6 −0.70"],
])("places and gaps in the driver bar: %o", async (change, shown) => {
  const overlay = await drawn("driver_bar", { driver_bar: { ...samples.driver_bar!, ...change } });
  const words = [...overlay.querySelectorAll("b, small")].map((word) => word.textContent);
  expect(words.join(" ")).toContain(shown);
});

test.each([
  [10, ["", "+1.3", "+2.1"]],
  [4, ["", "+1.840", "+3.680"]],
])("gaps in the timing tower are to the car in front in a race, else to the best lap: %d", async (session_type, gaps) => {
  const overlay = await drawn("driver_tower", { timing_tower: { ...samples.timing_tower!, session_type } });
  expect([...overlay.querySelectorAll(".gap")].slice(0, 3).map((gap) => gap.textContent)).toEqual(gaps);
});

test("whole laps to the car in front stand for the time", async () => {
  const entries = samples.timing_tower!.entries.map((car, index) => ({ ...car, laps_to_front: index === 2 ? 18 : null }));
  const overlay = await drawn("driver_tower", { timing_tower: { ...samples.timing_tower!, entries } });
  expect([...overlay.querySelectorAll(".gap")].slice(1, 3).map((gap) => gap.textContent)).toEqual(["+1.3", kit.say("laps_down", { laps: 18 })]);
});

test.each([
  [1, "ink"],
  [0.14, "loss"],
])("a wheel is red where it spins on the game's own scale: %d", async (slip_limit, colour) => {
  const overlay = await drawn("wheel_slip", { wheel_slip: [0.03, 0.03, 0.03, 0.121], slip_limit });
  expect(overlay.querySelector("g:last-of-type rect:last-of-type")!.getAttribute("fill")).toBe(`var(--${colour})`);
});

test.each([
  [false, ["0.0", "", "−1.3", "−12.3"]],
  [true, ["+0.042", "", "−1.288", "−12.3"]],
])("gaps to the driver tell thousandths where best laps decide: %o", async (on_best_laps, gaps) => {
  const rows = [0.042, 0, -1.288, -12.34].map((gap_to_player, index) => ({ ...samples.standings!.rows[index]!, gap_to_player, focused: index === 1 }));
  const overlay = await drawn("standings", { standings: { rows, on_best_laps } });
  expect([...overlay.querySelectorAll(".gap")].map((gap) => gap.textContent)).toEqual(gaps);
});

test.each([
  [0, []], // the last sector is the news
  [1, ["S2", "S3"]],
  [2, ["S3"]],
])("sectors of the last lap fade beside those of this one: %d", async (current, faded) => {
  const overlay = await drawn("sector_comparison", { sector_comparison: { ...samples.sector_comparison!, current } });
  expect([...overlay.querySelectorAll(".old span")].map((name) => name.textContent)).toEqual(faded);
});

test("what rounds to nothing has no sign", () => {
  expect([-0.004, 0.004, -0.006, 0].map((value) => signed(value))).toEqual(["0.00", "0.00", "−0.01", "0.00"]);
});

test("a session whose elapsed time the game does not tell has no bar", async () => {
  const bars = async (elapsed: string) =>
    (await drawn("endurance_timer", { endurance_timer: { ...samples.endurance_timer!, elapsed } })).querySelectorAll("i").length;
  expect([await bars("00:41:10"), await bars("00:00:00")]).toEqual([1, 0]);
});

test("the missing fuel stands still while need and tank fall in turns", () => {
  expect([14, 13.94, 14.02, 13.85, 13.9, 0.05, 0].map(steady(0.1))).toEqual([14, 14, 14, 13.85, 13.85, 0.05, 0]);
});

test("a shift shows no neutral, and a car out of gear does", () => {
  const gear = gearInUse();
  const seen = [[0, 0], [1, 900], [0, 2000], [0, 2100], [2, 2110], [0, 5000], [0, 5240], [0, 5300], [-1, 6000]];
  expect(seen.map(([told, at]) => gear(told!, at))).toEqual([0, 1, 1, 1, 2, 2, 2, 0, -1]);
});

test("the fuel to add is rounded up in gallons too", () => {
  expect(makeKit(() => "", "en-us", "imperial").fuelToAdd(39)).toBe("11 gal");
});

test("the outline is what two cars agree on, and is kept", () => {
  const outline = new Outline("spa");
  const car = (id: number, x: number) => ({ id, x, z: 0, lap_distance: 0.5, stopped: false });
  outline.learn([...Array(6).fill(car(1, 10)), car(2, 80)]);
  expect(outline.points()).toEqual([]);
  outline.learn([car(3, 12)]);
  outline.save();
  const alone = new Outline("spa");
  alone.learn([car(1, 90)]);
  expect(alone.points()).toEqual([{ bin: 500, x: 10, z: 0 }]);
});

test("the outline of another track with the same name is given up", () => {
  const pass = (bin: number, x: number) => [1, 1, 1, 2, 2].map((id) => ({ id, x, z: 0, lap_distance: (bin + 0.5) / 1000, stopped: false }));
  const lap = (x: number, bins = 1000) => Array.from({ length: bins }, (_, bin) => pass(bin, x)).flat();
  const before = new Outline("nordschleife");
  before.learn(lap(0));
  before.save();
  const outline = new Outline("nordschleife");
  outline.learn([...pass(0, 500), ...pass(1, 50)]);
  expect(outline.points()).toHaveLength(1000);
  outline.learn(lap(500, 20));
  outline.learn(lap(500, 30));
  expect(new Set(outline.points().map(({ x }) => x))).toEqual(new Set([500]));
});

test("one car alone draws the outline, until two agree on another", () => {
  const outline = new Outline("monza");
  const car = (id: number, x: number) => ({ id, x, z: 0, lap_distance: 0.5, stopped: false });
  const x = () => outline.points()[0]?.x;
  outline.learn([car(1, 90)]);
  expect(x()).toBe(90);
  outline.learn([car(1, 10), car(1, 11)]);
  expect(x()).toBe(11);
  outline.learn([car(2, 40), car(2, 41), car(2, 42), car(3, 41), car(3, 41)]);
  expect(x()).toBe(41);
});

test.each([
  ["0.6 Sekunden in La Source", "0,6 Sekunden in La Source"],
  ["Deine beste Runde war 1:05.432.", "Deine beste Runde war 1:05.432."],
  ["Noch 13.1 Runden. Es fehlen 2.5.", "Noch 13,1 Runden. Es fehlen 2,5."],
  ["Version 1.10.3", "Version 1.10.3"],
  ["Malmedy : 14 km/h moins vite.", "Malmedy\u00a0: 14 km/h moins vite."],
])("the coach's words are shown as the page writes figures: %s", (said, shown) => expect(kit.prose(said)).toBe(shown));
