import { catalogue } from "../src/bridge/overlays";
import firstNames from "../../assets/voices/first_names.json";
import type { Answer } from "../src/bridge/program";
import { type Recording, refused, silent } from "../src/bridge/recorded";
import { noRig, pedalsSetUp, rig, shakers } from "./controls";
import { broadcast, broadcastPictures } from "./broadcast";
import { graphics, graphicsPictures } from "./graphics";
import { liveries, liveriesPictures } from "./liveries";
import { joinedMidway, report, review } from "./review";
import { advisory, newCar, setups } from "./setups";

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
  session: { session_type: 0, broadcasting_connected: true, time_remaining_ms: 1260000 },
  opponents: { player_position: 3, total_cars: 22, gap_to_ahead: 1.42, gap_to_behind: 0.87, player_best_lap_time_ms: 137902 },
  game_session_status: "Active",
} as Frame;

const basics = {
  basic_technique: true,
  brake_analysis: true,
  sector_feedback: true,
  lap_completion: true,
  fuel_management: true,
  tire_management: true,
  race_awareness: true,
};
export const config = {
  telemetry: {
    selected_game: "acc",
    acc_broadcasting_port: 9000,
    acc_broadcasting_password: "abc",
    spectator_mode: false,
    forza_udp_port: 5300,
    f1_udp_port: 20777,
  },
  livery: { id_salt: "5a17" },
  database: {
    wal_enabled: true,
    telemetry_retention_days: 30,
    keep_pb_laps: true,
    auto_cleanup_on_startup: true,
    telemetry_max_gb: 3,
    telemetry_keep_sessions: 20,
    telemetry_size_cap_enabled: true,
  },
  ui: { theme: "dark", transparent_overlays: true, vr_capture_mode: false, units: "metric",
    broadcast_marquee: { ad_text: "Sunday League", show_ad: true, scroll_speed: "medium" } },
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
        { enabled: level === "1", intensity: "balanced", categories: level === "1" ? basics : {} },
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
  ai_coach: { enabled: true, model_size: "3B", force_cpu_mode: false, auto_start: false },
  haptic: { enabled: false, global_intensity: 0.7, outputs: [] },
  onboarding_completed: true,
  system: { performance_mode: "auto" },
  setup_engineer: { auto_apply_enabled: true, pit_strategy_enabled: true },
} as unknown as Answer<"get_config">;

const drives = [
  ["Spa-Francorchamps", "Porsche 992 GT3 R", "acc", 137.902],
  ["Monza", "Ferrari 296 GT3", "acc", 107.331],
  ["le_mans", "Toyota GR010 Hybrid", "lmu", 208.465],
  ["Nürburgring 24h", "BMW M4 GT3", "acc", 0],
  ["mount_panorama", "mercedes_amg_gt3_evo", "acc", 121.074],
  ["brands_hatch", "Mazda MX-5 Cup", "iracing", 59.623, "indy"],
] as const;
const sessions = (count: number) =>
  Array.from({ length: count }, (_, n) => {
    const [track_name, car_name, game, best_lap_time, track_layout] = drives[n % drives.length]!;
    return {
      session_id: count - n,
      track_name,
      car_name,
      car_model: car_name,
      started_at: 1773516900 - n * 90000,
      total_laps: best_lap_time ? 4 + ((n * 7) % 21) : 1,
      best_lap_time,
      average_lap_time: best_lap_time && best_lap_time + 0.934,
      consistency_std_dev: 0.61,
      game,
      session_type: 0,
      track_layout,
      is_wet: n % 9 === 4,
      is_continued: false,
    };
  });
const long = "Müller-Großmannsdörfer <img src=x onerror=alert(1)> 🏁 \u202eedoc ".repeat(8);

const model = (repository: string, size_mb: number, licence: string, installed = false) =>
  ({ url: `https://huggingface.co/${repository}`, size_mb, licence, licence_url: "https://example.org", installed }) as never;

export interface Picture {
  path: string;
  answers?: Recording;
  told?: { event: string; payload: unknown }[];
  stored?: Record<string, string>; // in the web view
  scrolled?: boolean; // to the end of the page
}

export const everything: Recording = {
  ...graphics,
  ...liveries,
  ...review,
  ...setups,
  ...noRig,
  ...broadcast,
  get_app_mode: "coaching",
  get_config: config,
  get_telemetry: null,
  get_focus_state: "flow",
  get_voice_model_info: model("Supertone/supertonic-3", 383, "OpenRAIL-M"),
  get_whisper_model_info: model("onnx-community/whisper-small", 374, "Apache 2.0", true),
  check_whisper_model_exists: true,
  get_ai_coach_status: { model_loaded: false, busy: false } as never,
  get_last_load_crash: null,
  get_whisper_status: { loaded: true, loading: false, error: "" },
  get_audio_input_devices: [{ name: "Headset microphone", is_default: true }],
  get_llm_model_info: ({ tier }) =>
    model(`bartowski/Llama-3.2-${tier}-Instruct-GGUF`, tier === "3B" ? 1925 : 770, "Llama 3.2 Community License", tier === "3B"),
  get_voice_status: { state: "ready", error: "" },
  localize_voice_names: [...firstNames.en.male, ...firstNames.en.female],
  has_audio_output: true,
  get_audio_output_devices: [
    { name: "Built-in Audio Analog Stereo", is_default: true },
    { name: "Headset", is_default: false },
  ],
  get_notices: [],
  detect_running_game: null,
  get_running_games: [],
  is_telemetry_off: false,
  is_telemetry_port_taken: false,
  get_unsaved_setup: null,
  lacks_base_setup: false,
  has_fixed_setup: false,
  connect_to_game: null,
  show_main_window: null,
  update_config: [],
  reload_acc_broadcasting: null,
  get_sessions_with_tips: sessions(1998),
  delete_session: null,
  get_log_folder: "/home/ada/.local/share/Corvex Durevarudu/Corvex Lumora/data/logs",
  get_cxm_profile_url: "https://service.example/profile",
  is_cxm_linked: false,
  get_driver_info: { verified: true, first_name: "Ada", last_name: "Apex", email: "ada@apex.example", elo: 1523.5, sr: 4.2 },
  list_support_tickets: [
    {
      ticketId: "T-1041",
      title: "No voice after a restart of the race",
      description: null,
      status: "answered",
      reply: "Thank you for the logs. The next version mends this.",
      appName: null,
      appVersion: null,
      os: null,
      createdAt: "2026-03-14T09:30:05Z",
    },
  ],
};
export const recording = (picture: Picture): Recording => ({ ...everything, ...picture.answers });

const connected = { event: "connection-status-changed", payload: { connected: true, game_id: "acc" } };
const running = { get_session_stats: {} as never, get_top_weakness: { recommendation: "Work on your exits." } as never };
const chose = (selected_game: string) => ({ get_config: { ...config, telemetry: { ...config.telemetry, selected_game } } });
const damaged = refused("database disk image is malformed");

// Every page in each of its states.
const overlayLayout = {
  selected_game: "acc",
  active_layout: "acc:race",
  stored_layouts: ["acc", "acc:race"],
  positioning: false,
  overlays: Object.fromEntries(Object.keys(catalogue).map((key) => [key, { enabled: key === "delta", opacity: 100, scale: 1 }])),
  available: Object.keys(catalogue).filter((key) => key !== "endurance_timer"),
} as unknown as Answer<"get_layout_editor_state">;

export const pictures: Record<string, Picture> = {
  ...broadcastPictures(config),
  "now-waiting": { path: "/" },
  "now-no-voice": { path: "/", answers: { get_voice_status: { state: "missing", error: "" } } },
  "now-other-game": { path: "/", answers: { get_running_games: ["lmu"] } },
  "now-telemetry-off": { path: "/", answers: { ...chose("f1"), get_running_games: ["f1"], is_telemetry_off: true } },
  "now-port-taken": { path: "/", answers: { ...chose("f1"), get_running_games: ["f1"], is_telemetry_port_taken: true } },
  "now-connected": { path: "/", told: [connected] },
  "now-driving": { path: "/", answers: { ...running, get_telemetry: frame }, told: [connected] },
  "now-unsteady": {
    path: "/",
    answers: { get_telemetry: { ...frame, track: "cota", car: "ks_lotus_72d" }, get_focus_state: "pressing" },
    told: [connected, { event: "performance-status-changed", payload: { status: "Unstable" } }],
  },
  "now-notices": {
    path: "/",
    answers: {
      get_telemetry: frame,
      get_notices: [
        { kind: "not_recording", file: "/home/ada/data/corvex_lumora.db", reason: "database or disk is full" },
        { kind: "set_aside", file: "/home/ada/data/settings.toml.backup.1773480605", reason: "TOML syntax error at line 3, column 2" },
      ],
    },
    told: [connected],
  },
  "now-paused": {
    path: "/",
    answers: {
      get_telemetry: { ...frame, game_session_status: "Paused" },
      get_config: {
        ...config,
        coaching: { ...config.coaching, enabled: false },
        audio: { ...config.audio, enabled: false },
      },
      get_layout_editor_state: { ...overlayLayout, hidden_by_hotkey: true },
    },
    told: [connected],
  },
  overlays: { path: "/drive/overlays", answers: { ...rig, get_layout_editor_state: overlayLayout } },
  "overlays-broadcast": { path: "/drive/overlays", answers: { get_layout_editor_state: overlayLayout, get_app_mode: "broadcast" } },
  pedals: { path: "/drive/pedals", answers: rig, stored: pedalsSetUp },
  "pedals-not-set-up": { path: "/drive/pedals" },
  "pedals-nothing": { path: "/drive/pedals", answers: { get_sessions_with_tips: [] } },
  "settings-controls": { path: "/settings/controls", answers: rig, stored: pedalsSetUp },
  "settings-controls-no-rig": { path: "/settings/controls", scrolled: true },
  "settings-controls-shakers": { path: "/settings/controls", answers: { get_config: { ...config, haptic: shakers } }, scrolled: true },
  "settings-coaching": { path: "/settings/coaching" },
  "settings-voice": { path: "/settings/voice" },
  "settings-ai-coach": { path: "/settings/ai-coach" },
  "now-load-crash": { path: "/", answers: { get_last_load_crash: { model_size: "3B", force_cpu: false } as never } },
  "settings-simulators": { path: "/settings/simulators" },
  "now-no-plugin": { path: "/", answers: chose("lmu") },
  "graphics-forza": { path: "/car/graphics", answers: chose("forza") },
  ...graphicsPictures,
  ...liveriesPictures,
  "settings-data": { path: "/settings/data" },
  "settings-account": { path: "/settings/account" },
  "settings-account-linked": { path: "/settings/account", answers: { is_cxm_linked: true } },
  "settings-account-no-service": { path: "/settings/account", answers: { get_cxm_profile_url: "" } },
  "now-refused": { path: "/", answers: { get_config: refused("Failed to save config: disk full") } },
  sessions: { path: "/review/sessions" },
  "sessions-one": { path: "/review/sessions", answers: { get_sessions_with_tips: sessions(1) } },
  "sessions-nothing": { path: "/review/sessions", answers: { get_sessions_with_tips: [] } },
  "sessions-cleaned-up": { path: "/review/sessions", answers: { get_delta_trace: null } },
  "sessions-loading": { path: "/review/sessions", answers: { get_sessions_with_tips: silent } },
  "sessions-refused": {
    path: "/review/sessions",
    answers: { get_sessions_with_tips: refused("database disk image is malformed") },
  },
  lap: { path: "/review/lap" },
  "lap-no-advice": { path: "/review/lap", answers: { get_session_report: { ...report, coaching_tips: [] } } },
  "lap-alone": { path: "/review/lap/2000/3", answers: { get_delta_trace: null } },
  "lap-without-positions": { path: "/review/lap/2000/3", answers: { get_lap_trace_3d: [] } },
  "lap-not-counted": { path: "/review/lap/2000/1" },
  "lap-joined-midway": { path: "/review/lap/2000/3", answers: { get_lap_trace_3d: joinedMidway } },
  "lap-nothing": { path: "/review/lap", answers: { get_latest_traced_lap: null } },
  "lap-refused": { path: "/review/lap/2000/3", answers: { get_session_report: damaged } },
  progress: { path: "/review/progress" },
  "progress-nothing": { path: "/review/progress", answers: { get_sessions_with_tips: [] } },
  "progress-refused": { path: "/review/progress", answers: { get_session_progression: damaged } },
  setup: { path: "/car/setup" },
  "setup-advisory": { path: "/car/setup", answers: { get_setup_plans: [advisory], get_applied_setup_changes: [] } },
  "setup-new-car": { path: "/car/setup", answers: newCar },
  "setup-unsaved": {
    path: "/car/setup",
    answers: { get_unsaved_setup: { game: "acc", folder: "C:\\Users\\Jörg\\Documents\\Assetto Corsa Competizione\\Setups", reason: "Access is denied." } },
  },
  "setup-nothing": {
    path: "/car/setup",
    answers: {
      get_sessions_with_tips: [],
      get_config: { ...config, setup_engineer: { ...config.setup_engineer, auto_apply_enabled: false } },
    },
  },
  "first-start": { path: "/", answers: { get_config: { ...config, onboarding_completed: false } } },
  "sessions-long": {
    path: "/review/sessions",
    answers: {
      get_sessions_with_tips: sessions(9).map((session) => ({ ...session, track_name: long, car_name: long, car_model: long })),
      get_session_report: { ...report, track: long, car: long, laps: [], map_trace: [], best_lap_id: null },
    },
  },
};
