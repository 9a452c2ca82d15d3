import { atLeastZero, smallerOf, sumOf } from '@kavru/checkout-engine/amounts';
import type { Db } from '@kavru/checkout-engine/store/db';
import { Fixed } from '@kavru/decimal/fixed';
import { asText } from '@kavru/domain/json-values';
import { type Call, type EventReaders, Refusal, type Routes, recordIn, textIn } from './calls.ts';
import { getCustomer } from './customers.ts';
import { shelf } from './memory.ts';

// A customer's credit and points, over all tills. Both are purses from which a till spends only its share, and a
// share grows by just what a sale needs: so no till sits on what another one could use.

type Purse = typeof CREDIT | typeof POINTS;

export const CREDIT = { name: 'credit', scale: 2 } as const;
export const POINTS = { name: 'points', scale: 0 } as const;

/** One till's part in a purse. */
interface Share<Amount = Fixed> {
  /** All that it was ever granted. */
  granted: Amount;
  /** How much of that its sales are known to have spent. */
  drawn: Amount;
  /** What it spent while it was the only till, in sales that have not arrived yet. */
  announced: Amount;
}

/** Points earned less those spent; for credit, what was repaid less what was lent. */
const balances = shelf<{ amount: string }>('balances');
const shares = shelf<Share<string>>('shares');

/** One customer's purse. */
function account(db: Db, { name, scale }: Purse, customerId: string) {
  const box = `${name} ${customerId}`;
  const read = (amount: unknown = 0) => Fixed.fromString(asText(amount), scale);
  const shareIn = (kept?: Share<string>): Share => ({
    granted: read(kept?.granted),
    drawn: read(kept?.drawn),
    announced: read(kept?.announced),
  });
  const balance = () => read(balances.get(db, box)?.amount);

  return {
    read,
    balance,
    add: (amount: Fixed) => balances.put(db, box, { amount: balance().add(amount).toString() }),
    shareOf: (deviceId: string) => shareIn(shares.get(db, deviceId, box)),
    setShare(deviceId: string, { granted, drawn, announced }: Share) {
      shares.put(db, deviceId, { granted: `${granted}`, drawn: `${drawn}`, announced: `${announced}` }, box);
    },
    /** The balance, less what the tills may have spent or still may. */
    unpromised() {
      const held = shares.list(db, box).map(shareIn);
      const promised = held.map(({ granted, drawn, announced }) => granted.sub(drawn).add(announced));
      return balance().sub(sumOf(promised, scale));
    },
  };
}

/** Points were earned or given back, or debt was repaid. A negative amount takes them away. */
export function addTo(db: Db, purse: Purse, customerId: string, amount: string | number): void {
  const { add, read } = account(db, purse, customerId);
  add(read(amount));
}

/** A sale has arrived. One that no share paid for was made while its till knew of no other. */
export function spend(
  db: Db,
  purse: Purse,
  sale: { customerId: string; deviceId: string; amount: string | number; isFromShare: boolean },
): void {
  const { add, read, shareOf, setShare } = account(db, purse, sale.customerId);
  const amount = read(sale.amount);
  add(amount.neg());
  const share = shareOf(sale.deviceId);
  const settled = sale.isFromShare
    ? { drawn: smallerOf(share.granted, share.drawn.add(amount)) }
    : { announced: atLeastZero(share.announced.sub(amount)) };
  setShare(sale.deviceId, { ...share, ...settled });
}

/** `limit` is how far the purse may go below nothing. */
function topUp({ db, till, body }: Call, purse: Purse, announced: unknown, limit: string) {
  const { read, balance, shareOf, setShare, unpromised } = account(db, purse, textIn(body, 'customerId'));
  const wanted = atLeastZero(read(body.minimum));
  const share = { ...shareOf(till.deviceId), announced: atLeastZero(read(announced)) };
  setShare(till.deviceId, share);
  const available = atLeastZero(unpromised().add(read(limit)));
  if (wanted.cmp(available) > 0)
    return { isGranted: false, total: share.granted, available, balance: balance() };

  const total = share.granted.add(wanted);
  setShare(till.deviceId, { ...share, granted: total });
  return { isGranted: true, total, available: available.sub(wanted), balance: balance() };
}

/** The till keeps what it has spent. Gives its new total. */
function release({ db, till, body }: Call, purse: Purse): Fixed {
  const { read, shareOf, setShare } = account(db, purse, textIn(body, 'customerId'));
  const share = shareOf(till.deviceId);
  const granted = smallerOf(share.granted, atLeastZero(read(body.localConsumedTotal)));
  setShare(till.deviceId, { ...share, granted, drawn: smallerOf(granted, share.drawn) });
  return granted;
}

const asPoints = (points: Fixed) => Number(points.toString());

export const shareRoutes: Routes = {
  'POST /v1/credit/allowance': (call) => {
    const { creditCeiling, active } = getCustomer(call.db, textIn(call.body, 'customerId'));
    if (creditCeiling === null || !active) throw new Refusal(409, 'no_credit_ceiling');
    const { isGranted, total, available } = topUp(call, CREDIT, call.body.unsyncedReceivable, creditCeiling);
    const answer = { grantedTotal: total.toString(), available: available.toString() };
    if (!isGranted) throw new Refusal(409, 'credit_ceiling_exhausted', answer);
    return answer;
  },

  'POST /v1/loyalty/allowance': (call) => {
    const { isGranted, total, available, balance } = topUp(call, POINTS, call.body.unsyncedSpent, '0');
    const answer = {
      grantedTotal: asPoints(total),
      available: asPoints(available),
      balance: asPoints(balance),
    };
    if (!isGranted) throw new Refusal(409, 'loyalty_points_exhausted', answer);
    return answer;
  },

  'POST /v1/credit/allowance/release': (call) => ({ grantedTotal: release(call, CREDIT).toString() }),
  'POST /v1/loyalty/allowance/release': (call) => ({ grantedTotal: asPoints(release(call, POINTS)) }),
};

export const ledgerEvents: EventReaders = {
  // Repayments, corrections and refunds to the carnet. Credit sales come with their sale.
  'customer.ledger_entry': (db, payload) => {
    const entry = recordIn(payload, 'entry');
    const { add, read } = account(db, CREDIT, textIn(entry, 'customerId'));
    const amount = read(entry.amount);
    add(entry.kind === 'adjustment_increase' ? amount.neg() : amount);
  },
};
