import { createSubscriber } from "svelte/reactivity";

import type { ButtonAction, PttButtonBinding } from "../bridge/contract";
import { type Answer, program } from "../bridge/program";
import { every } from "./every";
import { keycaps } from "./keycaps";
import { text, texts } from "./texts.svelte";
import { toasts } from "./toasts.svelte";

export type Button = PttButtonBinding;

// Waiting for the driver to press a key or a button. The program has room for one such wait.
class Capture {
  purpose = $state<string>(); // of the one that runs
  secondsLeft = $state(0);
  #running: Promise<unknown> | undefined;
  #cancelled = false;

  // Nothing when it was cancelled, as by Esc, which no key of ours can be: games pause with it. Throws the key of a text
  // when no button came.
  async start(purpose: string): Promise<Button | undefined> {
    await this.cancel();
    [this.purpose, this.secondsLeft, this.#cancelled] = [purpose, 10, false];
    keycaps.forget();
    const clock = setInterval(() => (this.secondsLeft = Math.max(this.secondsLeft - 1, 0)), 1000);
    const pressed = program.start_action_capture({ action: purpose }).finally(() => {
      clearInterval(clock);
      this.purpose = this.#running = undefined;
    });
    const outcome = pressed.catch(() => {
      if (!this.#cancelled) throw "button.none_came";
      return undefined;
    });
    this.#running = outcome.catch(() => {});
    const button = await outcome;
    const key = button && button !== "Disabled" && "Keyboard" in button ? button.Keyboard : undefined;
    if (key) await keycaps.keep(key.key_code);
    return key && ["Escape", "Tab"].includes(key.key_name) ? undefined : button;
  }

  // Until it has ended: a cancel that overtakes its capture finds none.
  async cancel() {
    this.#cancelled = true;
    while (this.#running) {
      await program.cancel_action_capture();
      await Promise.race([this.#running, new Promise((later) => setTimeout(later, 100))]);
    }
  }
}
export const capture = new Capture();

// Both the wheel and the button box have a "Button 4".
class Controllers {
  #names = $state.raw<Answer<"get_controller_names">>();
  #look = () => program.get_controller_names().then((names) => (this.#names = names), () => {});
  #follow = createSubscriber(() => every(2000, this.#look));

  // Nothing for a key
  nameOf(button: Button) {
    if (button === "Disabled" || !("Gamepad" in button)) return undefined;
    this.#follow();
    const isIts = ({ device_id }: { device_id: number }) => device_id === button.Gamepad.device_id;
    return this.#names && (this.#names.find(isIts)?.name ?? text("button.not_connected"));
  }
}
export const controllers = new Controllers();

// Older settings write "pit-weather".
export const hotkeyOf = ({ overlay_name }: { overlay_name: string }) => overlay_name.replace("-", "_");

const same = (one: Button, other: Button) => JSON.stringify(one) === JSON.stringify(other);

// The actions and their buttons. Every row shows the same ones, since a button can move between them.
class Actions {
  all = $state.raw<Answer<"get_available_actions">>([]);
  #bindings = $state.raw<Answer<"get_action_bindings">>([]);
  #asking: Promise<void> | undefined;

  ask = () =>
    (this.#asking ??= Promise.all([program.get_available_actions(), program.get_action_bindings()])
      .then((answers) => void ([this.all, this.#bindings] = answers))
      .finally(() => (this.#asking = undefined)));

  info = (action?: ButtonAction) => this.all.find((info) => info.action === action);
  button = (action: ButtonAction) => this.#bindings.find((binding) => binding.action === action)?.button;

  // Answers the action that has lost the button. A binding that could not be saved holds all the same.
  async bind(action: ButtonAction, binding: Button) {
    const loser = this.#bindings.find((other) => other.action !== action && same(other.button, binding));
    await program.save_action_binding({ action, binding }).finally(this.ask);
    return this.info(loser?.action);
  }
  remove = (action: ButtonAction) => program.remove_action_binding({ action }).finally(this.ask);
}
export const actions = new Actions();

// One press may do several things, like showing two overlays. Whoever binds it is told what else it does.
export async function tellOtherUses(button: Button, newUse: string) {
  const [bound, hotkeys] = await Promise.all([program.get_action_bindings(), program.get_overlay_hotkeys(), actions.ask()]);
  const uses = [
    ...bound.map((each) => ({ button: each.button, use: each.action as string, name: actions.info(each.action)?.display_name ?? "" })),
    ...hotkeys.map((each) => ({ button: each.button, use: hotkeyOf(each), name: `overlay.title.${hotkeyOf(each)}` })),
  ];
  const others = uses.filter((each) => each.use !== newUse && same(each.button, button)).map(({ name }) => texts.say(name));
  if (others.length) toasts.show(text("button.shared", { uses: others.join(", ") }));
}
