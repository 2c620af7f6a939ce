import { cleanup, fireEvent, render, screen, within } from "@testing-library/svelte";
import { afterEach, expect, test } from "vitest";

import { pedalsSetUp, rig, shakers } from "../../../../pictures/controls";
import { config, everything } from "../../../../pictures/recordings";
import { play, type Recording } from "../../../bridge/recorded";
import Toasts from "../../../frame/Toasts.svelte";
import { buttonName } from "../../../parts/buttonName";
import { capture } from "../../../state/buttons.svelte";
import { pressedAxis } from "../../../state/pedals.svelte";
import { settings } from "../../../state/settings.svelte";
import Controls from "./Controls.svelte";

const patiently = { timeout: 20_000 };
afterEach(() => {
  cleanup();
  localStorage.clear();
});

async function open(recording: Recording) {
  const program = play({ ...everything, ...rig, ...recording });
  await settings.start();
  render(Controls);
  render(Toasts);
  await screen.findByText("F9", {}, patiently);
  return program;
}
const click = (role: string, name: string, words: string) => fireEvent.click(within(screen.getByRole(role, { name })).getByText(words));

test("a second capture begins only when the first has ended, and a moved button is pointed out", patiently, async () => {
  const f9 = rig.get_action_bindings[1]!.button;
  let end: (why: string) => void;
  let cancels = 0;
  const { asked } = await open({
    start_action_capture: ({ action }) => (action === "PushToTalk" ? (new Promise((_, fail) => (end = fail)) as never) : f9),
    cancel_action_capture: () => (++cancels > 1 && end("cancelled"), null), // the first overtakes its capture
    save_action_binding: null,
  });
  await click("group", "Push to talk", "Set");
  await screen.findByText("10 s");
  await click("group", "Race update", "Set");
  await screen.findByText(/was bound to “Coaching on\/off”/, {}, patiently);
  expect(cancels).toBe(2);
  expect(asked("save_action_binding")).toEqual([{ action: "RequestRaceUpdate", binding: f9 }]);
  expect(screen.queryByRole("alert")).toBeNull();
});

test("whoever binds a button learns which overlay it switches, too", patiently, async () => {
  const button = { Keyboard: { key_code: 121, key_name: "F10" } };
  await open({ start_action_capture: button, save_action_binding: null, get_overlay_hotkeys: [{ overlay_name: "pit-weather", button }, { overlay_name: "delta", button }] });
  await click("group", "Race update", "Set");
  await screen.findByText("This button is also bound to “Pit & Weather, Delta Timer”.", {}, patiently);
});

test.each(["Escape", "Tab"])("%s leaves a button as it is", patiently, async (key_name) => {
  const { asked } = await open({ start_action_capture: { Keyboard: { key_code: 0, key_name } }, save_action_binding: null });
  await click("group", "Race update", "Set");
  await expect.poll(() => asked("start_action_capture").length).toBe(1);
  await expect.poll(() => screen.queryByText("Cancel")).toBeNull();
  expect(asked("save_action_binding")).toEqual([]);
});

test("a key is called by what is printed on it", patiently, async () => {
  const name = async (key: string, key_code: number, key_name: string) => {
    const button = { Keyboard: { key_code, key_name } };
    play({ start_action_capture: () => (dispatchEvent(new KeyboardEvent("keydown", { key })), button) });
    await capture.start("PushToTalk");
    return buttonName(button);
  };
  expect(await name("ü", 219, "LeftBracket")).toBe("Ü");
  expect(await name("ß", 189, "Minus")).toBe("ß");
  expect(await name("!", 223, "Unknown")).toBe("!");
  expect(await name("-", 191, "Slash")).toBe("-");
  expect(await name("Dead", 191, "Slash")).toBe("/");
  expect(await name("ı", 222, "Quote")).toBe("ı");
  expect(await name("+", 107, "KpPlus")).toBe("Num +");
});

test("two buttons of one number are told apart by their devices", patiently, async () => {
  await open({});
  const shown = (name: string) => screen.getByRole("group", { name }).textContent;
  await expect.poll(() => shown("Push to talk")).toContain("FANATEC Podium Wheel Base DD1 Button 4");
  expect(shown("Show/hide overlays")).toContain("Button Box Button 4");
  expect(shown("Coaching on/off")).not.toMatch(/FANATEC|Box/);
});

test("a button whose wheel is not there says so until it comes", patiently, async () => {
  let names: typeof rig.get_controller_names = [];
  await open({ get_controller_names: () => names });
  const shown = () => screen.getByRole("group", { name: "Push to talk" }).textContent;
  await expect.poll(shown).toContain("Not connected Button 4");
  names = rig.get_controller_names;
  await expect.poll(shown, { timeout: 5000 }).toContain("FANATEC");
});

test("a stored pedal finds its device by name, wherever that stands now", patiently, async () => {
  localStorage.setItem("pedal.brake", pedalsSetUp["pedal.brake"]);
  localStorage.setItem("pedal.throttle", "{broken");
  const pedals = rig.get_brake_devices[0]!;
  const { asked } = await open({ get_brake_devices: [{ ...pedals, name: "Handbrake" }, { ...pedals, device_id: 1 }] });
  await screen.findByText("62%", {}, patiently);
  expect(asked("configure_brake_input")).toEqual([
    { pedal: "brake", deviceId: 1, deviceType: "raw_controller", axisType: "axis1", inverted: true, calibratedMin: 0.1, calibratedMax: 0.9 },
  ]);
});

test("the pedal is found that is pressed, though Windows had all of them in the middle", () => {
  const axes = (...raws: number[]) => raws.map((raw, n) => ({ device_id: 0, device_type: "raw_controller", axis_type: `axis${n}`, raw }));
  const atRest = axes(0.5, 0.5, 0.5);
  const found = [axes(0.5, 0.5, 0.5), axes(1, 1, 0.97), axes(1, 1, 0.9), axes(1, 1, 0.6)].map((now) => pressedAxis(atRest, now));
  expect(found.map((axis) => axis?.axis_type)).toEqual([undefined, undefined, undefined, "axis2"]);
  expect(found.at(-1)!.moved).toBeLessThan(0); // it rests at the upper end
});

test("an unplugged pedal is not replaced by another of its name", patiently, async () => {
  localStorage.setItem("pedal.brake", pedalsSetUp["pedal.brake"]);
  let present = [0, 1];
  const there = <Of extends object>(recorded: Of[]) => () => present.flatMap((device_id) => recorded.map((each) => ({ ...each, device_id })));
  await open({ get_pedal_axes: there(rig.get_pedal_axes), get_brake_devices: there(rig.get_brake_devices) });
  await screen.findByText("62%", {}, patiently);
  present = [1];
  await screen.findByText("Load Cell Pedals (not connected)", {}, patiently);
  present = [0, 1];
  await screen.findByText("62%", {}, patiently);
});

test("a pedal that comes while the page asks, and goes again, is gone", patiently, async () => {
  localStorage.setItem("pedal.brake", pedalsSetUp["pedal.brake"]);
  let looks = 0;
  await open({ get_pedal_axes: () => (looks++, []), get_brake_devices: () => (looks === 1 ? rig.get_brake_devices : []) });
  await screen.findByText("62%", {}, patiently);
  await screen.findByText("Load Cell Pedals (not connected)", {}, patiently);
});

test("a shaker whose device is gone stays, marked", patiently, async () => {
  const { asked } = await open({ get_config: { ...config, haptic: shakers }, reset_haptic_effect_intensities: null });
  await screen.findByText("Pedal amplifier (not connected)", {}, patiently);
  await click("region", "Seat", "Reset");
  expect(asked("reset_haptic_effect_intensities")).toEqual([]); // first comes a question
  await click("region", "Seat", "Reset");
  expect(asked("reset_haptic_effect_intensities")).toEqual([{ id: "1" }]);
});

test("both forms of a warning are shown", patiently, async () => {
  const { tell } = await open({});
  tell("coaching-warning", { message_key: "toast.coaching_disabled" } as never);
  tell("coaching-warning", { type: "new", message: "In its own words." } as never);
  await screen.findByText("Coaching is off.");
  await screen.findByText("In its own words.");
});

test("keys are called what is printed on them", () => {
  const names = { KeyA: "A", Num1: "1", Kp7: "Num 7", NumLock: "Num Lock", PageUp: "Page Up", AltGr: "AltGr", Dot: ".", Unknown: "Key 173" };
  for (const [key_name, name] of Object.entries(names)) expect(buttonName({ Keyboard: { key_code: 173, key_name } })).toBe(name);
});
