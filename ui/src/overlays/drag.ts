import type { Monitor, Point, Size } from "../bridge/program";

const kept = (at: number, from: number, room: number) => Math.max(Math.min(at, from + room), from);

// Where a window goes that is held at a place of it, which counts as a share of its size: the page's own pixels are larger
// than the program's with Windows' "Text size". It stays on the pointer's monitor, where it will be dropped: of monitors
// that differ in scale, none begins where the one before it ends.
export function cornerUnder(pointer: Point, held: Point, size: Size, monitor: Monitor | null): Point {
  const corner = { x: pointer.x - held.x * size.width, y: pointer.y - held.y * size.height };
  if (!monitor) return corner;
  return {
    x: kept(corner.x, monitor.position.x, monitor.size.width - size.width),
    y: kept(corner.y, monitor.position.y, monitor.size.height - size.height),
  };
}
