import type { Commands, Events } from "./contract";

export type { Commands, Events };

export interface Point {
  x: number;
  y: number;
}
export interface Size {
  width: number;
  height: number;
}
export interface Monitor {
  position: Point;
  size: Size;
}

// What the web view gives to every page of ours.
export interface Shell {
  opener: { reveal(path: string): Promise<void> };
  invoke(command: string, given?: object): Promise<unknown>;
  app: { name(): Promise<string>; version(): Promise<string> };
  window?: { setPosition(x: number, y: number): Promise<null>; outerPosition(): Promise<Point>; innerSize(): Promise<Size> };
  windows?: { cursorPosition(): Promise<Point>; monitorAtPoint(x: number, y: number): Promise<Monitor | null> };
  isClear?: boolean; // a page is see-through where it draws nothing
  process: { restart(): Promise<null> };
  updater: {
    check(): Promise<{ version: string; notes: string; failure?: string | null } | null>;
    download(): Promise<null>;
    install(): Promise<null>;
  };
  events: { listen(event: string, hear: (payload: unknown) => void): Promise<() => void> };
}
declare global {
  interface Window {
    shell: Shell;
  }
}

export type Answer<Name extends keyof Commands> = ReturnType<Commands[Name]>;

// The program behind the pages. Every command is a function of it, and throws what the command refuses with:
//
//     const sessions = await program.get_sessions_with_tips({ games: ["acc"] });
export const program = new Proxy({}, {
  get: (_, command: string) => (given: object = {}) => window.shell.invoke(command, given),
}) as { [Name in keyof Commands]: (...given: Parameters<Commands[Name]>) => Promise<Answer<Name>> };

// An event that comes before anyone listens is lost. So: listen first, then ask.
export function listen<Name extends keyof Events>(event: Name, hear: (payload: Events[Name]) => void) {
  return window.shell.events.listen(event, hear as (payload: unknown) => void);
}
