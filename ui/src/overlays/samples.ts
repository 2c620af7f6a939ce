import type { RaceEventKind } from "../bridge/contract";
import type { Feeds } from "./kit";


const names = ["Lena Hartmann", "Marco Bellini", "Yuki Tanaka", "Sam Okafor", "Inès Moreau", "Tomás Rivera", "Freya Lind", "Arjun Mehta", "Nina Kovac", "Owen Price", "Clara Duarte", "Jonas Weber"];
const cars = names.map((name, id) => ({
  id, name, position: id + 1, car_number: String(((id * 37 + 7) % 98) + 1), car_model: null, manufacturer: "Porsche", team_name: "Apex Racing",
  car_class: id % 4 === 3 ? "GT4" : "GT3", class_position: null, tyre: "dry", last_lap: "2:18.443", best_lap: "2:17.902",
  last_lap_ms: 138_443 - id * 310, best_lap_ms: 137_902 + id * 180, delta_to_leader_ms: id * 1840, laps_behind: 0, laps_to_front: null, gap_ms: 600 + ((id * 730) % 2400),
  gap_to_player: (4 - id) * 1.84, pit: Number(id === 8), in_pit: id === 8, lap_distance: 0.9 - id * 0.07, stopped: id === 11, focused: id === 4,
  blue_flag: id === 10, is_out: false, is_disqualified: false, gap: id ? `+${(id * 1.84).toFixed(3)}` : null, lap: 14, lane_ms: 52_000 + ((id * 4300) % 15_000),
}));
const wave = (shape: (turn: number) => number) => Array.from({ length: 150 }, (_, sample) => shape(sample / 16));
const pedal = (value: number) => Math.min(Math.max(value, 0), 1);
const steering = wave((turn) => 70 * Math.sin(turn * 0.8));
const weather = {
  ambient_temp: 21, track_temp: 29, rain_level: 0, wetness: 0.15, clouds: 0.5, wind_speed: 3.4, wind_direction: 0.8,
  rain_intensity: 0, rain_in_10min: 3, rain_in_30min: 3, track_grip: 2,
};
function onTrack(lap_distance: number) {
  const turn = 2 * Math.PI * lap_distance;
  return { lap_distance, x: 500 * Math.cos(turn) + 90 * Math.sin(2 * turn), z: 330 * Math.sin(turn) + 130 * Math.cos(3 * turn) };
}
const event = (id: number, event_type: RaceEventKind, driver2: string | null, detail: string | null) =>
  ({ id, event_type, timestamp: `00:3${id}:12`, priority: "medium", driver1: names[id]!, driver2, detail, car_index: id });

// A moment of a race, for the gallery and for arranging overlays without a game
export const samplesIn = (find: (key: string) => string | undefined): Feeds => ({
  delta: {
    delta_ms: -420, slower: false, valid: true, current_lap_ms: 83_205, best_lap_ms: 137_902,
    points: [-0.1, 0.08, -0.22, -0.05, 0.14, -0.2, -0.07].map((y, piece) => ({ x: (piece + 0.5) / 11, y })),
  },
  sector_comparison: { current: 2, sectors: [{ time_ms: 40_112, best_ms: 40_290 }, { time_ms: 61_870, best_ms: 61_750 }, { time_ms: 36_420, best_ms: 35_862 }] },
  driver_bar: { position: 5, total_cars: 22, lap_number: 12, gap_ahead: 1.8, gap_behind: 0.7, last_lap_ms: 138_443, best_lap_ms: 137_902, delta_ms: -420, on_best_laps: false, class_position: 4, car_class: "GT3" },
  speedometer: {
    speed: 212, gear: 5, rpms: 8100, max_rpms: 9000, shift_rpm: 8600, brake_bias: 56.4, tc_level: 3, abs_level: 4, engine_map: 1,
    speed_limiter: false, tc_in_action: true, abs_in_action: false,
  },
  input_trace: { end: 0, throttle: wave((turn) => pedal(0.5 + 1.6 * Math.sin(turn))), brake: wave((turn) => pedal(-0.7 - 1.6 * Math.sin(turn))), clutch: [], steering },
  oversteer_trace: { end: 0, steering, g_lat: [], balance: wave((turn) => 0.6 * Math.sin(turn) + 0.25 * Math.sin(turn * 3)), front_slip: [], rear_slip: [] },
  gforce_meter: { g_lat: 1.4, g_lon: -0.6 },
  wheel_slip: [0.2, 0.3, 0.7, 0.92],
  steering_smoothness: { rate: 1.4, median: 1.1, threshold: 2 },
  tires: {
    core_temp: [84, 97, 72, 86], surface_temp: [84, 97, 72, 86], pressure: [27.4, 27.9, 26.6, 27.5], wear: [14, 26, 9, 16], brake_temp: [560, 610, 380, 400],
    tread_temp: [[88, 84, 80], [108, 97, 90], [78, 72, 68], [90, 86, 82]], compound: "dry", age_laps: 11,
    bands: { cold: 65, optimal_min: 75, optimal_max: 95, hot: 105, critical: 115 },
  },
  damage_indicator: { score: 12, front: 24, rear: 0, left: 6, right: 0, suspension: [0.1, 0, 0, 0] },
  proximity_radar: { cars: [{ id: 1, right_m: 3.2, ahead_m: -2 }, { id: 2, right_m: -0.6, ahead_m: 9 }] },
  fuel: { litres: 31.2, share: null, per_lap: 3.32, source: "session", laps_left: 9.4, by_energy: false, needed: 42, laps_short: null, stints_short: 0.2, is_enough: false },
  pit_strategy: {
    feasibility: "comfortable", litres_short: 42, save_per_lap: 2.1, asks_to_save: true, splash: false, stop_kind: 1, stop_lap: 14, litres_to_add: 42, energy_to_set: null,
    window_open_s: 190, window_close_s: 790, stops_missing: 1,
  },
  weather,
  weather_conditions: weather,
  stint: { stint_left_ms: 1_274_000, total_left_ms: null, tyre_age_laps: 11, laps: 11, is_last: false },
  endurance_timer: { elapsed: "00:41:10", remaining: "01:18:50", lap_number: 18, total_laps: null },
  standings: { rows: cars, on_best_laps: false },
  timing_tower: { track_name: "", lap_length: null, entries: cars, roster: null, session_type: 10, session_phase: 5, session: 1 },
  corner_name: { number: 10, name: "Pouhon" },
  corner_approach: { number: 10, name: "Pouhon", distance_m: 220, apex_speed: 188, gear: 4 },
  brake_point_marker: { distance_m: 80, last_offset_m: -6 },
  corner_score: { corner_number: 10, corner_name: "Pouhon", score: 8.4, delta: -0.08, active: true, tc_bands: [1, 0, 1] },
  coaching: { id: 1, text: find("sample.coaching")!, priority: 1, category: null, corner_label: "Les Combes", reason: null },
  session_coach: {
    lap_number: 12, last_lap_ms: 138_443, best_lap_ms: 137_902, focus_state: "flow", weakness: find("sample.weakness")!,
    recommendation: find("sample.recommendation")!,
  },
  setup_engineer: {
    health: 72,
    recommendations: [1, 2, 3].map((priority) => ({
      category: "balance", priority, recommendation: find(`sample.change_${priority}`)!, issue: find(`sample.why_${priority}`)!, delta_value: null,
    })),
  },
  track_map: {
    // Cars that no tower lists have driven the outline.
    cars: [
      ...cars.map(({ id, stopped }) => ({ id, stopped, ...onTrack(id / 12) })),
      ...Array.from({ length: 505 }, (_, index) => ({ id: 100 + index, stopped: false, ...onTrack(Math.floor(index / 5) / 100) })),
    ],
  },
  focus_driver: cars[4]!,
  battle_box: { focused_driver: cars[4]!, ahead: { ...cars[3]!, gap: 0.8, gap_trend: "closing", is_fight: true }, behind: { ...cars[5]!, gap: 2.4, gap_trend: "extending", is_fight: false } },
  driver_comparison: { front: cars[1]!, back: cars[2]!, gap_ms: 642, gain_ms: 310, is_fight: true },
  race_progress: { elapsed_ms: 2_470_000, remaining_ms: 1_130_000, leader_lap: 18, total_laps: null, fraction: 0.69, laps_to_begin: 8, is_over: false, session: 1 },
  live_telemetry: { speed: 212, rpms: 6100, throttle: 0.9, brake: 0, gear: 5 },
  broadcast_marquee: { entries: cars, session_type: 10, ad_text: "", scroll_speed: "medium", show_ad: false },
  pit_tracker: { recent: cars.slice(6, 10), predicted: cars.slice(0, 3), window_open: true, window_left_ms: 412_000 },
  race_events: [event(3, "overtake", names[4]!, null), event(2, "penalty", null, "Drive-through"), event(1, "incident", names[7]!, null)],
  flag_status: { flag: 2, safety_car: 0, global_yellow: true },
  camera_state: { is_replay_playing: true } as Feeds["camera_state"],
  briefing: {
    name: "Spa-Francorchamps", country: "Belgium", location_city: "Stavelot", length_km: 7.004,
    character: find("sample.track")!, signature_corners: ["Eau Rouge", "Pouhon", "Blanchimont"],
  },
  race_control: { safety_car: true, penalty: { car_number: "82", driver_name: names[2]!, penalty: "Drive-through", reason: "Causing a collision" } },
});
