// The recorded pages in the web view's own engine: a small browser under a display of its own, driven from here.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";

import { svelte } from "@sveltejs/vite-plugin-svelte";
import { build, preview } from "vite";

const engine = "/usr/lib/x86_64-linux-gnu/webkit2gtk-4.1/MiniBrowser";
const soon = () => new Promise((resolve) => setTimeout(resolve, 50));

export async function openBrowser({ width = 1300, height = 900, scale = 1 } = {}) {
  const folder = await mkdtemp(`${tmpdir()}/pages-`);
  await build({
    configFile: false, // that one is for tests, too
    plugins: [svelte()],
    build: { outDir: folder, emptyOutDir: true, target: "safari16", chunkSizeWarningLimit: 700, rollupOptions: { input: "pictures/index.html" } },
    logLevel: "warn",
  });
  const server = await preview({ configFile: false, build: { outDir: folder }, preview: { port: 0, host: "127.0.0.1" } });
  const pages = `http://127.0.0.1:${server.httpServer.address().port}/pictures/`;

  const screen = `${width * scale}x${(height + 100) * scale}x24`; // the window is higher than the page by its tool bar
  const display = spawn("Xvfb", ["-displayfd", "3", "-screen", "0", screen, "-nolisten", "tcp"], {
    stdio: ["ignore", "ignore", "ignore", "pipe"],
  });
  const number = Number((await once(display.stdio[3], "data"))[0]);
  const port = 20000 + number;
  const driver = spawn("WebKitWebDriver", [`--port=${port}`], {
    stdio: "ignore",
    env: { ...process.env, DISPLAY: `:${number}`, GDK_SCALE: String(scale), TZ: "UTC" },
  });

  const stop = () => (driver.kill(), display.kill());
  process.once("exit", stop); // also when something below fails

  async function call(method, path, body) {
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, { method, body: body && JSON.stringify(body) });
    const { value } = await answer.json();
    if (!answer.ok) throw new Error(`${method} ${path}: ${value.message}`);
    return value;
  }
  while (!(await call("GET", "/status").catch(() => null))) await soon();
  const { sessionId } = await call("POST", "/session", {
    capabilities: { alwaysMatch: { "webkitgtk:browserOptions": { binary: engine, args: ["--automation"] } } },
  });
  const session = `/session/${sessionId}`;
  const run = (script) => call("POST", `${session}/execute/sync`, { script, args: [] });

  await call("POST", `${session}/window/rect`, { x: 0, y: 0, width, height });
  const [w, h] = await run("return [innerWidth, innerHeight]");
  await call("POST", `${session}/window/rect`, { x: 0, y: 0, width: 2 * width - w, height: 2 * height - h });
  while ((await run("return `${innerWidth}x${innerHeight}`")) !== `${width}x${height}`) await soon();

  return {
    run,
    async names() {
      await call("POST", `${session}/url`, { url: pages });
      return run("return [...document.links].map((link) => link.search.slice(1))");
    },
    // A picture's page, as soon as it stands still
    async show(name, language = "en-us") {
      await call("POST", `${session}/url`, { url: `${pages}?${name}&${language}` });
      while (!(await run("return 'ready' in document.documentElement.dataset"))) await soon();
    },
    picture: async () => Buffer.from(await call("GET", `${session}/screenshot`), "base64"),
    // "Tab", "ArrowDown" or a letter, one after the other
    async press(...keys) {
      const codes = { Tab: "\ue004", Enter: "\ue007", Space: " ", ArrowUp: "\ue013", ArrowDown: "\ue015", End: "\ue010" };
      const actions = keys.flatMap((key) =>
        ["keyDown", "keyUp"].map((type) => ({ type, value: codes[key] ?? key })),
      );
      await call("POST", `${session}/actions`, { actions: [{ type: "key", id: "keys", actions }] });
    },
    async close() {
      await call("DELETE", session).catch(() => {});
      stop();
      server.httpServer.close();
      await rm(folder, { recursive: true });
    },
  };
}
