// Looking things up in lists that rise: samples by their distance or their time.

// The place of the first item at or beyond `wanted`, else of the last one.
export function placeOf<Item>(items: Item[], key: (item: Item) => number, wanted: number): number {
  let [low, high] = [0, items.length - 1];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (key(items[middle]!) < wanted) low = middle + 1;
    else high = middle;
  }
  return low;
}

// `value` where `key` is `wanted`, between the two items around it. The list must not be empty.
export function between<Item>(items: Item[], key: (item: Item) => number, wanted: number, value: (item: Item) => number) {
  const place = placeOf(items, key, wanted);
  const [from, to] = [items[Math.max(place - 1, 0)]!, items[place]!];
  const share = Math.min(Math.max((wanted - key(from)) / (key(to) - key(from) || 1), 0), 1);
  return value(from) + share * (value(to) - value(from));
}

// A stored lap may begin before the line and end behind it: its own samples, each further on than the last.
export function ownSamples<Item>(samples: Item[], distance: (item: Item) => number): Item[] {
  const half = samples.reduce((most, sample) => Math.max(most, distance(sample)), 0) / 2;
  const runs: Item[][] = [[]];
  for (const sample of samples) {
    const last = runs.at(-1)!.at(-1);
    const step = last ? distance(sample) - distance(last) : 1;
    if (last && Math.abs(step) > half) runs.push([sample]);
    else if (step > 0) runs.at(-1)!.push(sample);
  }
  return runs.reduce((longest, run) => (run.length > longest.length ? run : longest));
}
