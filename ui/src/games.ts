import { games, mapZ } from "./bridge/names";

export { games };

export const gameName = (id: string): string => games[id] ?? id;

export const zPointsUp = (id: string | null) => mapZ[id ?? ""] !== "down";
