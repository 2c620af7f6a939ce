import { type Answer, program } from "../../../bridge/program";
import { between, ownSamples, placeOf } from "../../../parts/along";
import { cornerName, number } from "../../../parts/figures";
import { type Corner, cornersOf, mean, type Report, timedLaps, whyNot } from "../session/report";

export type Sample = Answer<"get_lap_trace_3d">[number];
export type Delta = NonNullable<Answer<"get_delta_trace">>;
type CornerName = Answer<"get_corner_names">[number];

export const byDistance = (sample: Sample) => sample.d;
export const sampleAt = (trace: Sample[], distance: number) => trace[placeOf(trace, byDistance, distance)];
export const deltaAt = (delta: Delta, distance: number) =>
  between(delta.points, (point) => point.distance, distance, (point) => point.cumulative_delta);

// Of a game that tells no positions (iRacing) without them
async function traceOf(lapId: number) {
  const trace = await program.get_lap_trace_3d({ lapId });
  return ownSamples(trace.length ? trace : await program.get_lap_inputs({ lapId }), byDistance);
}

async function latestLap(): Promise<number[]> {
  const lap = await program.get_latest_traced_lap();
  if (!lap) return [];
  for (const session of await program.get_sessions_with_tips({ includeWithoutTips: true })) {
    if (session.track_name !== lap.track_name) continue;
    const { laps } = await program.get_session_report({ sessionId: session.session_id });
    if (laps.some(({ lap_id }) => lap_id === lap.lap_id)) return [session.session_id, lap.lap_id];
  }
  return [];
}

// The program tells where the corners with a name are; of the others the session knows the apex.
export function allCorners(named: CornerName[], report: Report): CornerName[] {
  const around = 60; // m
  const others = cornersOf(report).filter(({ distance }) =>
    named.every(({ start_m, end_m }) => distance < start_m - around || distance > end_m + around),
  );
  return [
    ...named.map((corner) => ({ ...corner, name: cornerName(corner.name) })),
    ...others.map(({ name, distance }) => ({ name, start_m: distance - around, end_m: distance + around })),
  ].sort((a, b) => a.start_m - b.start_m);
}

// A lap of a session with all that it is shown with; without the ids, the last one driven.
export async function compared(ids: number[]) {
  const [sessionId, lapId] = ids.length === 2 ? ids : await latestLap();
  if (!sessionId || !lapId) return null;
  const report = await program.get_session_report({ sessionId });
  const lap = report.laps.find(({ lap_id }) => lap_id === lapId);
  if (!lap) return null;
  // What is refused is left out, and the rest is still shown
  const refusals: unknown[] = [];
  async function or<Value>(asked: Promise<Value>, nothing: Value): Promise<Value> {
    try {
      return await asked;
    } catch (refusal) {
      refusals.push(refusal);
      return nothing;
    }
  }
  const [trace, delta, named] = await Promise.all([
    or<Sample[]>(traceOf(lapId), []),
    or<Delta | null>(program.get_delta_trace({ lapId, trackName: report.track, carName: report.car }), null),
    or<CornerName[]>(program.get_corner_names({ track: report.track, game: report.game ?? "", lapId }), []),
  ]);
  const reference = delta ? await or<Sample[]>(traceOf(delta.pb_lap_id), []) : [];
  const hasPlaces = trace.some(({ x, z }) => x !== 0 || z !== 0);
  return { report, lap, trace, hasPlaces, delta, corners: allCorners(named, report), reference, refusals };
}
export type Compared = NonNullable<Awaited<ReturnType<typeof compared>>>;

// The lap in pieces, with the time that each one cost. A corner owns its braking zone and the straight behind it,
// since that is where a poor exit is paid for. Without corners: the places that the program found.
export function stretches(delta: Delta, corners: CornerName[]) {
  const braking = 200; // m
  if (corners.length === 0)
    return [...delta.critical_losses, ...delta.critical_gains].map((point) => ({
      name: `${number(point.distance)} m`,
      at: point.distance,
      from: point.distance - braking,
      to: point.distance + braking,
      lost: delta.critical_losses.includes(point) ? point.delta : -point.delta,
    }));
  const starts = corners.map((corner, n) => (n ? Math.max(corner.start_m - braking, corners[n - 1]!.end_m) : 0));
  return corners.map(({ name, start_m, end_m }, n) => {
    const [from, to] = [starts[n]!, starts[n + 1] ?? delta.points.at(-1)!.distance];
    return { name, at: (start_m + end_m) / 2, from, to, lost: deltaAt(delta, to) - deltaAt(delta, from) };
  });
}

// The corners of a session with what each cost in its last laps that count, in the same pieces as on the page Lap, and
// against the best pass through each, since the best lap may have the same mistake as all the others. Without telemetry
// there is only what was lost between entry and exit.
export async function cornersByLoss(report: Report): Promise<Corner[]> {
  const most = 10;
  const corners = cornersOf(report);
  const laps = timedLaps(report).filter((lap) => !whyNot(lap)).slice(-most);
  const last = laps.at(-1);
  if (!last || !corners.length) return corners;
  const [named, ...deltas] = await Promise.all([
    program.get_corner_names({ track: report.track, game: report.game ?? "", lapId: last.lap_id }),
    ...laps.map(({ lap_id }) => program.get_delta_trace({ lapId: lap_id, trackName: report.track, carName: report.car })),
  ]);
  const driven = deltas.flatMap((delta) => (delta ? [stretches(delta, allCorners(named, report))] : []));
  if (!driven.length) return corners;
  return driven[0]!
    .flatMap(({ name, at, from, to }, n) => {
      const [corner] = corners
        .filter(({ distance }) => distance >= from && distance < to)
        .sort((a, b) => Math.abs(a.distance - at) - Math.abs(b.distance - at));
      const lost = driven.map((pieces) => pieces[n]!.lost);
      return corner ? [{ ...corner, name, loss: mean(lost) - Math.min(0, ...lost) }] : [];
    })
    .sort((a, b) => b.loss - a.loss);
}
