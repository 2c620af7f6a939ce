// Looks now and then again and again, for as long as somebody can see it. Answers the function that stops it:
//
//     $effect(() => every(250, look));
//
// The program runs beside a game that wants the whole machine. A window that the game covers does not know it,
// so one without the focus looks once a second at most.
export function every(ms: number, look: () => unknown) {
  let timer: ReturnType<typeof setTimeout>;
  function again() {
    clearTimeout(timer);
    if (document.hidden) return;
    timer = setTimeout(again, document.hasFocus() ? ms : Math.max(ms, 1000));
    void look();
  }
  again();
  document.addEventListener("visibilitychange", again);
  return () => {
    clearTimeout(timer);
    document.removeEventListener("visibilitychange", again);
  };
}
