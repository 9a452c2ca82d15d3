import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import {
  findStoredAnswer,
  type RepeatableRequest,
  storeAnswerInTx,
} from '@kavru/checkout-engine/store/stored-answers';
import { withAnswer, withTransaction } from '@kavru/checkout-engine/store/transaction';
import { isUuid } from '@kavru/domain/ids-and-hashes';
import { HttpError } from './http-error.ts';
import { RawResponse } from './raw-response.ts';
import type { RouteKey, SentRequest } from './route.ts';
import type { RouteContext } from './route-context.ts';

/**
 * What books money or stock, or makes something new, and names it by no id of its own. The browser sends such a request
 * under an id, and again under the same one when no answer came; the till then books it once. So it does with a new PIN:
 * the old one, sent again, would count as a wrong one. Their answers are stored for a day, so none may hold a secret.
 */
const REPEATABLE_ROUTES = [
  'POST /api/accounts',
  'POST /api/accounts/:accountId/movements',
  'POST /api/accounts/transfer',
  'POST /api/barcode-profiles',
  'POST /api/cafe/combos',
  'POST /api/cafe/modifier-groups',
  'POST /api/cafe/stations',
  'POST /api/categories',
  'POST /api/customers',
  'POST /api/customers/:customerId/adjust',
  'POST /api/customers/:customerId/repay',
  'POST /api/expense-categories',
  'POST /api/families',
  'POST /api/me/pin',
  'POST /api/multi/outlets',
  'POST /api/promotions',
  'POST /api/restaurant/areas',
  'POST /api/restaurant/tables',
  'POST /api/shift/close',
  'POST /api/staff',
  'POST /api/stock/adjust',
  'POST /api/stock/receive',
  'POST /api/suppliers',
] as const satisfies readonly RouteKey[];

export type RepeatableRoute = (typeof REPEATABLE_ROUTES)[number];

/** Requests that wait for the cloud, by their id. */
const underWay = new Map<string, Promise<unknown>>();

/**
 * Gives what `answer` does, and stores it in the same transaction when the request has an id. A repeat gets the stored
 * answer instead, with a header that says so, and whether it had said the same.
 */
export async function answerOnce(
  { db }: CheckoutEngine,
  route: RouteKey,
  { req, res }: RouteContext<string, 'public'>,
  { body }: SentRequest,
  answer: () => unknown,
): Promise<unknown> {
  const requestId = req.headers['x-request-id'];
  if (requestId === undefined) return answer();
  const isRepeatable = (REPEATABLE_ROUTES as readonly string[]).includes(route);
  if (!isRepeatable || !isUuid(requestId)) {
    throw new HttpError(400, 'bad_request_id', 'this request cannot be sent under this id');
  }
  while (underWay.has(requestId)) await underWay.get(requestId);

  // Whoever sends it: a colleague who enters a delivery again must not book it twice.
  const request = { requestId, address: req.url ?? '', content: body };
  const earlier = findStoredAnswer(db, request);
  if (earlier) {
    res.setHeader('x-recorded-earlier', earlier.isSameContent ? 'same' : 'other');
    return earlier.answer;
  }
  const given = withAnswer(db, answer, (result) => {
    if (result instanceof RawResponse) throw new Error(`${route} answers a file, which is not stored`);
    if (!(result instanceof Promise)) storeAnswerInTx(db, request, result);
  });
  return given instanceof Promise ? storedWhenGiven(db, request, given) : given;
}

/** No transaction can wait for the cloud. A repeat that comes meanwhile waits with the first request. */
function storedWhenGiven(
  db: CheckoutEngine['db'],
  request: RepeatableRequest,
  given: Promise<unknown>,
): Promise<unknown> {
  const stored = given
    .then((result) => {
      withTransaction(db, () => storeAnswerInTx(db, request, result));
      return result;
    })
    .finally(() => underWay.delete(request.requestId));
  underWay.set(
    request.requestId,
    stored.catch(() => {}),
  );
  return stored;
}
