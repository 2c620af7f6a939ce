import type { OverlayLook, TrackBriefing } from "../bridge/contract";
import type { RoomNews } from "./announcer";
import type { Feeds } from "./kit";

// Where the frame of an overlay gets everything from: the program's bridge in a window, a socket on a stream page.
export interface Source {
  listen(to: { feeds(feeds: Feeds): void; look(look: OverlayLook): void; newSession(): void }): Promise<void>;
  texts(language: string): Promise<Record<string, string>>;
  briefing(track: string): Promise<TrackBriefing | null>;
  raceControl(since: number): Promise<RoomNews & { vsc: { active: boolean } }>;
  keepsLast?: boolean; // nothing fades when the feeds end
  badge?: (maker: string) => string;
  drag?(start: PointerEvent): void;
  draws?(anything: boolean): void; // hears it once it is known, and whenever it changes
}
