import type { TablePosition } from '@kavru/checkout-engine/restaurant/floor-editor';
import type { MoveItem } from '@kavru/checkout-engine/restaurant/line-moves';
import { isFilledText, membersOf } from '@kavru/domain/json-values';
import type { Reader, Sent } from '../http/declared-fields.ts';
import { badField, integer, textAsSent, textOf } from '../http/fields.ts';
import type { Till } from '../http/route-context.ts';

/** The `first` of a restaurant route: a till that serves no tables says so before it looks at what was sent. */
export function needsRestaurantPack({ engine, config }: Till): () => void {
  return () => engine.assertRestaurantEnabled(config.tenantId);
}

// These routes take no number for a text, and no text for a number.

export function filledText(value: Sent<string>, name: string): string {
  if (isFilledText(value)) return value;
  throw badField(`${name} is required`);
}

/** Any text, also an empty one, for the engine to judge. */
export function textElse<Text extends string = string>(refusal: string): Reader<Text, Text> {
  return (value) => {
    if (typeof value === 'string') return value as Text;
    throw badField(refusal);
  };
}

export function moveItems(value: Sent<MoveItem[]>): MoveItem[] {
  if (!Array.isArray(value)) throw badField('items must be a list of { cafeLineId, quantity }');
  return value
    .map(membersOf)
    .map((item) => ({ cafeLineId: textOf(item.cafeLineId), quantity: textOf(item.quantity) }));
}

export function tablePositions(value: Sent<TablePosition[]>): TablePosition[] {
  if (!Array.isArray(value)) throw badField('positions must be a list');
  return value.map(membersOf).map((position) => ({
    tableId: textOf(position.tableId),
    x: integer(position.x, 'x'),
    y: integer(position.y, 'y'),
    areaId: textAsSent(position.areaId),
  }));
}
