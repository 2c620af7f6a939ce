// In Chromium the wheel changes the number field that has the focus, unseen by who only wants to read on.
function leaveNumber({ target }: Event) {
  if (target instanceof HTMLInputElement && target.type === "number") target.blur();
}
addEventListener("wheel", leaveNumber, { capture: true, passive: true });
