import { cornerWords } from "../../../bridge/names";
import type { Answer } from "../../../bridge/program";
import { cornerName } from "../../../parts/figures";
import { text, texts } from "../../../state/texts.svelte";

export type Report = Answer<"get_session_report">;
export type Lap = Report["laps"][number];

export const timedLaps = (report: Report) => report.laps.filter((lap) => lap.lap_time > 0);
export const sectorsOf = (lap: Lap) => [lap.sector_1, lap.sector_2, lap.sector_3];
export const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
// What a corner costs a lap. Who spins in it once, or visits the gravel, has lost that time on one lap only.
export function usualLoss(losses: number[]) {
  const accident = 2; // s more than on the others
  const middle = [...losses].sort((a, b) => a - b)[(losses.length - 1) >> 1]!;
  return mean(losses.filter((loss) => loss <= middle + accident));
}
// Of one lap there is none.
export function spreadOf(times: number[]): number | undefined {
  if (times.length < 2) return undefined;
  const average = mean(times);
  return Math.sqrt(mean(times.map((time) => (time - average) ** 2)));
}

// Why a lap is neither the best nor part of the average; nothing for one that counts.
export function whyNot(lap: Lap): string {
  const standing = 50; // km/h at the line
  if (lap.excluded_from_coaching) return texts.find(`excluded.${lap.exclusion_reason}`) ?? text("laps.invalid");
  if (lap.visited_pit_lane) return text("excluded.pit_lap");
  if (!lap.is_valid) return text("excluded.invalid");
  return lap.start_speed > 0 && lap.start_speed < standing ? text("excluded.standing") : "";
}

// Each corner over the laps that were finished, in their order
export function cornersOf(report: Report) {
  const finished = new Set(timedLaps(report).map((lap) => lap.lap_id));
  const rows = report.corner_performance.filter((row) => finished.has(row.lap_id ?? 0));
  return [...new Set(rows.map((row) => row.corner_number))]
    .map((number) => {
      const passes = rows.filter((row) => row.corner_number === number);
      const id = passes[0]!.corner_name || `Turn ${number}`;
      return {
        number,
        id,
        name: cornerName(id),
        distance: mean(passes.map((row) => row.apex_distance)),
        loss: NaN, // only the telemetry tells it
        // 0: not measured, as when the lap ended in the corner
        speeds: (["entry_speed", "apex_speed", "exit_speed"] as const).map((key) =>
          mean(passes.map((row) => row[key]).filter((value) => value > 0)),
        ),
      };
    })
    .sort((a, b) => a.distance - b.distance);
}
export type Corner = ReturnType<typeof cornersOf>[number];

// A line has its corner as the coach said it that day: "Raidillon", "Turn 4", "Kurve 4, Raidillon", "Fagnes rechts 1" or
// "T4". The name goes first: where corners were learned anew since, another one has that number.
export function cornerSaid<Known extends Pick<Corner, "number" | "id" | "name">>(label: string | null, corners: Known[]) {
  const [, turn, name = label] = /^(?:T|\S+ )(\d+)(?:, (.+))?$/.exec(label ?? "") ?? [];
  const english = name?.replace(/[^ ()\d]+(?=\)?(?: \d+)?$)/, (word) => cornerWords[word] ?? word);
  return corners.find((corner) => corner.id === english || corner.name === name) ?? corners.find(({ number }) => number === Number(turn));
}

// The corner that the coach has practised: what costs the most may have no cause that he could name. In others he may
// have called the gear, lap after lap, but only there he explains, and says how it went.
export function coachedCorner({ coaching_tips }: Report, corners: Corner[]) {
  const spoken = coaching_tips.filter(({ status }) => status === "played");
  const times = (corner: Corner, about: RegExp) =>
    spoken.filter(({ category, corner_id }) => about.test(category ?? "") && cornerSaid(corner_id, corners) === corner).length;
  const [most] = corners
    .map((corner) => ({ corner, lessons: times(corner, /^loop_(why|feedback)\b/), calls: times(corner, /^loop_action\b/) }))
    .sort((a, b) => b.lessons - a.lessons || b.calls - a.calls);
  return most && most.lessons + most.calls > 0 ? most.corner : undefined;
}

// Of what was said of a corner, what to do there. The coach speaks of a fault up to two laps later; what he said before
// still holds until he has told how it went. A reason, or a word on that, only where there is no more.
export function adviceFor({ lap_number }: Pick<Lap, "lap_number">, lines: Report["coaching_tips"]) {
  const kind = (line?: (typeof lines)[number]) => /^loop_(why|feedback|ack)\b/.exec(line?.category ?? "")?.[1];
  const lapsLater = (line: (typeof lines)[number]) => (line.lap_number ?? NaN) - lap_number;
  const since = lines.filter((line) => lapsLater(line) >= 0 && lapsLater(line) <= 2);
  const before = lines.filter((line) => lapsLater(line) < 0 && kind(line) !== "why").at(-1);
  return since.find((line) => !kind(line)) ?? (kind(before) ? undefined : before) ?? since.at(-1);
}
