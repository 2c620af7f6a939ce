import { prose } from "../parts/prose";
import type { DisplayUnits, OverlayBroadcastData, TrackBriefing } from "../bridge/contract";
import type { TextKey } from "../state/texts.svelte";

export interface Penalty {
  car_number: string;
  driver_name: string;
  penalty: string;
  reason: string;
}

// What the builder sends, and what the frame asks for beside it.
export type Feeds = Partial<OverlayBroadcastData> & {
  track?: string; // while there is no field that names it
  briefing?: TrackBriefing | null; // null: there is none for this track
  race_control?: { penalty: Penalty | null; safety_car: boolean } | null;
};

// All that an overlay gets. `data` is its first feed: without it the overlay is not drawn.
export interface Shown<Name extends keyof Feeds> {
  data: NonNullable<Feeds[Name]>;
  feeds: Feeds;
  kit: Kit;
  width: number; // of its place, at scale 1
  height: number;
}

type Value = number | null | undefined; // what is no number comes as null
export const within = (value: Value, from = 0, to = 1) => Math.min(Math.max(value || 0, from), to);
export const gainOrLoss = (lost: Value) => (!lost ? "var(--ink)" : lost < 0 ? "var(--gain)" : "var(--loss)");
export const gearText = (gear: number) => (gear < 0 ? "R" : gear === 0 ? "N" : String(gear));
export const medal = (position: number) => ["#ffd700", "#c9ced6", "#d9914f"][position - 1] ?? "var(--ink)";

// Of a name in a lower third: a long one is smaller, so that its end is not cut off.
export const nameSize = (name: string, usual: number, letters: number) => `${usual * within(letters / name.length, 0.6)}px`;

const two = (value: number) => String(Math.floor(value)).padStart(2, "0");

// 3725000 -> "1:02:05"
export function clock(ms: number): string {
  const s = Math.max(ms, 0) / 1000;
  return s < 3600 ? `${Math.floor(s / 60)}:${two(s % 60)}` : `${Math.floor(s / 3600)}:${two((s / 60) % 60)}:${two(s % 60)}`;
}
export const lapTime = (ms: Value) => (ms ? `${Math.floor(ms / 60000)}:${((ms % 60000) / 1000).toFixed(3).padStart(6, "0")}` : "");
export function signed(value: Value, decimals = 2): string {
  if (value == null) return "";
  const figure = Math.abs(value).toFixed(decimals);
  return Number(figure) ? `${value < 0 ? "−" : "+"}${figure}` : figure; // "−0.00" is nothing
}

// Keeps a figure until it is so far off: what the throttle and the clock move in turns would flicker.
export function steady(off: number) {
  let shown = 0;
  return (now: number) => (shown = now !== 0 && Math.abs(now - shown) < off ? shown : now);
}

// On its way from one gear to the next a gearbox is in none for up to a tenth of a second: an "N" would flash at each shift.
export function gearInUse() {
  let last = 0, leftAt: number | undefined;
  return (gear: number, now = performance.now()) => {
    if (gear !== 0) [last, leftAt] = [gear, undefined];
    else if (now - (leftAt ??= now) > 250) last = 0;
    return last;
  };
}

// The texts "overlay.<word>"
type WordOf<Key> = Key extends `overlay.${infer Name}` ? Name : never;
export type Word = WordOf<TextKey>;

// Words and units. Values come metric; one that is not known is left out.
export type Kit = ReturnType<typeof makeKit>;
export function makeKit(find: (key: string) => string | undefined, language: string, units: DisplayUnits, badge?: (maker: string) => string) {
  const imperial = units === "imperial";
  const formats = [0, 1, 2].map((digits) =>
    new Intl.NumberFormat(language, { minimumFractionDigits: digits, maximumFractionDigits: digits, useGrouping: false }));
  const number = (value: Value, decimals = 0) => (value == null ? "" : formats[decimals]!.format(value));
  const converted = (value: Value, factor: number, decimals = 0, offset = 0) =>
    number(value != null && imperial ? value * factor + offset : value, decimals);
  return {
    say: (key: Word, values: Record<string, string | number> = {}) =>
      (find(`overlay.${key}`) ?? "").replace(/\{(\w+)\}/g, (gap, name) => String(values[name] ?? gap)),
    number,
    prose: (words: string) => prose(words, language),
    badge, // the address of a picture, where there are any
    speed: (kmh: Value) => converted(kmh, 1 / 1.609344),
    speedUnit: imperial ? "mph" : "km/h",
    degrees: (celsius: Value) => (celsius == null ? "" : `${converted(celsius, 1.8, 0, 32)}°`),
    fuel: (litres: Value, decimals = 1) => (litres == null ? "" : `${converted(litres, 1 / 3.785, decimals)} ${imperial ? "gal" : "L"}`),
    fuelToAdd: (litres: number) => `${number(Math.ceil(imperial ? litres / 3.785 : litres))} ${imperial ? "gal" : "L"}`, // never too little
    fuelToSave: (litres: number) => `${number(Math.max(imperial ? litres / 3.785 : litres, 0.01), 2)} ${imperial ? "gal" : "L"}`, // never nothing
    metres: (metres: number) => `${converted(metres, 1.0936)} ${imperial ? "yd" : "m"}`,
    kilometres: (km: number) => `${converted(km, 1 / 1.609344, 2)} ${imperial ? "mi" : "km"}`,
  };
}
