/*
 * Derives the floor plan, the live table state and the check shapes from the restaurant routes.
 */
import type { Answer, Body, Item } from '../routes.ts';

export type FloorPlan = Answer<'GET /api/restaurant/floor'>;
export type Area = Item<FloorPlan['areas']>;
export type DiningTable = Item<FloorPlan['tables']>;
/**
 * Comes from the request and not from `FloorPlan`, because it is what the page sends to move a
 * table.
 */
export type TablePosition = Item<Body<'POST /api/restaurant/tables/positions'>['positions']>;

/** Who sits where at this moment. */
export type FloorState = Answer<'GET /api/restaurant/state'>;
export type TableState = Item<FloorState['tables']>;
export type Check = Item<TableState['checks']>;

export type MoveItem = Item<Body<'POST /api/restaurant/checks/:orderId/split'>['items']>;
export type PreBill = Answer<'POST /api/restaurant/checks/:orderId/bill'>['print']['bill'];
