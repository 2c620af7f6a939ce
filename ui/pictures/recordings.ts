import type { Answer } from "../src/bridge/program";
import type { Recording } from "../src/bridge/recorded";

type Frame = NonNullable<Answer<"get_telemetry">>;

export const frame = {
  lap_number: 7,
  is_valid_lap: true,
  fuel: 31.24,
  fuel_capacity: 120,
  fuel_estimated_laps: 9.4,
  track: "Spa-Francorchamps",
  track_layout: null,
  car: "Porsche 992 GT3 R",
  normalized_position: 0.62,
  last_lap_time_ms: 138443,
  current_lap_time_ms: 83205,
  delta_to_best_ms: 541,
  session: { session_type: 0, broadcasting_connected: true },
  opponents: { player_position: 3, total_cars: 22, player_best_lap_time_ms: 137902 },
  game_session_status: "Active",
} as Frame;

export const config = {
  telemetry: {
    selected_game: "acc",
    acc_broadcasting_port: 9000,
    acc_broadcasting_password: "abc",
    spectator_mode: false,
    forza_udp_port: 5300,
    f1_udp_port: 20777,
  },
  database: {
    wal_enabled: true,
    telemetry_retention_days: 30,
    keep_pb_laps: true,
    auto_cleanup_on_startup: true,
    telemetry_max_gb: 3,
    telemetry_keep_sessions: 20,
    telemetry_size_cap_enabled: true,
  },
  ui: { theme: "dark", transparent_overlays: true, vr_capture_mode: false, units: "metric" },
  coaching: {
    enabled: true,
    intensity: "medium",
    coaching_explanations: true,
    explain_the_why: true,
    dynamic_coaching: true,
    coach_every_corner: false,
    gear_call_every_corner: false,
    auto_throttle_performance: true,
    corner_naming: "names",
    levels: Object.fromEntries(
      ["1", "2", "3", "4", "5", "6"].map((level) => [
        level,
        { enabled: level === "1", intensity: "balanced", categories: level === "1" ? { brake_analysis: true } : {} },
      ]),
    ),
  },
  audio: {
    enabled: true,
    volume: 0.8,
    voice_pack: "M13",
    voice_language: "en-us",
    output_device: "default",
    input_device: "default",
  },
  system: { performance_mode: "auto" },
  setup_engineer: { auto_apply_enabled: true, pit_strategy_enabled: true },
} as unknown as Answer<"get_config">;

const line = (tip_id: number, lap_number: number, text: string, corner_id: string | null, reason: string | null) =>
  ({ tip_id, lap_number, text, corner_id, reason, created_at: 0 }) as never;
const lines = [
  line(1, 5, "Two tenths found in the middle sector. Keep that line.", null, null),
  line(2, 6, "Brake ten metres later into Les Combes.", "Les Combes", "Your best lap braked later"),
  line(3, 7, "Carry more speed through Pouhon, the car has grip left.", "Pouhon", null),
];

export interface Picture {
  path: string;
  answers?: Recording;
  told?: { event: string; payload: unknown }[];
}

const everything: Recording = {
  get_app_mode: "coaching",
  get_config: config,
  get_telemetry: null,
  detect_running_game: null,
  connect_to_game: null,
  show_main_window: null,
  update_config: [],
  frontend_log: null,
};
export const recording = (picture: Picture): Recording => ({ ...everything, ...picture.answers });

const connected = { event: "connection-status-changed", payload: { connected: true, game_id: "acc" } };
const said = lines.map((payload) => ({ event: "coaching-tip-added", payload }));

// Every page in each of its states.
export const pictures: Record<string, Picture> = {
  "now-waiting": { path: "/" },
  "now-other-game": { path: "/", answers: { detect_running_game: "lmu" } },
  "now-connected": { path: "/", told: [connected] },
  "now-driving": { path: "/", answers: { get_telemetry: frame }, told: [connected, ...said] },
  "now-paused": {
    path: "/",
    answers: {
      get_telemetry: { ...frame, game_session_status: "Paused" },
      get_config: {
        ...config,
        coaching: { ...config.coaching, enabled: false },
        audio: { ...config.audio, enabled: false },
      },
    },
    told: [connected],
  },
};
