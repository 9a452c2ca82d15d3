import { CAFE_ORDER_MODES } from '@kavru/domain/cafe/order-modes';
import { isFilledText } from '@kavru/domain/json-values';
import { isQuantity } from '../../order-book/revision-form.ts';
import { isText, listOf, oneOf, orNull, recordOf, whole } from '../../record-rules.ts';
import type { TicketContent } from './ticket-record.ts';

// What a card, a paper ticket and the screen of a tablet count on. One ticket that they cannot read would take all
// others from the cooks.

const isName = { nameFr: isText, nameAr: orNull(isText) };

const isLine = recordOf({
  ...isName,
  cafeLineId: isFilledText,
  productId: isFilledText,
  quantity: isQuantity,
  modifiers: listOf(
    recordOf({
      ...isName,
      optionId: isText,
      groupId: isText,
      groupNameFr: isText,
      groupNameAr: orNull(isText),
      quantity: orNull(whole(1, Number.MAX_SAFE_INTEGER)),
    }),
  ),
  kitchenNote: orNull(isText),
  combo: orNull(
    recordOf({ ...isName, comboId: isText, instanceId: isText, slotId: isText, slotNameFr: isText }),
  ),
});

const isChange = recordOf({ sign: oneOf(['+', '-']), quantity: isQuantity, line: isLine });

const isHeader = recordOf({
  table: isText,
  covers: orNull(whole(0, Number.MAX_SAFE_INTEGER)),
  server: orNull(isText),
  held: listOf(whole(0, Number.MAX_SAFE_INTEGER)),
  voidReason: orNull(isText),
});

const isContent = recordOf({
  mode: oneOf(CAFE_ORDER_MODES),
  label: orNull(isText),
  diff: listOf(isChange),
  lines: listOf(isLine),
  madeElsewhere: orNull(listOf(recordOf({ cafeLineId: isFilledText, quantity: isQuantity }))),
  restaurant: orNull(isHeader),
});

export function isTicketContent(value: unknown): value is TicketContent {
  return isContent(value);
}

const NOTHING_READABLE: TicketContent = { mode: 'sur_place', label: null, diff: [], lines: [] };

/** What a stored ticket says. Earlier versions took another till's tickets unread: one that makes no sense has no lines. */
export function ticketContent(json: string): TicketContent {
  const content: unknown = JSON.parse(json);
  return isTicketContent(content) ? content : NOTHING_READABLE;
}
