// The work of an engineer on the Porsche at Spa: the answers behind the page Setup.
import type { Recording } from "../src/bridge/recorded";
import type { Change, Plan } from "../src/pages/car/setup/words";

const of = { car_name: "Porsche 992 GT3 R", car_model: "Porsche 992 GT3 R", track_name: "Spa-Francorchamps", game: "acc" };

const planned = (parameter: string, direction: string, amount: number, description: string, recommendation: string, held_back: string | null) =>
  ({ area: "Front", parameter, direction, amount, description, recommendation, confidence: 75, category: "suspension", held_back, before: null, after: null, unit: "", decimals: 0 });
const plan: Plan = {
  ...of,
  mode: "export",
  awaiting_export: 2,
  awaiting: [
    { ...planned("front_arb", "decrease", 1, "The front pushes wide in slow corners, 9 times a lap.", "Soften the front anti-roll bar by one click.", null), before: 4, after: 3, unit: "clicks" },
    planned("tc_level", "decrease", 1, "Traction control hardly ever kicks in at level 5, once a lap.", "Try one level less.", null),
  ],
  last_driven_at: 1773516900,
  changes: [
    planned("rear_wing", "decrease", 1, "The car stops gaining speed 180 m before the end of the straights.", "Take one click off the rear wing.", "balance_step_capped"),
    planned("tire_pressure_f_l", "increase", 0.3, "The front left runs at 26.7 psi, below its target of 27.0.", "Add 0.3 psi cold.", "compound_mismatch"),
  ],
};
export const advisory: Plan = { ...plan, mode: "advisory", awaiting_export: 0, awaiting: [], changes: plan.changes.map((each) => ({ ...each, held_back: null })) };

const changed = (issue_id: number, issue_title: string, applied_parameter: string, applied_before: number, applied_after: number, more = {}) => ({
  ...of, issue_id, issue_title, applied_parameter, applied_before, applied_after,
  session_id: 2000, session_type: "practice", applied_at: 1773516900 - issue_id * 40000, applied_to_setup: "race_dry",
  display_scale: 1, display_offset: 0, display_unit: "clicks", display_decimals: 0, display_part: null, taken_back: false, ...more,
}) as Change;

const evolution = {
  available_combos: [],
  recent_changes: [],
  history_summary: { car: of.car_name, track: "spa", condition_key: "all", total_laps: 74, confidence_level: "confident", last_updated: 1773516900 },
  lap_time_trend: [140.8, 139.6, 139.9, 137.902].map((best_lap, n) => ({
    session_id: n + 1, timestamp: 1771000000 + n * 500000, best_lap, avg_lap: best_lap + 1.2, lap_count: 18, setup_hash: null, is_wet: false,
  })),
  improvement_stats: {
    first_best_lap: 140.8, current_best_lap: 137.902, total_improvement: 2.898, improvement_percent: 2.06,
    sessions_count: 4, avg_improvement_per_session: 0.966,
  },
};

// In its first session, without a base setup
export const newCar: Recording = {
  lacks_base_setup: true,
  get_setup_plans: [],
  get_applied_setup_changes: [],
  get_setup_evolution_data: { ...evolution, history_summary: null, lap_time_trend: evolution.lap_time_trend.slice(0, 1), improvement_stats: null },
};

export const setups: Recording = {
  get_garage_setup: "Corvex Practice Dry 22C",
  get_setup_plans: [plan],
  get_applied_setup_changes: [
    changed(1, "Brake ducts too closed", "brake_duct_front", 3, 4),
    changed(2, "Ride height too low", "ride_height_rear", 12, 13, { display_offset: 55, display_unit: "mm", applied_clamped: true }),
  ],
  get_setup_evolution_data: evolution,
};
