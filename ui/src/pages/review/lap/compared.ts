import { type Answer, program } from "../../../bridge/program";
import { between, ownSamples, placeOf } from "../../../parts/along";
import { cornerName, distance as inOwnUnit } from "../../../parts/figures";
import { type Corner, cornersOf, type Report, timedLaps, usualLoss, whyNot } from "../session/report";

export type Sample = Answer<"get_lap_trace_3d">[number];
export type Delta = NonNullable<Answer<"get_delta_trace">>;
type CornerName = Answer<"get_corner_names">[number];

export const byDistance = (sample: Sample) => sample.d;
export const sampleAt = (trace: Sample[], distance: number) => trace[placeOf(trace, byDistance, distance)];
export const deltaAt = (delta: Delta, distance: number) =>
  between(delta.points, (point) => point.distance, distance, (point) => point.cumulative_delta);

// A lap may have been joined midway: nobody knows what was driven before this distance.
export function beginningOf(trace: Sample[]) {
  const nearLine = 50; // m
  return trace.length && trace[0]!.d > nearLine ? trace[0]!.d : -Infinity;
}

// Of a game that tells no positions (iRacing) without them
async function traceOf(lapId: number) {
  const trace = await program.get_lap_trace_3d({ lapId });
  return ownSamples(trace.length ? trace : await program.get_lap_inputs({ lapId }), byDistance);
}

export const cornersFor = ({ track, game }: Report, lapId: number | null) =>
  program.get_corner_names({ track, game: game ?? "", lapId, numbered: true });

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

// The program tells where the corners are. Of those that it has not learned yet the session knows the apex.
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
  const [trace, whole, named] = await Promise.all([
    or<Sample[]>(traceOf(lapId), []),
    or<Delta | null>(deltaOf(report, lap), null),
    or<CornerName[]>(cornersFor(report, lapId), []),
  ]);
  const start = beginningOf(trace);
  const delta = whole && { ...whole, points: whole.points.filter(({ distance }, n, { length }) => distance >= start || n > length - 3) };
  const corners = allCorners(named, report).filter(({ start_m }) => start_m >= start);
  const passes = delta ? bestPasses(delta, corners, await or(rivals(report, lap, delta), [])) : [];
  const laps = [...new Set(passes.map((pass) => pass.lapId))];
  const traces = new Map(await Promise.all(laps.map(async (id) => [id, await or<Sample[]>(traceOf(id), [])] as const)));
  const hasPlaces = trace.some(({ x, z }) => x !== 0 || z !== 0);
  return { report, lap, trace, hasPlaces, delta: delta && against(passes, delta), corners, reference: joined(passes, traces), refusals };
}
export type Compared = NonNullable<Awaited<ReturnType<typeof compared>>>;

// Another lap, and how far the shown one was behind it at each place
interface Rival {
  lapId: number;
  gapAt: (distance: number) => number;
}
interface Pass extends Rival {
  from: number;
  to: number;
}

// The laps that count of the same session, the last ones
const counted = (report: Report) => timedLaps(report).filter((lap) => !whyNot(lap)).slice(-10);
const deltaOf = (report: Report, { lap_id }: { lap_id: number }) =>
  program.get_delta_trace({ lapId: lap_id, trackName: report.track, carName: report.car });

// The program holds each lap against the best one, and that one against the next best.
async function rivals(report: Report, lap: { lap_id: number }, delta: Delta): Promise<Rival[]> {
  const others = counted(report).filter(({ lap_id }) => lap_id !== lap.lap_id && lap_id !== delta.pb_lap_id);
  const deltas = await Promise.all(others.map((other) => deltaOf(report, other)));
  return deltas.flatMap((other, n) => {
    const isBest = other?.pb_lap_id === lap.lap_id;
    if (!other || (!isBest && other.pb_lap_id !== delta.pb_lap_id)) return [];
    return { lapId: others[n]!.lap_id, gapAt: (at) => (isBest ? 0 : deltaAt(delta, at)) - deltaAt(other, at) };
  });
}

// The best pass through each corner: the best lap may have the same mistake as the shown one.
export function bestPasses(delta: Delta, corners: CornerName[], rivals: Rival[]): Pass[] {
  const noticeable = 0.02; // s
  const best: Rival = { lapId: delta.pb_lap_id, gapAt: (at) => deltaAt(delta, at) };
  if (corners.length === 0) return [{ ...best, from: 0, to: Infinity }];
  return stretches(delta, corners).map(({ from, to }) => {
    const lostTo = ({ gapAt }: Rival) => gapAt(to) - gapAt(from);
    const fastest = rivals.reduce((most, rival) => (lostTo(rival) > lostTo(most) + noticeable ? rival : most), best);
    return { ...fastest, from, to };
  });
}

export function against(passes: Pass[], delta: Delta): Delta {
  let before = 0;
  const points = passes.flatMap(({ from, to, gapAt }, n) => {
    const start = before - gapAt(from);
    before = start + gapAt(to);
    return delta.points
      .filter(({ distance }) => distance >= from && (distance < to || n === passes.length - 1))
      .map((point) => ({ ...point, cumulative_delta: start + gapAt(point.distance) }));
  });
  return { ...delta, points };
}

// One lap made of them, with a clock that runs through
function joined(passes: Pass[], traces: Map<number, Sample[]>): Sample[] {
  let time = 0;
  return passes.flatMap(({ lapId, from, to }) => {
    const trace = traces.get(lapId) ?? [];
    if (trace.length === 0) return [];
    const at = (distance: number) => between(trace, byDistance, distance, (sample) => sample.t);
    const start = time - at(from);
    time = start + at(to);
    return trace.filter(({ d }) => d >= from && d < to).map((sample) => ({ ...sample, t: start + sample.t }));
  });
}

// The lap in pieces, with the time that each one cost. A corner owns its braking zone and the straight behind it,
// since that is where a poor exit is paid for. Without corners: the places that the program found.
export function stretches(delta: Delta, corners: CornerName[]) {
  const braking = 200; // m
  if (corners.length === 0)
    return [...delta.critical_losses, ...delta.critical_gains].map((point) => ({
      name: inOwnUnit(point.distance),
      at: point.distance,
      from: point.distance - braking,
      to: point.distance + braking,
      lost: delta.critical_losses.includes(point) ? point.delta : -point.delta,
      lostOnEntry: 0, // nobody knows
    }));
  const starts = corners.map((corner, n) => (n ? Math.max(corner.start_m - braking, corners[n - 1]!.end_m) : delta.points[0]!.distance));
  return corners.map(({ name, start_m, end_m }, n) => {
    const [from, at, to] = [starts[n]!, (start_m + end_m) / 2, starts[n + 1] ?? delta.points.at(-1)!.distance];
    const [before, middle, behind] = [from, at, to].map((place) => deltaAt(delta, place)) as [number, number, number];
    return { name, at, from, to, lost: behind - before, lostOnEntry: middle - before };
  });
}
export type Piece = ReturnType<typeof stretches>[number];
export const wasLostOnEntry = ({ lost, lostOnEntry }: Piece) => lostOnEntry > lost / 2;

// Where the next corners are near, as in a chicane, a slow exit is paid for on the way into them. That time counts for the
// corner that was left too slowly. Who arrives slowly already is slow for another reason.
export function byCause(delta: Delta, corners: CornerName[]): Piece[] {
  const [noticeable, most] = [0.05, 2]; // of the speed; corners behind one
  const isSlow = (distance: number) => {
    const { speed_current, speed_pb } = delta.points[placeOf(delta.points, (point) => point.distance, distance)]!;
    return speed_current < speed_pb * (1 - noticeable);
  };
  let cause: Piece | undefined;
  let behind = 0;
  return stretches(delta, corners).map((piece) => {
    const { from, to, lost } = piece;
    if (cause && behind < most && lost > 0 && wasLostOnEntry(piece) && isSlow(from)) {
      Object.assign(cause, { to, lost: cause.lost + lost });
      ++behind;
      return { ...piece, lost: 0, lostOnEntry: 0 };
    }
    [cause, behind] = [isSlow(from) ? undefined : piece, 0];
    return piece;
  });
}

// Who slows down on into the next corner is slowest where that one begins: there the name tells which one was meant.
function placeOfCorner({ name, distance }: Corner, places: CornerName[]) {
  const about = 5; // m
  const away = (place: CornerName) => Math.max(place.start_m - distance, distance - place.end_m, 0) + (place.name === name ? 0 : about);
  return places.reduce((nearest, place) => (away(place) < away(nearest) ? place : nearest));
}

// The corners of a session with what each cost in its last laps that count, in the same pieces as on the page Lap, and
// against the best pass through each, since the best lap may have the same mistake as all the others. The clean-up of
// telemetry spares the best laps, which alone don't tell it.
export async function cornersByLoss(report: Report): Promise<Corner[]> {
  const corners = cornersOf(report);
  const laps = counted(report);
  const last = laps.at(-1);
  if (!last) return corners;
  const [named, ...deltas] = await Promise.all([
    cornersFor(report, last.lap_id),
    ...laps.map((lap) => deltaOf(report, lap)),
  ]);
  const places = allCorners(named, report);
  const driven = deltas.flatMap((delta, n) =>
    delta ? [{ pieces: byCause(delta, places), isBest: laps[n]!.lap_time < delta.pb_lap_time }] : [],
  );
  if (!places.length || driven.length <= laps.length / 2) return corners;
  return driven[0]!.pieces
    .map(({ name, at }, n) => {
      const [corner] = corners
        .filter((each) => placeOfCorner(each, places) === places[n])
        .sort((a, b) => Math.abs(a.distance - at) - Math.abs(b.distance - at));
      // All are held against the best lap, and that one against the next best, which may be of any other session.
      const lost = driven.map(({ pieces, isBest }) => (isBest ? 0 : pieces[n]!.lost));
      const best = Math.min(0, ...lost);
      // Corners may have been learned anew since: of one whose passes went with the old list, the telemetry still tells the time.
      const unmeasured = { number: -1 - n, id: name, distance: at, speeds: [NaN, NaN, NaN] };
      return { ...(corner ?? unmeasured), name, loss: usualLoss(lost) - best };
    })
    .sort((a, b) => b.loss - a.loss);
}
