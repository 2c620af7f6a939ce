import { expect, test } from "vitest";

import { joinedMidway, report, review } from "../../../pictures/review";
import { play } from "../../bridge/recorded";
import { ownSamples } from "../../parts/along";
import { cornerName, secondsOf } from "../../parts/figures";
import { texts } from "../../state/texts.svelte";
import { against, allCorners, bestPasses, byCause, compared, cornersByLoss, type Delta, stretches, wasLostOnEntry } from "./lap/compared";
import { topicOf } from "./progress/topic";
import { adviceFor, coachedCorner, cornerSaid, cornersOf, type Report, spreadOf, usualLoss } from "./session/report";

test.each([
  ["2:17.5", 137.5],
  [" 137,5 ", 137.5],
  ["abc", undefined],
  ["0", undefined],
  ["1:75", undefined],
  ["-5", undefined],
])("a goal typed as %s", (typed, seconds) => expect(secondsOf(typed)).toBe(seconds));

test("samples from the other side of the line are not of the lap", () => {
  expect(ownSamples([995, 2, 300, 299, 600, 990, 1], (distance) => distance)).toEqual([2, 300, 600, 990]);
});

test("an abandoned lap does not count for a corner's speeds", () => {
  const pass = (lap_id: number, apex_speed: number) => ({ ...(report.corner_performance[0] as unknown as object), lap_id, apex_speed }) as never;
  const corners = cornersOf({ ...report, corner_performance: [pass(1, 70), pass(2, 80), pass(99, 30)] });
  expect(corners.map(({ speeds }) => speeds[1])).toEqual([75]);
});

test.each([
  ["all laps", [2, 3, 4, 6], "Pouhon"],
  ["the best lap alone, after the clean-up", [4], undefined],
  ["none", [], undefined],
])("what cost the most, with the telemetry of %s", async (_, kept, costliest) => {
  play({ ...review, get_delta_trace: ({ lapId }) => (kept.includes(lapId) ? review.get_delta_trace : null) as never });
  const corners = await cornersByLoss(report);
  expect(corners).toHaveLength(6);
  expect(corners.find(({ loss }) => loss > 0)?.name).toBe(costliest);
});

test("a corner that was learned anew since is still the one that cost the most", async () => {
  play(review);
  const corner_performance = report.corner_performance.filter(({ corner_name }) => corner_name !== "Pouhon");
  const [worst, ...others] = await cornersByLoss({ ...report, corner_performance });
  expect(worst).toMatchObject({ name: "Pouhon", speeds: [NaN, NaN, NaN] });
  expect(others).toHaveLength(5);
  expect(cornerSaid("Turn 2, Pouhon", [...others, worst!])).toBe(worst); // its number was another one then
  const right = { number: 6, id: "Fagnes Right 1", name: "Fagnes droite 1" };
  expect(["Fagnes rechts 1", "Virage 6, Fagnes droite 1", "Fagnes राइट 1"].map((said) => cornerSaid(said, [worst!, right]))).toEqual([right, right, right]);
});

test("a corner that is slowest where the next one begins keeps its speeds", async () => {
  const named = [
    { name: "Pouhon", start_m: 100, end_m: 500 },
    { name: "Fagnes", start_m: 503, end_m: 700 },
  ];
  play({ ...review, get_corner_names: named });
  const pass = (corner_name: string, corner_number: number, apex_distance: number) =>
    ({ ...(report.corner_performance[0] as unknown as object), corner_name, corner_number, apex_distance, apex_speed: apex_distance }) as never;
  const corners = await cornersByLoss({ ...report, corner_performance: [pass("Pouhon", 1, 502), pass("Fagnes", 2, 504)] });
  expect(corners.map(({ name, speeds }) => [name, speeds[1]]).sort()).toEqual([["Fagnes", 504], ["Pouhon", 502]]);
});

test("what the best lap gained on the next best one is not taken for a loss of the others", async () => {
  const delta = review.get_delta_trace as Delta;
  const points = delta.points.map((point) => ({ ...point, cumulative_delta: -point.cumulative_delta }));
  const costWith = async (best: Delta | null) => {
    play({ ...review, get_delta_trace: (({ lapId }: { lapId: number }) => (lapId === 4 ? best : delta)) as never });
    return (await cornersByLoss(report))[0]!.loss;
  };
  const ofOthers = await costWith(null);
  expect(ofOthers).toBeGreaterThan(0.1);
  expect(await costWith({ ...delta, pb_lap_id: 6, pb_lap_time: 138.207, points })).toBeCloseTo((ofOthers * 3) / 4);
  // Nor does it matter where the next best one, of another evening, was slower.
  expect(await costWith({ ...delta, pb_lap_id: 99, pb_lap_time: 138.207 })).toBeCloseTo((ofOthers * 3) / 4);
});

test.each([
  ["a spin costs one lap", [0.07, 8, 0.05, 0.06], 0.06],
  ["one of two", [8, 0.05], 0.05],
  ["a mistake on two of five", [1, 0, 0, 1, 0], 0.4],
])("what a corner costs a lap: %s", (_, losses, cost) => expect(usualLoss(losses)).toBeCloseTo(cost));

test("one lap has no spread", () => expect([spreadOf([149]), spreadOf([149, 151])]).toEqual([undefined, 1]));

test("a speed that was not measured is left out of the mean", () => {
  const pass = (exit_speed: number) => ({ ...(report.corner_performance[0] as unknown as object), exit_speed }) as never;
  const exit = (...speeds: number[]) => cornersOf({ ...report, corner_performance: speeds.map(pass) })[0]!.speeds[2];
  expect([exit(100, 0, 120), exit(0)]).toEqual([110, NaN]);
});

test("time lost under braking is the loss of the corner ahead", () => {
  const points = [[0, 0], [850, 0], [950, 0.3], [2000, 0.3]].map(([distance, cumulative_delta]) => ({ distance, cumulative_delta }));
  const corners = [{ name: "T1", start_m: 200, end_m: 300 }, { name: "T2", start_m: 1000, end_m: 1100 }];
  expect(stretches({ points } as Delta, corners).map(({ lost }) => lost)).toEqual([0, 0.3]);
});

test.each([
  ["too slowly through the first corner", [200, 70, 75, 150], [2.3, 0, 0, 0.1]],
  ["slowly all along", [180, 70, 75, 150], [0.9, 0.8, 0.6, 0.1]],
  ["a mistake in the second corner", [200, 90, 75, 150], [0.9, 1.4, 0, 0.1]],
])("what each corner of a chicane cost: %s", (_, speeds, lost) => {
  const corners = [200, 300, 400, 1000].map((start_m, n) => ({ name: `T${n + 1}`, start_m, end_m: start_m + 100 }));
  const at = (distance: number, cumulative_delta: number, speed_current = 0, speed_pb = 0) => ({ distance, cumulative_delta, speed_current, speed_pb });
  const points = [
    at(0, 0, speeds[0], 200), at(250, 0.3), at(300, 0.9, speeds[1], 90), at(350, 1.5), at(400, 1.7, speeds[2], 90), at(450, 2.2),
    at(800, 2.3, speeds[3], 150), at(1100, 2.4),
  ];
  const pieces = byCause({ points } as Delta, corners);
  expect(pieces.map((piece) => Number(piece.lost.toFixed(3)))).toEqual(lost);
  expect(wasLostOnEntry(pieces[0]!)).toBe(false); // but behind its apex, wherever it was paid for
});

test("a mistake that the best lap has, too, still costs against a better pass through the corner", () => {
  const points = Array.from({ length: 21 }, (_, n) => ({ distance: 100 * n, cumulative_delta: n > 15 ? 0.2 : 0 }));
  const corners = [{ name: "T1", start_m: 300, end_m: 400 }, { name: "T2", start_m: 1300, end_m: 1400 }];
  const delta = { pb_lap_id: 7, points } as Delta;
  const other = { lapId: 8, gapAt: (distance: number) => (distance >= 400 ? 0.5 : 0) - (distance > 1500 ? 1 : 0) };
  const passes = bestPasses(delta, corners, [other]);
  expect(passes.map(({ lapId }) => lapId)).toEqual([8, 7]);
  expect(stretches(against(passes, delta), corners).map(({ lost }) => Number(lost.toFixed(3)))).toEqual([0.5, 0.2]);
});

test("of a lap that was joined midway only what was recorded is compared", async () => {
  play({ ...review, get_lap_trace_3d: joinedMidway });
  const lap = await compared([report.session_id, 3]);
  expect(lap!.delta!.points[0]!.distance).toBe(3200);
  expect(lap!.corners.map(({ name }) => name)).toEqual(["Pouhon", "Stavelot", "Bus Stop"]);
  expect(stretches(lap!.delta!, lap!.corners)[0]!.from).toBe(3200);
});

test("the program's part of a corner's name is said in the driver's language", async () => {
  play({ get_ui_texts: ({ locale }) => (locale === "de" ? { "corner.Right": "rechts", "corner.turn": "Kurve {turn}" } : {}) });
  await texts.speak("de");
  expect(["Fagnes Right 1", "Les Combes Right", "Turn 7", "Lesmo 1"].map(cornerName)).toEqual(["Fagnes rechts 1", "Les Combes rechts", "Kurve 7", "Lesmo 1"]);
  await texts.speak("en-us");
});

test("a corner without a name of its own is known by its number", () => {
  const pass = (corner_number: number, corner_name: string, apex_distance: number) =>
    ({ ...(report.corner_performance[0] as unknown as object), corner_number, corner_name, apex_distance }) as never;
  const corner_performance = [pass(1, "Turn 1", 400), pass(2, "Pouhon", 3900), pass(3, "Turn 3", 2000)];
  const corners = allCorners([{ name: "Pouhon", start_m: 3800, end_m: 4000 }], { ...report, corner_performance });
  expect(corners.map(({ name }) => name)).toEqual(["Turn 1", "Turn 3", "Pouhon"]);
});

test("what to do in a corner goes before its reason and before how it went", () => {
  const said = (category: string, lap_number: number) => ({ category, lap_number }) as Report["coaching_tips"][number];
  const [late, why, other] = [said("loop_action:L1:T1", 5), said("loop_why:L1:T1", 6), said("loop_action:L1:T1", 7)];
  expect(adviceFor({ lap_number: 5 }, [late, why, other])).toBe(late);
  expect(adviceFor({ lap_number: 6 }, [late, why])).toBe(late);
  expect(adviceFor({ lap_number: 8 }, [late, said("loop_feedback:L1:T1", 8)])).toBe(late);
  expect(adviceFor({ lap_number: 6 }, [why])).toBe(why);
});

test("a lap is not explained with what was said of a later fault, nor with one that was put right", () => {
  const said = (category: string, lap_number: number) => ({ category, lap_number }) as Report["coaching_tips"][number];
  const [early, better, gear] = [said("loop_action:L1:T1", 7), said("loop_feedback:L1:T1", 8), said("loop_action:L2:T1", 21)];
  const explained = [4, 5, 6, 7, 9, 18, 19, 30].map((lap_number) => adviceFor({ lap_number }, [early, better, gear]));
  expect(explained).toEqual([undefined, early, early, early, undefined, undefined, gear, gear]);
});

test("the corner that was practised is not one where only the gear was called", () => {
  const corners = [{ id: "Pouhon", number: 1 }, { id: "Les Combes", number: 2 }, { id: "Stavelot", number: 3 }] as never;
  const said = (corner_id: string, category: string, status = "played") => ({ corner_id, category, status });
  const coached = (...coaching_tips: object[]) => coachedCorner({ ...report, coaching_tips } as never, corners)?.id;
  const gear = said("Stavelot", "loop_action:L2:T3");
  const lesson = said("Les Combes", "loop_action:L1:T2");
  expect(coached(gear, gear, lesson, said("Les Combes", "loop_feedback:L1:T2"))).toBe("Les Combes");
  expect(coached(lesson)).toBe("Les Combes");
  expect(coached(said("Pouhon", "loop_action:L1:T1", "skipped"), said("Pouhon", "fuel"))).toBeUndefined();
});

test("a line belongs to its corner in whatever way the coach names it", () => {
  const corners = [{ id: "Lesmo 1", number: 4 }, { id: "Turn 1", number: 1 }, { id: "Raidillon", number: 5 }, { id: "Fagnes Right", name: "Fagnes rechts", number: 6 }];
  const said = ["Lesmo 1", "Turn 1", "Kurve 5", "Turn 5, Raidillon", "T4", "Raidillon", "Fagnes rechts", "Ascari", null];
  expect(said.map((label) => cornerSaid(label, corners as never[])?.["number"])).toEqual([4, 1, 5, 5, 4, 5, 6, undefined, undefined]);
});

test.each([
  ["loop_action:L1:Turn 10", "loop.action.release_slower", "Slower off the brake · Turn 10"],
  ["level2_throttle:T3", null, "Throttle · T3"],
  ["brake_wear_critical", null, "Brake wear"],
  ["corner_apex", null, "Hitting the apex"],
  ["setup_export_notification", null, undefined],
  ["loop_why:L1:La Source", "loop.why.late", undefined],
])("the advice %s is called by its name", (category, loop_cause, name) => expect(topicOf({ category, loop_cause })).toBe(name));
