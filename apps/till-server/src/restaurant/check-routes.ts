import type { CheckRequest } from '@kavru/checkout-engine/restaurant/open-check';
import { badField, integer, offUnlessTrue, optional } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { RouteContext, Till } from '../http/route-context.ts';
import { afterCourseFire, reprintCourseFire } from './course-slips.ts';
import { enqueueBill } from './pre-bills.ts';
import { filledText, moveItems, needsRestaurantPack, textElse } from './restaurant-fields.ts';

const FIRE_FIELDS = { course: optional(integer), reprint: offUnlessTrue };
const TRANSFER_FIELDS = { toOrderId: filledText, items: moveItems, requestId: filledText };
const MERGE_FIELDS = { intoOrderId: filledText, requestId: filledText };
const SPLIT_FIELDS = { covers: optional(integer), items: moveItems, requestId: filledText };
const LINE_FIELDS = { cafeLineId: filledText, requestId: filledText };
const COMP_FIELDS = {
  quantity: optional(textElse('quantity is text')),
  reason: textElse('reason is required'),
  ...LINE_FIELDS,
};

/** What a waiter does with the check of a table, beside what can be done with any order. */
export const checkRoutes = (till: Till) => {
  const { engine, config } = till;
  const first = needsRestaurantPack(till);
  const check = ({ actor, params }: RouteContext<':orderId'>): CheckRequest => ({
    ...actor,
    deviceEpoch: config.deviceEpoch,
    orderId: params.orderId,
  });

  return [
    route(
      'POST /api/restaurant/checks/:orderId/fire',
      'auth',
      { first, body: FIRE_FIELDS },
      async (request) => {
        const { course, reprint } = request.body;
        if (reprint && course === undefined) throw badField('a reprint names its course');
        const fire = engine.fireCourse({ ...check(request), course, again: reprint });
        const print = reprint && !fire.created ? reprintCourseFire : afterCourseFire;
        return { fire, prints: await print(till, fire, request.session.staffId) };
      },
    ),

    route('POST /api/restaurant/checks/:orderId/bill', 'auth', { first }, (request) => {
      const bill = engine.printCheckBill(check(request));
      const { order, revision, reprint } = bill;
      return { order, revision, reprint, print: enqueueBill(till, bill, request.session.staffId) };
    }),

    route(
      'POST /api/restaurant/checks/:orderId/server',
      'manager',
      { first, body: { serverStaffId: filledText } },
      (request) => ({ order: engine.changeCheckServer({ ...check(request), ...request.body }) }),
    ),

    route(
      'POST /api/restaurant/checks/:orderId/move',
      'auth',
      { first, body: { tableId: filledText } },
      (request) => ({
        order: engine.moveCheck({ ...check(request), ...request.body }),
      }),
    ),

    route(
      'POST /api/restaurant/checks/:orderId/transfer',
      'auth',
      { first, body: TRANSFER_FIELDS },
      (request) => engine.transferCheckLines({ ...check(request), ...request.body }),
    ),

    route('POST /api/restaurant/checks/:orderId/merge', 'auth', { first, body: MERGE_FIELDS }, (request) =>
      engine.mergeChecks({ ...check(request), ...request.body }),
    ),

    route('POST /api/restaurant/checks/:orderId/split', 'auth', { first, body: SPLIT_FIELDS }, (request) =>
      engine.splitCheck({ ...check(request), ...request.body }),
    ),

    route('POST /api/restaurant/checks/:orderId/comp', 'manager', { first, body: COMP_FIELDS }, (request) =>
      engine.compCheckLine({ ...check(request), ...request.body }),
    ),

    route('POST /api/restaurant/checks/:orderId/uncomp', 'manager', { first, body: LINE_FIELDS }, (request) =>
      engine.uncompCheckLine({ ...check(request), ...request.body }),
    ),
  ];
};
