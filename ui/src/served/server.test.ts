import { expect, test, vi } from "vitest";

import { openStream } from "./server";

test("a page leaves a socket that has fallen silent, and one that does not open, but not one that waits for a game", () => {
  vi.useFakeTimers();
  const sockets: FakeSocket[] = [];
  class FakeSocket {
    onopen?: () => void;
    onmessage?: (message: object) => void;
    isClosed = false;
    constructor() {
      sockets.push(this);
    }
    close = () => (this.isClosed = true);
  }
  vi.stubGlobal("WebSocket", FakeSocket);
  const opened: boolean[] = [];
  openStream({ message: () => {}, open: (isOpen) => opened.push(isOpen) });
  sockets[0]!.onopen!();
  vi.advanceTimersByTime(600_000);
  expect(sockets.length).toBe(1);

  for (let second = 0; second < 10; second++) (sockets[0]!.onmessage!({ data: '{"type":"telemetry"}' }), vi.advanceTimersByTime(1000));
  expect(sockets.length).toBe(1);
  vi.advanceTimersByTime(4000); // the network is gone
  expect([sockets.length, sockets[0]!.isClosed, opened]).toEqual([2, true, [true]]);
  vi.advanceTimersByTime(60_000);
  expect([sockets.length, opened.at(-1)]).toEqual([10, false]);
  sockets.at(-1)!.onopen!();
  expect(opened.at(-1)).toBe(true);
  vi.useRealTimers();
});
