// Printed from the program's own tables: ./test commands writes it anew. Do not edit.

export interface Commands {
  frontend_log(given: { message: string }): null;
  get_app_mode(): AppMode;
  get_coaching_languages(): [string, string][];
  get_config(): Config;
  get_corner_names(given: { track: string; game: string }): ViewerCornerName[];
  get_track_briefing(given: { trackName: string }): TrackBriefing | null;
  get_track_geometry(given: { track: string; game: string }): TrackGeometry | null;
  recompute_track_geometry(given: { track: string; game: string }): GeometryStats;
  save_config(given: { config: Config }): null;
  show_main_window(): null;
  update_config(given: { updates: unknown }): string[];
}

export interface Events {
  "coaching-config-changed": CoachingConfig;
}

export interface AICoachConfig {
  enabled: boolean;
  model_path: string;
  model_size: string;
  tts_voice: string;
  ptt_button: PttButtonBinding;
  action_bindings: ActionBinding[];
  force_cpu_mode: boolean;
  auto_start: boolean;
}
export interface ActionBinding {
  action: ButtonAction;
  button: PttButtonBinding;
}
export type AppMode = "coaching" | "broadcast";
export interface AudioConfig {
  enabled: boolean;
  volume: number;
  voice_pack: string;
  voice_language: string;
  output_device: string;
  input_device: string;
}
export type BanterLevel = "low" | "medium" | "high";
export interface BroadcastMarqueeSettings {
  ad_text: string;
  show_ad: boolean;
  scroll_speed: string;
}
export interface BroadcastSessionRules {
  pit_window_open_seconds: number | null;
  pit_window_close_seconds: number | null;
}
export type ButtonAction = "PushToTalk" | "ToggleCoaching" | "ToggleRaceEngineer" | "RequestRaceUpdate" | "ToggleOverlays" | "PositionOverlays" | "TogglePositioningMode";
export interface CoachingConfig {
  enabled: boolean;
  intensity: string;
  coaching_explanations: boolean;
  explain_the_why: boolean;
  dynamic_coaching: boolean;
  coach_every_corner: boolean;
  gear_call_every_corner: boolean;
  auto_throttle_performance: boolean;
  corner_naming: CornerNaming;
  levels: Record<string, CoachingLevel>;
}
export interface CoachingLevel {
  enabled: boolean;
  intensity: string;
  categories: Record<string, boolean>;
}
export interface CommentaryConfig {
  model_size: string;
  speak_aloud: boolean;
  voice: string;
  analyst_voice: string;
  banter: BanterLevel;
  car_naming: CornerNaming;
  audio_device: string;
}
export interface Config {
  telemetry: TelemetryConfig;
  database: DatabaseConfig;
  ui: UIConfig;
  coaching: CoachingConfig;
  audio: AudioConfig;
  ai_coach: AICoachConfig;
  commentary: CommentaryConfig;
  onboarding_completed: boolean;
  system_requirements_dismissed: boolean;
  lan_servers: LanServersConfig;
  system: SystemConfig;
  setup_engineer: SetupEngineerConfig;
  haptic: HapticConfig;
  livery: LiveryConfig;
}
export type CornerNaming = "names" | "numbers" | "both";
export interface CustomServer {
  name: string;
  ip: string;
  port: number;
  enabled: boolean;
}
export interface DatabaseConfig {
  wal_enabled: boolean;
  telemetry_retention_days: number;
  keep_pb_laps: boolean;
  auto_cleanup_on_startup: boolean;
  telemetry_max_gb: number;
  telemetry_keep_sessions: number;
  telemetry_size_cap_enabled: boolean;
}
export type DisplayUnits = "metric" | "imperial";
export interface GeometryStats {
  track: string;
  game: string;
  built: boolean;
  lap_count: number;
  station_count: number;
  low_confidence_stations: number;
  track_length: number;
  mean_width: number;
  elevation_range: number;
  message: string;
}
export interface HapticConfig {
  enabled: boolean;
  global_intensity: number;
  outputs: HapticOutputConfig[];
}
export interface HapticOutputConfig {
  id: string;
  output_type: string;
  label: string;
  device_name: string;
  channel: string;
  intensity: number;
  enabled: boolean;
  effect_overrides: Record<string, number>;
}
export interface LanServersConfig {
  enabled: boolean;
  custom_servers: CustomServer[];
  last_fetch_time: number;
  refresh_interval: number;
  hide_practice_servers: boolean;
}
export interface LiveryConfig {
  id_salt: string;
}
export interface OverlayConfig {
  enabled: boolean;
  opacity: number;
  x: number;
  y: number;
  scale: number;
  monitor: string | null;
}
export interface OverlayHotkey {
  overlay_name: string;
  button: PttButtonBinding;
}
export interface OverlayServerConfig {
  enabled: boolean;
  port: number;
  update_rate_hz: number;
  password: string;
  race_control_pin: string;
  bind_lan: boolean;
  race_control_room_id: string;
  race_control_room_token: string;
  race_control_token_created_at_ms: number;
  race_control_share_to_website: boolean;
  session_rules: BroadcastSessionRules;
  vsc: VirtualSafetyCarSettings;
}
export interface OverlaysConfig {
  session_coach: OverlayConfig;
  coaching: OverlayConfig;
  delta: OverlayConfig;
  pit_weather: OverlayConfig;
  tires: OverlayConfig;
  fuel: OverlayConfig;
  standings: OverlayConfig;
  driver_tower: OverlayConfig;
  weather: OverlayConfig;
  stint: OverlayConfig;
  pit_strategy: OverlayConfig;
  timing_tower: OverlayConfig;
  focus_driver: OverlayConfig;
  battle_box: OverlayConfig;
  race_progress: OverlayConfig;
  live_telemetry: OverlayConfig;
  broadcast_marquee: OverlayConfig;
  pit_tracker: OverlayConfig;
  weather_conditions: OverlayConfig;
  race_events: OverlayConfig;
  track_briefing: OverlayConfig;
  driver_comparison: OverlayConfig;
  penalty_announcement: OverlayConfig;
  race_stats: OverlayConfig;
  track_map: OverlayConfig;
  replay_indicator: OverlayConfig;
  speedometer: OverlayConfig;
  speedometer_pro: OverlayConfig;
  corner_name: OverlayConfig;
  steering_smoothness: OverlayConfig;
  gforce_meter: OverlayConfig;
  corner_score: OverlayConfig;
  input_trace: OverlayConfig;
  sector_comparison: OverlayConfig;
  corner_approach: OverlayConfig;
  brake_point_marker: OverlayConfig;
  wheel_slip: OverlayConfig;
  proximity_radar: OverlayConfig;
  damage_indicator: OverlayConfig;
  oversteer_trace: OverlayConfig;
  setup_engineer: OverlayConfig;
  setup_engineer_bar: OverlayConfig;
  endurance_timer: OverlayConfig;
  driver_bar: OverlayConfig;
}
export type PerformanceMode = "auto" | "ultra" | "full" | "balanced" | "efficiency";
export type PttButtonBinding = { "Keyboard": { key_code: number; key_name: string } } | { "Gamepad": { device_id: number; button_id: number } } | "Disabled";
export interface SetupEngineerConfig {
  auto_apply_enabled: boolean;
  pit_strategy_enabled: boolean;
}
export interface Station {
  s: number;
  cx: number | null;
  cy: number | null;
  cz: number | null;
  half_width_l: number;
  half_width_r: number;
  heading: number | null;
  curvature: number;
  banking: number;
  elevation: number | null;
  sample_count: number;
  confidence: number;
}
export interface SystemConfig {
  use_bundled_webview2: boolean;
  performance_mode: PerformanceMode;
  keyring_migration_done: boolean;
}
export interface TelemetryConfig {
  selected_game: string;
  acc_broadcasting_port: number;
  acc_broadcasting_password: string;
  spectator_mode: boolean;
  forza_udp_port: number;
  f1_udp_port: number;
}
export interface TrackBriefing {
  name: string;
  country: string;
  location_city: string;
  length_km: number;
  character: string;
  signature_corners: string[];
}
export interface TrackGeometry {
  track: string;
  game: string;
  version: number;
  lap_count: number;
  track_length: number;
  step_m: number;
  updated_at: number;
  stations: Station[];
}
export interface UIConfig {
  theme: string;
  overlays: OverlaysConfig;
  overlays_per_game: Record<string, OverlaysConfig>;
  active_overlay_layout: string;
  always_display_overlays: boolean;
  main_window_x: number | null;
  main_window_y: number | null;
  layout_editor_x: number | null;
  layout_editor_y: number | null;
  transparent_overlays: boolean;
  vr_capture_mode: boolean;
  open_overlay_windows: string[];
  broadcast_marquee: BroadcastMarqueeSettings;
  overlay_server: OverlayServerConfig;
  overlay_hotkeys: OverlayHotkey[];
  units: DisplayUnits;
}
export interface ViewerCornerName {
  name: string;
  start_m: number;
  end_m: number;
}
export interface VirtualSafetyCarSettings {
  speed_limit_kmh: number;
  speed_tolerance_kmh: number;
  time_tolerance_ms: number;
}
