// A track and a car in one game, as the commands take them
export interface Combo {
  trackName: string;
  carName: string;
  game: string | null;
}
export const recent = 30; // sessions that a trend goes by
