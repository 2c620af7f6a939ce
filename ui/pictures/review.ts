// A drive that never happened, worked out from a few corners: the answers behind the pages that look back.
import type { Recording } from "../src/bridge/recorded";

const length = 7000; // m
const corners = [["La Source", 400, 75], ["Les Combes", 2300, 140], ["Bruxelles", 3000, 95], ["Pouhon", 3900, 175], ["Stavelot", 5000, 130], ["Bus Stop", 6600, 70]] as const;
const losses = [0.04, 0.21, 0.09, 0.38, -0.03, 0.12];

function speedAt(d: number, slower: boolean) {
  const limit = ([, apex, speed]: (typeof corners)[number], n: number) =>
    Math.sqrt((speed - (slower ? losses[n]! * 14 : 0)) ** 2 + Math.abs(d - apex) * (d < apex ? 330 : 95));
  return Math.min(270, ...corners.map(limit));
}
function trace(slower: boolean) {
  let t = 0;
  return Array.from({ length: length / 10 }, (_, n) => {
    const [d, turn] = [n * 10, (n * 20 * Math.PI) / length];
    const [speed, next] = [speedAt(d, slower), speedAt(d + 10, slower)];
    const radius = 700 + 210 * Math.sin(3 * turn) + 120 * Math.cos(5 * turn + 1);
    const [x, y, z] = [1.3 * radius * Math.cos(turn), 20 * Math.sin(2 * turn), radius * Math.sin(turn)];
    const brake = Number(next < speed);
    t += 36 / speed;
    return { t, d, x, y, z, speed, throttle: 1 - brake, brake, tc: 0, abs: brake * Number(speed < 110), gear: Math.ceil(speed / 46) };
  });
}
const [best, slow] = [trace(false), trace(true)];
// The program was started while he was on this lap
export const joinedMidway = ({ lapId }: { lapId: number }) => (lapId === 4 ? best : slow.filter(({ d }) => d >= 3200));
// As a foot works the pedals: off the brake towards the apex, and gently back on the throttle
const feathered = best.map((sample) => {
  const toApex = corners.map(([, apex]) => apex - sample.d).sort((a, b) => Math.abs(a) - Math.abs(b))[0]!;
  return { ...sample, brake: sample.brake * Math.min(0.95, toApex / 90), throttle: sample.brake ? 0 : toApex > 0 ? 1 : Math.min(1, -toApex / 70) };
});
const points = slow.filter((_, n) => n % 5 === 0).map(({ t, d, speed }, n) => ({
  distance: d, cumulative_delta: t - best[n * 5]!.t, speed_current: speed, speed_pb: best[n * 5]!.speed,
}));

const laps = [-0.4, 1.744, 0.812, 0, 14.2, 0.305].map((behind, n) => ({
  lap_id: n + 1, lap_number: n + 1, lap_time: 137.902 + behind,
  sector_1: 40.2 + behind * 0.3, sector_2: 61.9 + behind * 0.5, sector_3: 35.802 + behind * 0.2,
  is_valid: true, is_completed: true, delta: 0, start_speed: 180, visited_pit_lane: n === 4,
  excluded_from_coaching: n === 0, exclusion_reason: n === 0 ? "first_lap" : null, excluded_sector_mask: 0, is_wet: false,
}));
const tip = (tip_id: number, lap_number: number, text: string, corner_id: string | null, status = "played") =>
  ({ tip_id, lap_number, text, corner_id, status, reason: null }) as never;
export const tips = [
  tip(1, 5, "Two tenths found in the middle sector. Keep that line.", null),
  tip(2, 6, "Brake ten metres later into Les Combes.", "Les Combes"),
  tip(3, 6, "Get on the throttle earlier out of Bruxelles.", "Bruxelles", "skipped"),
  tip(4, 7, "Carry more speed through Pouhon, the car has grip left.", "Pouhon"),
];
export const report = {
  session_id: 2000, track: "Spa-Francorchamps", car: "Porsche 992 GT3 R", game: "acc", best_lap_id: 4, map_lap_id: 4, laps,
  map_trace: best.map(({ x, z, speed, d }) => ({ x, z, speed, distance: d })),
  corner_performance: corners.map(([corner_name, apex_distance, speed], n) => ({
    lap_id: 2, corner_number: n + 1, corner_name, apex_distance, time_loss_vs_pb: losses[n],
    entry_speed: speed + 60, apex_speed: speed, exit_speed: speed + 25,
  }) as never),
  coaching_tips: tips,
  mistakes: [{ id: 1, lap_id: 2, lap_number: 2, corner_number: 3, mistake_type: "Spin", distance: 3080 } as never],
  struggles: [{ id: 1, corner_name: "Pouhon", issue_type: "ApexSpeed" } as never],
  track_layout: null, is_wet: false,
};

const weeks = [140.8, 139.6, 139.9, 151.9, 138.7, 138.2, 137.902].map((best_lap_time, n) => ({
  session_id: n + 1, started_at: 1771000000 + n * 500000, best_lap_time,
  total_laps: 12, average_lap_time: best_lap_time + 1.8 - n * 0.2, is_wet: best_lap_time > 150, overall_score: 70 + n * 4 - (n % 2) * 5,
}) as never);
const trend = (category: string, trend: string, counts: number[]) =>
  ({ category, loop_cause: null, trend, per_session: counts.map((total_tips) => ({ total_tips, laps: 10 })) }) as never;
const sector = (sector_time: number) => ({ sector_time });

export const review: Recording = {
  get_session_report: ({ sessionId }) => ({ ...report, session_id: sessionId }),
  get_session_stats: null,
  get_session_coaching_tips: tips,
  get_top_weakness: null,
  get_coaching_tip_stats: { total_tips: 4, played_count: 3, skipped_count: 1, queued_count: 0, by_category: [] },
  get_personal_best: ({ wet }) =>
    ({ best_lap_time: wet ? 151.34 : wet === false ? 137.902 : 137.65, best_sector_1: 40.2, best_sector_2: 61.9, best_sector_3: 35.802 }) as never,
  get_latest_traced_lap: { lap_id: 3, track_name: report.track, car_name: report.car },
  get_lap_trace_3d: ({ lapId }) => (lapId === 4 ? best : slow),
  get_lap_inputs: ({ lapId }) => (lapId === 4 ? best : slow).map((sample) => ({ ...sample, x: 0, y: 0, z: 0 })),
  get_lap_opponents_3d: [{ opponent_id: 1, car_number: "46", name: null, points: best.map((each) => ({ ...each, t: each.t - 0.5, y: 0, heading: null })) }],
  get_delta_trace: { lap_id: 3, pb_lap_id: 4, pb_lap_time: 137.902, points, total_delta: points.at(-1)!.cumulative_delta, critical_losses: [], critical_gains: [] },
  get_pedal_drill_session: { session_id: 2000, track: "spa", car: "", game: "acc", laps: [{ lap_id: 4, lap_time: 137.902, points: feathered }] },
  get_corner_names: corners.map(([name, apex]) => ({ name, start_m: apex - 80, end_m: apex + 80 })),
  get_track_geometry: null,
  list_viewer_targets: [],
  get_session_progression: weeks,
  get_consistency_trend: [...weeks].reverse(),
  get_consistency_metrics: {
    histogram_bins: [2, 4, 3, 1, 0, 1, 0, 0, 0, 1].map((count, n) => ({ count, bin_start: 137.9 + n / 5, bin_end: 138.1 + n / 5 })),
  } as never,
  get_optimal_lap_data: {
    optimal_lap_time: 137.41, best_sector_1: sector(40.11), best_sector_2: sector(61.6), best_sector_3: sector(35.7),
    pb_sector_1: 40.2, pb_sector_2: 61.9, pb_sector_3: 35.802,
  } as never,
  get_user_goals: [{ target_lap_time: 137, set_at: 1771600000, start_pb: 139.6 } as never],
  get_coaching_tip_trends: [trend("brake_analysis", "Improving", [2, 3, 5, 6, 9, 8]), trend("level2_coasting", "Worsening", [6, 4, 4, 2, 0, 1])],
  get_top_problem_corners: [{ corner_id: "Pouhon", tip_count: 9, top_category: null }],
  get_corner_speed_summary: corners.map(([, , speed], n) => ({ corner_number: n + 1, avg_apex_speed: speed - n, best_apex_speed: speed + 2 }) as never),
};
