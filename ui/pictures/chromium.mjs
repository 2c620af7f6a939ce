// Chromium, which is what stream software embeds, driven over its DevTools socket.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { createRequire } from "node:module";
import { tmpdir } from "node:os";

// Not by its name: under Vitest that would be the package's empty shell for browsers.
export const WebSocket = createRequire(import.meta.url)("../node_modules/ws/index.js");

export async function openChromium() {
  const profile = mkdtempSync(`${tmpdir()}/chromium-`);
  const flags = ["--no-sandbox", "--no-proxy-server", "--disable-gpu", "--remote-debugging-port=0", `--user-data-dir=${profile}`];
  const browser = spawn("chromium-headless-shell", flags, { stdio: ["ignore", "ignore", "pipe"], detached: true });
  const stop = () => browser.exitCode === null && browser.signalCode === null && process.kill(-browser.pid, "SIGKILL");
  process.once("exit", stop);
  const address = await new Promise((resolve, reject) => {
    let printed = "";
    browser.stderr.on("data", (more) => /ws:\S+\n/.test((printed += more)) && resolve(/ws:\S+/.exec(printed)[0]));
    browser.once("exit", () => reject(new Error(printed)));
  });
  const socket = new WebSocket(address);
  await once(socket, "open");

  const [waiting, listeners] = [new Map(), new Map()];
  let calls = 0;
  socket.on("error", () => {}).on("message", (text) => {
    const { id, result, error, sessionId, method, params } = JSON.parse(text);
    if (id) waiting.get(id)(error ? Promise.reject(new Error(error.message)) : result);
    else listeners.get(sessionId)?.(method, params);
  });
  const call = (method, params, sessionId) =>
    new Promise((resolve) => (waiting.set(++calls, resolve), socket.send(JSON.stringify({ id: calls, method, params, sessionId }))));

  return {
    // Without a size: as large as a director's screen
    async open(url, { width, height } = { width: 1280, height: 800 }) {
      const { targetId } = await call("Target.createTarget", { url: "about:blank" });
      const { sessionId } = await call("Target.attachToTarget", { targetId, flatten: true });
      const page = pageOf((method, params) => call(method, params, sessionId), new URL(url).host);
      listeners.set(sessionId, page.hear);
      await page.load(url, width, height);
      return { ...page, close: () => call("Target.closeTarget", { targetId }) };
    },
    async close() {
      stop();
      await once(browser, "exit");
      rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

function pageOf(call, host) {
  const faults = []; // errors in the console, and dialogs
  async function run(expression) {
    const { result, exceptionDetails } = await call("Runtime.evaluate", { expression, awaitPromise: true, returnByValue: true });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }
  return {
    faults,
    run,
    hear(method, told) {
      if (method === "Runtime.exceptionThrown") faults.push(told.exceptionDetails.exception?.description);
      if (method === "Runtime.consoleAPICalled" && told.type === "error") faults.push(told.args[0]?.value);
      const isFault = told?.entry?.level === "error" && !told.entry.url?.endsWith("/verify-pin"); // a refused PIN is an answer
      if (method === "Log.entryAdded" && isFault) faults.push(`${told.entry.text} ${told.entry.url}`);
      if (method === "Page.javascriptDialogOpening") faults.push(`dialog: ${told.message}`);
    },
    async load(url, width, height) {
      await Promise.all([
        ...["Runtime", "Log", "Page"].map((domain) => call(`${domain}.enable`)),
        call("Emulation.setDeviceMetricsOverride", { width, height, deviceScaleFactor: 1, mobile: false }),
        call("Emulation.setDefaultBackgroundColorOverride", { color: { r: 0, g: 0, b: 0, a: 0 } }),
        call("Emulation.setFocusEmulationEnabled", { enabled: true }),
      ]);
      await call("Page.navigate", { url });
    },
    // In every document that is loaded from now on, frames included, before its own scripts
    runFirst: (source) => call("Page.addScriptToEvaluateOnNewDocument", { source }),
    text: () => run("document.body?.innerText ?? ''"),
    scrolls: () => run("document.documentElement.scrollWidth > innerWidth || document.documentElement.scrollHeight > innerHeight"),
    foreignRequests: async () =>
      (await run("performance.getEntriesByType('resource').map(({ name }) => name)")).filter((url) => new URL(url).host !== host),
    // With the mouse, on the first enabled button that has these words. False: there is none yet.
    async click(words, among = "button") {
      const place = await run(`(() => {
        const button = [...document.querySelectorAll(${JSON.stringify(among)})].find((b) => !b.disabled && b.innerText.includes(${JSON.stringify(words)}));
        button?.scrollIntoView({ block: "center" });
        const box = button?.getBoundingClientRect();
        return box && { x: box.x + box.width / 2, y: box.y + box.height / 2 };
      })()`);
      if (!place) return false;
      await Promise.all(["mousePressed", "mouseReleased"].map((type) => call("Input.dispatchMouseEvent", { type, ...place, button: "left", clickCount: 1 })));
      return true;
    },
    type: (text) => call("Input.insertText", { text }),
    paste: () => call("Input.dispatchKeyEvent", { type: "keyDown", commands: ["paste"] }),
    picture: async () => (await run("document.fonts.ready"), Buffer.from((await call("Page.captureScreenshot")).data, "base64")),
  };
}
