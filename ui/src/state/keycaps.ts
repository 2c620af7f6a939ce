// The program knows a key by its place on an English keyboard. What is printed on it, "ü" and not "[", the page sees while
// the driver presses it to bind it.
let pressed: string | undefined; // the first one since the last `forget`
addEventListener("keydown", ({ key, repeat }) => void (repeat || (pressed ??= key)), true);

const place = (code: number) => `keycap.${code}`;

function keycap(key: string) {
  if (key.length > 1 || !key.trim()) return undefined; // "Dead", "Shift"
  const capital = key.toUpperCase(); // two letters for "ß", and for the Turkish "ı" what is printed on another key
  return capital.length === 1 && capital > "~" ? capital : key;
}

export const keycaps = {
  of: (code: number) => localStorage.getItem(place(code)) ?? undefined,
  forget: () => void (pressed = undefined),
  async keep(code: number) {
    if (!pressed) await new Promise((later) => setTimeout(later, 100)); // the program may hear of a key first
    if (!pressed) return;
    const shown = keycap(pressed);
    if (shown) localStorage.setItem(place(code), shown);
    else localStorage.removeItem(place(code));
  },
};
