import type { Fixed } from '@kavru/decimal/fixed';
import { NO_QUANTITY, smallerOf } from '../../amounts.ts';
import type { Db } from '../../store/db.ts';
import { storedQuantity } from '../stock-items.ts';

export interface Expiry {
  /** Of the batch that keeps least long. */
  expiresOn: string;
  expired: boolean;
  expiredQuantity: string;
}

interface Shelf {
  tenantId: string;
  outletId: string;
  productId: string;
}

/**
 * The oldest is used first, so what is on hand comes from the newest batches. Null when some of it has no date, or came
 * from no batch at all. A batch is still good on the day of its date.
 */
export function expiryOf(db: Db, shelf: Shelf, onHand: Fixed, today: string): Expiry | null {
  if (onHand.units <= 0n) return null;
  let remaining = onHand;
  let expired = NO_QUANTITY;
  let earliest: string | undefined;
  for (const { produced, expiresOn } of newestBatches(db, shelf)) {
    if (expiresOn === null) return null;
    const taken = smallerOf(storedQuantity(produced), remaining);
    if (expiresOn < today) expired = expired.add(taken);
    if (earliest === undefined || expiresOn < earliest) earliest = expiresOn;
    remaining = remaining.sub(taken);
    if (remaining.isZero()) {
      return { expiresOn: earliest, expired: !expired.isZero(), expiredQuantity: expired.toString() };
    }
  }
  return null;
}

const BATCHES_PER_READ = 50;

const BATCHES = `SELECT produced, expires_on AS expiresOn FROM cafe_production
  WHERE tenant_id = @tenantId AND product_id = @productId AND outlet_id = @outletId
  ORDER BY occurred_at DESC, rowid DESC LIMIT ${BATCHES_PER_READ} OFFSET @skipped`;

type Batch = { produced: string; expiresOn: string | null };

function* newestBatches(db: Db, shelf: Shelf): Generator<Batch> {
  for (let skipped = 0; ; skipped += BATCHES_PER_READ) {
    const batches = db.all<Batch>(BATCHES, { ...shelf, skipped });
    yield* batches;
    if (batches.length < BATCHES_PER_READ) return;
  }
}
