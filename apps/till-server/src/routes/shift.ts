import { badField, required } from '../http/fields.ts';
import type { RouteModule, Till } from '../http/route-context.ts';

/** The cash drawer, from its float in the morning to the count in the evening. */
export const shiftRoutes: RouteModule = (route, till) => {
  const { engine, config } = till;

  route('GET', '/api/shift', 'auth', ({ session }) => {
    const shift = engine.getOpenShift(config.tenantId, config.registerId);
    // Who counts the drawer blind must not learn what lies in it.
    const shown = shift !== null && session.permissions.includes('shift.expected');
    return { shift, ...(shown && tipsOf(till, shift.shiftId)) };
  });

  route('POST', '/api/shift/open', 'auth', ({ poster, body }) => ({
    shift: engine.openShift({ ...poster, ...required(body, 'openingFloat') }),
  }));

  route('POST', '/api/shift/cash', 'auth', ({ poster, body }) => {
    const { kind, accountId } = body;
    if (kind !== 'paid_in' && kind !== 'paid_out' && kind !== 'cash_drop') {
      throw badField('kind must be paid_in, paid_out or cash_drop');
    }
    engine.recordCashMovement({
      ...poster,
      kind,
      ...required(body, 'amount', 'note'),
      accountId: typeof accountId === 'string' ? accountId : undefined,
    });
  });

  route('POST', '/api/shift/close', 'auth', ({ poster, body }) => {
    const shift = engine.closeShift({
      ...poster,
      ...required(body, 'countedCash'),
      acknowledgeOpenOrders: body.acknowledgeOpenOrders === true,
    });
    return { shift, ...tipsOf(till, shift.shiftId) };
  });
};

/** Nothing for a shift without tips. */
function tipsOf({ engine, config }: Till, shiftId: string): object {
  const tips = engine.shiftTips(config.tenantId, shiftId);
  return tips ? { tips } : {};
}
