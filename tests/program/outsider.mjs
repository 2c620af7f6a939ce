// Asks the stream server with clients that are not ours: Node's own HTTP, the package ws, and Chromium. It runs the
// bodies of async functions, one JSON text a line, which see all that is global here.
import { writeFileSync } from "node:fs";
import { request } from "node:http";
import { createInterface } from "node:readline";

import { openChromium, WebSocket } from "../../ui/pictures/chromium.mjs";

let browser;

Object.assign(globalThis, {
  kept: {}, // clients and pages, by name
  writeFileSync,

  http: (options, body) =>
    new Promise((resolve, reject) => {
      const answered = async (answer) => {
        const bytes = Buffer.concat(await answer.toArray());
        resolve({ status: answer.statusCode, headers: answer.headers, text: bytes.toString() });
      };
      request({ agent: false, ...options }, answered).on("error", reject).end(body ?? undefined);
    }),

  // Answers the status of the upgrade.
  join: (name, url, headers) =>
    new Promise((resolve, reject) => {
      const socket = new WebSocket(url, { headers });
      const client = (kept[name] = { socket, first: null, counts: {}, last: {}, closed: false });
      socket.on("message", (bytes) => {
        const type = /"type":"(\w+)"/.exec(bytes.subarray(0, 32))[1];
        client.first ??= bytes.toString();
        client.counts[type] = (client.counts[type] ?? 0) + 1;
        client.last[type] = bytes;
      });
      socket.on("open", () => resolve(101)).on("unexpected-response", (_, answer) => resolve(answer.statusCode));
      socket.on("close", () => (client.closed = true)).on("error", reject);
    }),

  open: async (name, url, size) => void (kept[name] = await (browser ??= await openChromium()).open(url, size ?? undefined)),
});

const AsyncFunction = (async () => {}).constructor;
for await (const line of createInterface({ input: process.stdin })) {
  const [body, given] = JSON.parse(line);
  const answer = await new AsyncFunction("given", body)(given).then((ok) => ({ ok: ok ?? null }), (error) => ({ error: String(error) }));
  console.log(JSON.stringify(answer));
}
process.exit();
