export function circle(x: number, y: number, radius: number) {
  const path = new Path2D();
  path.arc(x, y, radius, 0, 2 * Math.PI);
  return path;
}

// Where a place of the world is drawn, so that all of these fit into the middle of the picture.
export function fitted(places: { x: number; z: number }[], width: number, height: number, margin: number) {
  const extent = (values: number[]) => [Math.min(...values), Math.max(...values)] as const;
  const [[left, right], [top, bottom]] = [extent(places.map(({ x }) => x)), extent(places.map(({ z }) => z))];
  const scale = Math.min((width - 2 * margin) / (right - left || 1), (height - 2 * margin) / (bottom - top || 1));
  return ({ x, z }: { x: number; z: number }): [number, number] =>
    [width / 2 + (x - (left + right) / 2) * scale, height / 2 + (z - (top + bottom) / 2) * scale];
}
