// The web view's own engine, driven from a script: a small browser under a display of its own.
import { spawn } from "node:child_process";
import { once } from "node:events";

const browser = "/usr/lib/x86_64-linux-gnu/webkit2gtk-4.1/MiniBrowser";

export async function openBrowser({ width, height, scale = 1 }) {
  const screen = `${width * scale + 200}x${(height + 200) * scale}x24`;
  const display = spawn("Xvfb", ["-displayfd", "3", "-screen", "0", screen, "-nolisten", "tcp"], {
    stdio: ["ignore", "ignore", "ignore", "pipe"],
  });
  const [number] = await once(display.stdio[3], "data");
  const port = 20000 + Number(number);
  const driver = spawn("WebKitWebDriver", [`--port=${port}`], {
    stdio: "ignore",
    env: { ...process.env, DISPLAY: `:${String(number).trim()}`, GDK_SCALE: String(scale), GTK_THEME: "Adwaita" },
  });
  const close = () => (driver.kill(), display.kill());

  async function call(method, path, body) {
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, { method, body: body && JSON.stringify(body) });
    const { value } = await answer.json();
    if (!answer.ok) throw new Error(`${method} ${path}: ${value.message}`);
    return value;
  }
  for (let tries = 0; ; ++tries) {
    try {
      await call("GET", "/status");
      break;
    } catch (error) {
      if (tries > 100) throw (close(), error);
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
  }
  const options = { binary: browser, args: ["--automation"] };
  const { sessionId } = await call("POST", "/session", {
    capabilities: { alwaysMatch: { "webkitgtk:browserOptions": options } },
  });
  const session = `/session/${sessionId}`;
  const run = (script, ...args) => call("POST", `${session}/execute/sync`, { script, args });

  // The window is larger than the page by its tool bar.
  await call("POST", `${session}/window/rect`, { x: 0, y: 0, width, height });
  const [w, h] = await run("return [innerWidth, innerHeight]");
  await call("POST", `${session}/window/rect`, { x: 0, y: 0, width: 2 * width - w, height: 2 * height - h });

  return {
    run,
    open: (url) => call("POST", `${session}/url`, { url }),
    async until(script) {
      for (let tries = 0; !(await run(script)); ++tries) {
        if (tries > 100) throw new Error(`never came true: ${script}`);
        await new Promise((resolve) => setTimeout(resolve, 50));
      }
    },
    picture: async () => Buffer.from(await call("GET", `${session}/screenshot`), "base64"),
    async close() {
      await call("DELETE", session).catch(() => {});
      close();
    },
  };
}
