import { render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";

import german from "../../../assets/texts/pages/de.json";
import { config, everything } from "../../pictures/recordings";
import { play } from "../bridge/recorded";
import { settings } from "../state/settings.svelte";
import { texts } from "../state/texts.svelte";
import SwitchOnTelemetry from "./SwitchOnTelemetry.svelte";

test("what to switch on in a game is told in the driver's language, with the port that we listen to", async () => {
  play({ ...everything, get_ui_texts: german as never });
  await settings.start();
  await texts.speak("de");
  const { forza_udp_port, f1_udp_port } = settings.config.telemetry;
  for (const [game, told] of [
    ["forza", `Datenausgabe (Data Out) an, zu 127.0.0.1, Port ${forza_udp_port}`],
    ["f1", `Einstellungen, Telemetrie: UDP an, IP-Adresse 127.0.0.1, Port ${f1_udp_port}`],
    ["ams2", "Gemeinsamer Speicher (Shared Memory) „Project CARS 2“"],
  ] as const) {
    const page = render(SwitchOnTelemetry, { game });
    expect(screen.getByRole("status").textContent).toContain(told);
    page.unmount();
  }
});

test.each([
  ["f1", 20777, false],
  ["f1", 20778, true],
  ["forza", 5300, false],
  ["forza", 5301, true],
])("a port that another program may forward to is not asked for in the game without a word: %s, %i", async (game, port, isTold) => {
  play({ ...everything, get_config: { ...config, telemetry: { ...config.telemetry, f1_udp_port: port, forza_udp_port: port } } });
  await settings.start();
  await texts.speak("en-us");
  render(SwitchOnTelemetry, { game });
  expect(screen.getByRole("status").textContent.includes("leave the port in the game as it is")).toBe(isTold);
});
