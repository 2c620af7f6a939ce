import { SvelteMap } from "svelte/reactivity";

import { cars, tracks } from "../bridge/names";
import { program } from "../bridge/program";
import { settings } from "../state/settings.svelte";
import { type TextKey, texts } from "../state/texts.svelte";
import { prose as inOwnDecimals } from "./prose";

// A game may tell a name or an id: "Spa" -> "Spa-Francorchamps", "amr_v8_vantage_gt3" -> "Aston Martin V8 Vantage GT3".
// Of one that the program does not know, the words: "ks_porsche_911_gt3" -> "KS Porsche 911 GT3"
export const carName = (id: string, game?: string | null) =>
  game === "lmu" ? modelOf(id) : (cars[id] ?? inWords(id, (word) => word.length < 4 || /\d/.test(word)));
export const trackName = (id: string, layout?: string | null) =>
  (tracks[id.toLowerCase().replaceAll(" ", "_")] ?? inWords(id, () => false)) + (layout ? ` (${layout.replaceAll("_", " ")})` : "");

// What the program calls a corner: "Turn 7", "Variante Ascari (Exit)", "Fagnes Right 1", or as everybody does
export const cornerName = (name: string) =>
  name
    .replace(/^Turn (\d+)$/, (_, turn: string) => texts.say("corner.turn", { turn }))
    .replace(/(?<=[ (])(Left|Right|Entry|Mid|Apex|Exit)(?=\)?$| \d+$)/, (part) => texts.say(`corner.${part}`));

function inWords(id: string, isShort: (word: string) => boolean): string {
  if (id !== id.toLowerCase()) return id;
  const written = (word: string) => (isShort(word) ? word.toUpperCase() : word.charAt(0).toUpperCase() + word.slice(1));
  return id.split("_").map(written).join(" ");
}

// Le Mans Ultimate tells the entry, "Team WRT 2025 #46:LMGT3", or a file, "Porsche_963_2023". The program knows the
// model; until it has answered, and where it knows none, the words stand.
const models = new SvelteMap<string, string>();
const asked = new Set<string>();
function modelOf(entry: string): string {
  if (!asked.has(entry)) {
    asked.add(entry);
    void program.get_lmu_car_name({ car: entry }).then((name) => name && models.set(entry, name), () => {});
  }
  return models.get(entry) ?? entry.replaceAll("_", " ");
}

// Values come in metric units and milliseconds. One that the game does not know comes as null or 0.
export const none = "–";

// Times stand as the games show them, with a dot in every language; only in a sentence they are numbers like others.
// 83205 -> "1:23.205"
export function lapTime(ms: number | null, decimals = 3): string {
  if (ms === null || !(ms > 0)) return none;
  const unit = 10 ** (3 - decimals);
  const cut = Math.floor(Math.round(ms) / unit) * unit;
  const seconds = ((cut % 60000) / 1000).toFixed(decimals).padStart(decimals + 3, "0");
  return `${Math.floor(cut / 60000)}:${seconds}`;
}

// 541 -> "+0.541"
export function gap(ms: number | null): string {
  if (ms === null) return none;
  return `${ms < 0 ? "−" : "+"}${(Math.abs(ms) / 1000).toFixed(3)}`;
}

export function number(value: number, decimals = 0): string {
  const digits = { minimumFractionDigits: decimals, maximumFractionDigits: decimals };
  return new Intl.NumberFormat(texts.language, digits).format(value);
}

// 0.8 -> "80%", in German "80 %"
export function percent(share: number, decimals = 0): string {
  const digits = { style: "percent", minimumFractionDigits: decimals, maximumFractionDigits: decimals } as const;
  return new Intl.NumberFormat(texts.language, digits).format(share);
}

// "63 mm", "2.5°", "17% blanking", in German "17 % …"
export function withUnit(figure: string, unit: string): string {
  const isJoined = unit.startsWith("°") || (unit.startsWith("%") && !/\s/.test(percent(0)));
  return figure + (isJoined ? "" : " ") + unit;
}

export const prose = (words: string) => inOwnDecimals(words, texts.language);

// The figure and its unit
export function fuel(litres: number): [string, string] {
  return settings.units === "imperial" ? [number(litres / 3.785, 1), "gal"] : [number(litres, 1), "L"];
}

// After most of a year, the year says more of a day than its weekday.
export function date(seconds: number, style: Intl.DateTimeFormatOptions): string {
  const isOld = Date.now() / 1000 - seconds > 300 * 86400;
  const shown = isOld && style.day ? { ...style, weekday: undefined, year: "numeric" as const } : style;
  return new Intl.DateTimeFormat(texts.language, shown).format(seconds * 1000);
}

// "Sat, Sep 5, 6:46 PM"
export const moment = (seconds: number) =>
  date(seconds, { weekday: "short", day: "numeric", month: "short", hour: "numeric", minute: "2-digit" });

// The maker's service says a time in a form of its own choice.
export function statedDay(stated: string | null) {
  const ms = Date.parse(stated ?? "");
  return Number.isNaN(ms) ? stated : date(ms / 1000, { dateStyle: "medium" });
}

// Seconds lost, a number like others: 0.31 -> "+0.31", in German "+0,31"
export const signed = (seconds: number) => `${seconds < -0.005 ? "−" : "+"}${number(Math.abs(seconds), 2)}`;

// In the unit that goes with the speeds
export const metresInUnit = () => (settings.units === "imperial" ? 0.9144 : 1);
export const distance = (metres: number) => `${number(metres / metresInUnit())} ${settings.units === "imperial" ? "yd" : "m"}`;
export const speed = (kmh: number) => (settings.units === "imperial" ? kmh / 1.609344 : kmh);
export const speedUnit = () => (settings.units === "imperial" ? "mph" : "km/h");

// "2:17.5" or "137,5" -> 137.5. Nothing for what is no lap time.
export function secondsOf(typed: string): number | undefined {
  const [, minutes, seconds] = /^(?:(\d{1,2}):(?=[0-5]\d))?(\d{1,3}(?:\.\d+)?)$/.exec(typed.trim().replace(",", ".")) ?? [];
  if (minutes && Number(seconds) >= 60) return undefined;
  return Number(minutes ?? 0) * 60 + Number(seconds) || undefined;
}

export function sessionKind(type: number | null): TextKey {
  const [firstQualifyingType, firstRaceType] = [4, 10];
  if (type === null) return "session.unknown";
  return type >= firstRaceType ? "session.race" : type >= firstQualifyingType ? "session.qualifying" : "session.practice";
}
