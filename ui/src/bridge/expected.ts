// Commands and events that the pages use and the program does not offer yet, in the form of contract.ts.

export interface Commands {}

export interface Events {
  "coaching-throttle-changed": CoachingThrottle;
}

export interface CoachingThrottle {
  throttle_level: number;
  previous_level: number;
  performance_status: string;
  coaching_paused: boolean;
}
