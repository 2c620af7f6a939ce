import type { Button } from "../state/buttons.svelte";
import { keycaps } from "../state/keycaps";
import { text, texts } from "../state/texts.svelte";

// What is printed on a key, where that is not its stored name or a text "key.<name>"
const printed: Record<string, string> = {
  LeftArrow: "←", UpArrow: "↑", RightArrow: "→", DownArrow: "↓", Escape: "Esc", Return: "Enter",
  KpMultiply: "Num *", KpPlus: "Num +", KpMinus: "Num -", KpDelete: "Num .", KpDivide: "Num /",
};
// The same on an English keyboard, where others have signs and letters of their own
const english: Record<string, string> = {
  SemiColon: ";", Equal: "=", Comma: ",", Minus: "-", Dot: ".", Slash: "/", BackQuote: "`", Quote: "'",
  LeftBracket: "[", RightBracket: "]", BackSlash: "\\", IntlBackslash: "<",
};
const [f13, f24, firstHatButton] = [0x7c, 0x87, 256];

export function buttonName(button: Exclude<Button, "Disabled">): string {
  if ("Gamepad" in button) {
    const id = button.Gamepad.button_id;
    return id < firstHatButton ? text("button.numbered", { n: id + 1 }) : text("button.dpad", { way: "↑→↓←"[id % 4]! });
  }
  const { key_code: code, key_name: name } = button.Keyboard;
  if (code >= f13 && code <= f24) return `F${13 + code - f13}`;
  if (name.startsWith("Unknown")) return keycaps.of(code) ?? text("key.numbered", { n: code });
  if (name in english) return keycaps.of(code) ?? english[name]!;
  const plain = name.replace(/^(Key|Num)(?=.$)/, "").replace(/^Kp(?=\d$)/, "Num ").replace(/([a-z])(?!Gr)([A-Z])/, "$1 $2");
  return printed[name] ?? texts.find(`key.${name}`) ?? plain;
}
