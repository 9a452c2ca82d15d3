/** Milliseconds. */
export type Clock = () => number;

export interface Clocks {
  /** Never set back: every duration is measured by it. */
  mono: Clock;
  /** The time of day, for what is stored. */
  wall: Clock;
}

export const SYSTEM_CLOCKS: Clocks = { mono: () => performance.now(), wall: () => Date.now() };
