import type { PenaltyEvent } from "../bridge/contract";
import { carsOf, carsWith, isNumber, isToBegin, onlyCarWith } from "./field";
import type { Feeds, Penalty } from "./kit";
import type { Source } from "./source";

export interface RoomNews {
  penalties?: PenaltyEvent[] | null;
  server_ts_ms?: number | null;
}

const isSafetyCar = ({ command }: PenaltyEvent) => command === "vsc_start" || command === "vsc_end";

// What takes a penalty back names it in its id. It comes as a warning: for the service and for stations that know
// nothing of withdrawals that is one more line in the list, which changes nothing.
export const withdrawalOf = (id: string) => `withdrawn-${id}`;
const isWithdrawal = ({ id }: PenaltyEvent) => id.startsWith(withdrawalOf(""));

// Two stewards may decide on one incident before either has seen the other's penalty. Who gives two himself means two.
function isRepeat({ id, ts_ms, race_number, command, reason }: PenaltyEvent, other: PenaltyEvent) {
  const station = (of: string) => of.split("-").at(-1);
  const isSame = race_number && race_number === other.race_number && command === other.command && reason === other.reason;
  return isSame && Math.abs(ts_ms - other.ts_ms) < 30_000 && station(id) !== station(other.id);
}

const [heldMs, fadeMs, echoMs] = [20_000, 320, 25_000]; // of a card

// Those whose cards would still be up or to come. Stream software loads the page anew whenever its scene comes on air.
function stillDue(events: PenaltyEvent[], now: number) {
  let end = -Infinity;
  return events.filter(({ ts_ms }) => (end = Math.max(end, ts_ms) + heldMs + fadeMs) > now);
}

// What the stewards of all stations have decided, from one poll of their room to the next.
export class RoomLog {
  since = 0; // what to ask with
  #events = new Map<string, PenaltyEvent>();
  #hasAnswered = false;
  #silences = 0; // polls in a row that the room did not answer

  // Answers the new penalties. The first answer holds the whole race so far, and little of that is news.
  take({ penalties, server_ts_ms }: RoomNews): PenaltyEvent[] {
    const inOrder = [...(penalties ?? [])].sort((a, b) => a.ts_ms - b.ts_ms);
    this.#silences = server_ts_ms || penalties?.length ? 0 : this.#silences + 1;
    if (this.#silences) return [];
    const events: PenaltyEvent[] = [];
    for (const event of inOrder) {
      if (this.#events.has(event.id)) continue;
      const isNews = isWithdrawal(event) || !this.penalties.some((known) => isRepeat(event, known));
      this.#events.set(event.id, event);
      if (isNews) events.push(event);
    }
    const overlap = 2000; // for what the service was still storing when it answered
    this.since = Math.max(this.since, (server_ts_ms || (events.at(-1)?.ts_ms ?? 0)) - overlap);
    const given = events.filter((event) => !isSafetyCar(event) && !this.#isWithdrawn(event));
    const news = this.#hasAnswered ? given : stillDue(given, server_ts_ms || Infinity);
    this.#hasAnswered = true;
    return news;
  }

  // Those that stand. One that two stewards gave is listed once, and again when the first of the two is withdrawn.
  get penalties() {
    const standing: PenaltyEvent[] = [];
    for (const event of this.#events.values()) {
      if (isSafetyCar(event) || isWithdrawal(event) || this.#isWithdrawn(event)) continue;
      if (!standing.some((known) => isRepeat(event, known))) standing.push(event);
    }
    return standing;
  }
  #isWithdrawn = ({ id }: PenaltyEvent) => this.#events.has(withdrawalOf(id));

  // A room that has gone can never tell us that it is over.
  get safetyCar() {
    return this.#silences < 4 && [...this.#events.values()].filter(isSafetyCar).at(-1)?.command === "vsc_start";
  }
}

// One card at a time, in the order of arrival: the stewards' penalties and the game's own.
export class Announcer {
  // Each with the mark of what would only repeat it
  #queue: { card: Penalty; mark: string; isOld?: boolean }[] = [];
  #shown?: { card: Penalty; at: number };
  #shownAt = new Map<string, number>(); // by mark
  #tower: Feeds["timing_tower"];
  #begunAt?: number;
  #knownEvents?: Set<string>;

  // What the race before has left to tell is no news in this one.
  newSession() {
    [this.#queue, this.#shown, this.#tower] = [[], undefined, undefined];
  }

  // `now` is the room's time.
  hearStewards(penalties: PenaltyEvent[], now?: number | null) {
    for (const { race_number, label_long, reason, ts_ms } of penalties) {
      const mark = carsWith(race_number, carsOf(this.#tower)).length > 1 ? "" : race_number;
      const isOld = (now ?? 0) - ts_ms > heldMs;
      const [car_number, driver_name] = isNumber(race_number) ? [race_number, ""] : ["", race_number];
      this.#queue.push({ card: { car_number, driver_name, penalty: label_long, reason }, mark, isOld });
    }
  }

  // The game often repeats what a steward has just decided, in words of its own. Two penalties that it gives itself are two.
  hearGame({ timing_tower, race_events }: Feeds, now: number) {
    this.#tower = timing_tower ?? this.#tower;
    if (race_events === undefined) return;
    const penalties = (race_events ?? []).filter(({ event_type }) => event_type === "penalty").reverse();
    const mark = ({ timestamp, car_index, detail }: (typeof penalties)[number]) => `${timestamp} ${car_index} ${detail}`;
    for (const event of penalties.filter((each) => this.#knownEvents?.has(mark(each)) === false)) {
      const car_number = carsOf(this.#tower).find(({ id }) => id === event.car_index)?.car_number ?? "";
      const card = { car_number, driver_name: event.driver1 ?? "", penalty: event.detail ?? "", reason: "" };
      const own = `${car_number} ${card.penalty}`;
      if (car_number && (this.#hadCard(car_number, now) || this.#hadCard(own, now))) continue;
      this.#queue.push({ card, mark: own });
    }
    this.#knownEvents = new Set(penalties.map(mark));
  }

  cardAt(now: number): Penalty | null {
    const age = now - (this.#shown?.at ?? -Infinity);
    if (age < heldMs + fadeMs) return age < heldMs ? this.#shown!.card : null;
    // A page that has just been loaded hears of the drivers' names a moment later.
    if (!this.#tower && now - (this.#begunAt ??= now) < 2000) return null;
    // A page that is loaded on the way to the start hears of the race before, too.
    if (isToBegin(this.#tower)) this.#queue = this.#queue.filter(({ isOld }) => !isOld);
    const next = this.#queue.shift();
    if (!next) return null;
    const car = onlyCarWith(next.card.car_number || next.card.driver_name, carsOf(this.#tower));
    if (car) {
      next.card.driver_name ||= car.name;
      next.card.car_number ||= car.car_number ?? "";
    }
    // Who shares his name is listed with his number, and the card has that already.
    const ending = ` #${next.card.car_number}`;
    if (next.card.driver_name.endsWith(ending)) next.card.driver_name = next.card.driver_name.slice(0, -ending.length);
    this.#shown = { card: next.card, at: now };
    this.#shownAt.set(next.mark, now);
    return next.card;
  }

  #hadCard = (what: string, now: number) =>
    this.#queue.some(({ mark }) => mark === what) || now - (this.#shownAt.get(what) ?? -Infinity) < echoMs;
}

// Asks now and then again, never twice at once, also while the page is hidden: it may go on air at any moment.
export function poll(ms: number, ask: () => Promise<unknown>) {
  let isAsking = false;
  async function once() {
    if (isAsking) return;
    isAsking = true;
    await ask().catch(() => {}); // the program is away: what is shown stays
    isAsking = false;
  }
  void once();
  const timer = setInterval(once, ms);
  return () => clearInterval(timer);
}

export function followRaceControl(source: Source, show: (feed: Feeds["race_control"]) => void) {
  const [room, announcer] = [new RoomLog(), new Announcer()];
  let now: NonNullable<Feeds["race_control"]> = { penalty: null, safety_car: false };
  function update(safety_car = now.safety_car) {
    const penalty = announcer.cardAt(performance.now());
    if (penalty === now.penalty && safety_car === now.safety_car) return;
    show((now = { penalty, safety_car }));
  }
  const stopAsking = poll(2500, async () => {
    const answer = await source.raceControl(room.since);
    announcer.hearStewards(room.take(answer), answer.server_ts_ms);
    update(answer.vsc.active || room.safetyCar);
  });
  const turning = setInterval(() => update(), 80);
  return {
    hearGame: (feeds: Feeds) => announcer.hearGame(feeds, performance.now()),
    newSession: () => announcer.newSession(),
    stop: () => (stopAsking(), clearInterval(turning)),
  };
}
