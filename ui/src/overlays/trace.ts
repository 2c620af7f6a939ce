// What a window draws of a trace after a message, which brings only the latest samples, or now and then all of them.
// `end` counts how many there have been.
export function continued<Trace extends { end: number }>(before: Trace | null, news: Trace | null): Trace | null {
  if (!before || !news) return news;
  const fresh = news.end - before.end;
  const series = Object.entries(news).map(([name, latest]) => {
    const known = before[name as keyof Trace];
    const goesOn = Array.isArray(latest) && Array.isArray(known) && latest.length < 150 && latest.length <= known.length;
    // Otherwise it is another session's, or the page has slept.
    const fits = goesOn && fresh >= 0 && fresh <= latest.length;
    return [name, fits ? [...known, ...latest.slice(latest.length - fresh)].slice(-150) : latest];
  });
  return Object.fromEntries(series) as Trace;
}
