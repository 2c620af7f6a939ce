// Commands and events that the pages use and the program does not offer yet, in the form of contract.ts.

export interface Commands {}

export interface Events {
  "coaching-throttle-changed": CoachingThrottle;
  "coaching-tip-added": CoachingTipRow;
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
