/*
 * Reads the fields of a request and hands them, joined with its `poster`, to the engine, which
 * keeps the shift and does the sums. Tips are looked up separately and added to the answer.
 */
import { offUnlessTrue, oneOf, optionalText, requiredText, textAsSent } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';

/** The cash drawer, from its float in the morning to the count in the evening. */
export const shiftRoutes = (till: Till) => {
  const { engine, config } = till;

  return [
    route('GET /api/shift', 'auth', ({ session }) => {
      // Null when no shift is open; `shown` is then false, so the tips are not looked up.
      const shift = engine.getOpenShift(config.tenantId, config.registerId);
      // Who counts the drawer blind must not learn what lies in it.
      const shown = shift !== null && session.permissions.includes('shift.expected');
      return { shift, ...(shown && tipsOf(till, shift.shiftId)) };
    }),

    route('POST /api/shift/open', 'auth', { body: { openingFloat: requiredText } }, ({ poster, body }) => ({
      shift: engine.openShift({ ...poster, ...body }),
    })),

    route(
      'POST /api/shift/cash',
      'auth',
      {
        body: {
          kind: oneOf('paid_in', 'paid_out', 'cash_drop'),
          amount: requiredText,
          note: requiredText,
          accountId: textAsSent,
          movementId: optionalText,
        },
      },
      ({ poster, body }) => {
        const movement = engine.recordCashMovement({ ...poster, ...body });
        // The record goes back only to a caller who sent an id. After a repeat it shows the first
        // booking, which may differ from what was sent.
        return { ok: true, ...(body.movementId !== undefined && { movement }) };
      },
    ),

    route(
      'POST /api/shift/close',
      'auth',
      { body: { countedCash: requiredText, acknowledgeOpenOrders: offUnlessTrue } },
      ({ poster, body }) => {
        // No permission is asked for the tips here, because the count is already in.
        const shift = engine.closeShift({ ...poster, ...body });
        return { shift, ...tipsOf(till, shift.shiftId) };
      },
    ),
  ];
};

/** Nothing for a shift without tips. */
function tipsOf({ engine, config }: Till, shiftId: string) {
  const tips = engine.shiftTips(config.tenantId, shiftId);
  return tips && { tips };
}
