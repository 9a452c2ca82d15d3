// How many decimals the till keeps of everything but money, whose currency decides (`money.ts`).

export const QUANTITY_SCALE = 3;
/** Percentages and tax rates. */
export const RATE_SCALE = 4;
/** What one unit costs. */
export const COST_SCALE = 4;
