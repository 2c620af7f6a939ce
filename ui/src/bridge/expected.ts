// Commands and events that the pages use and the program does not offer yet, in the form of contract.ts.

export interface Commands {
  connect_to_game(given: { gameId: string }): null;
  detect_running_game(): string | null;
  get_telemetry(): TelemetryData | null;
  show_main_window(): null;
}

export interface Events {
  "coaching-throttle-changed": CoachingThrottle;
  "coaching-tip-added": CoachingTipRow;
  "connection-status-changed": { connected: boolean; game_id: string; broadcasting_connected?: boolean | null };
  "session-changed": { session_phase: number; new_session: boolean };
}

export interface CoachingThrottle {
  throttle_level: number;
  previous_level: number;
  performance_status: string;
  coaching_paused: boolean;
}

export interface CoachingTipRow {
  tip_id: number;
  lap_number: number | null;
  text: string;
  reason: string | null;
  corner_id: string | null;
  created_at: number;
}

export interface TelemetryData {
  lap_number: number;
  is_valid_lap: boolean;
  fuel: number;
  fuel_capacity: number;
  fuel_estimated_laps: number;
  track: string;
  track_layout: string | null;
  car: string;
  normalized_position: number | null;
  last_lap_time_ms: number;
  current_lap_time_ms: number;
  delta_to_best_ms: number;
  session: { session_type: number | null; broadcasting_connected: boolean | null };
  opponents: { player_position: number; total_cars: number; player_best_lap_time_ms: number | null };
  game_session_status: "Active" | "Paused" | "MenuOrInactive" | "Replay" | "Unknown";
}
