import type { RoomNews } from "../overlays/announcer";
import type { VscStatus } from "../bridge/contract";

// The server that the page came from.

export class Refusal extends Error {
  constructor(message: string, readonly status = 0) {
    super(message);
  }
}

// Without an answer nobody knows: the order may have arrived, or still wait in the network.
export const isSilence = (failure: unknown) => failure instanceof Refusal && !failure.status;

// Throws a Refusal, with words for people. A body makes it a POST.
export async function ask<Answer>(path: string, body?: object, pin = ""): Promise<Answer> {
  const patience = new AbortController();
  const timer = setTimeout(() => patience.abort(), 10_000);
  const headers = { "Content-Type": "application/json", ...(pin && { "X-Race-Control-Pin": pin }) };
  try {
    const answer = await fetch(path, { signal: patience.signal, ...(body && { method: "POST", headers, body: JSON.stringify(body) }) });
    if (answer.ok) return await answer.json();
    const isJson = answer.headers.get("Content-Type") === "application/json";
    throw new Refusal(isJson ? (await answer.json()).error : await answer.text(), answer.status);
  } catch (failure) {
    throw failure instanceof Refusal ? failure : new Refusal("Corvex Castora does not answer.");
  } finally {
    clearTimeout(timer);
  }
}

export type RoomAnswer = RoomNews & { ok: boolean; reason?: string; error?: string };
export const pollRoom = (since: number) => ask<RoomAnswer>(`/api/race-control/poll-penalties?since=${since}`);
export const safetyCarStatus = async () => (await ask<{ status: VscStatus }>("/api/race-control/vsc/status")).status;

// The server opens no socket for a page that was found by a name: anybody can point one at it.
const isAddress = /^(localhost|[\d.]+|\[.+\])$/i.test(location.hostname);
export const wrongAddress = isAddress ? "" : "Open this page by the computer's IP address. By its name it gets nothing of the race.";

export const backOff = (attempts: number) => Math.min(1000 * 2 ** attempts, 30_000);

interface Listener {
  // `read` parses the message: thirty large ones come a second, and few pages need them all.
  message(type: string, read: () => any): void;
  open?(isOpen: boolean): void;
}

// Never gives up: a page on air has to come back by itself, however long the program was away.
export function openStream(listener: Listener, delay = backOff) {
  const patience = 5000; // ms
  let attempts = 0;
  let retry = delay;
  function connect() {
    const socket = new WebSocket(`${location.protocol === "https:" ? "wss:" : "ws:"}//${location.host}/ws`);
    let silence = setTimeout(lose, patience);
    function leave() {
      clearTimeout(silence);
      socket.onopen = socket.onmessage = socket.onclose = null;
      socket.close(); // without a network that takes long
    }
    function lose() {
      leave();
      listener.open?.(false);
      setTimeout(connect, retry(attempts++));
    }
    socket.onopen = () => {
      clearTimeout(silence); // there may be no game for hours
      [attempts, retry] = [0, delay];
      listener.open?.(true);
    };
    socket.onmessage = ({ data }) => {
      // The game is gone, or the network: a socket would notice its return up to a minute later.
      clearTimeout(silence);
      silence = setTimeout(() => {
        retry = () => 2000; // a program that has ended says so, and may be away for hours
        leave();
        connect();
      }, patience);
      listener.message(/^\{"type":"(\w+)"/.exec(data)?.[1] ?? "", () => JSON.parse(data).data);
    };
    socket.onclose = lose;
  }
  connect();
}
