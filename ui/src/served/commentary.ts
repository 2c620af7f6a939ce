import type { Answer } from "../bridge/program";

// What the stream server tells of the booth
export interface CommentaryState {
  ai_live: boolean;
  go_live: boolean;
  labels: { ai: string | null; neutral: string | null };
  request_id: string | null;
  speak_aloud: boolean;
  status: Answer<"get_commentary_status">["status"];
}

export interface TranscriptLine {
  created_at_ms: number;
  event_time_ms: number;
  speaker: "lead" | "analyst";
  text: string;
}
