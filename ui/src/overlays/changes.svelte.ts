// True for a while after the value has changed. For a component's start.
export function justChanged(value: () => unknown, ms: number) {
  const changed = $state({ now: false });
  let first = true;
  $effect(() => {
    value();
    changed.now = !first;
    first = false;
    const over = setTimeout(() => (changed.now = false), ms);
    return () => clearTimeout(over);
  });
  return changed;
}
