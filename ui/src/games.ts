import { games, mapZ, sessionKinds } from "./bridge/names";

export { games, sessionKinds };

export const gameName = (id: string): string => games[id] ?? id;

export const zPointsUp = (id: string | null) => mapZ[id ?? ""] !== "down";
