/*
 * Brings wallet tenders, refunds and account repayments of a date range into one shape and sorts
 * them by time. Sales and returns are read per trading day, repayments in one query over the UTC
 * span of the range. All of them pass through `keep`, which sorts out providers and sets the scale
 * of the amounts. `mobileMoneyColumns` stands apart and turns finished movements into cells for a
 * CSV file.
 */
import type { CsvValue } from '@kavru/domain/csv';
import { MOBILE_MONEY_LABEL } from '@kavru/domain/mobile-money-statement';
import { storedAmount } from '@kavru/domain/money';
import {
  isMobileMoneyProvider,
  MOBILE_MONEY_PROVIDERS,
  type MobileMoneyProvider,
} from '@kavru/domain/payment-methods';
import {
  businessDateIn,
  businessDayBoundsUtc,
  isCalendarDate,
  localDateTimeIn,
} from '@kavru/domain/time/local-time';
import { getLocaleSettings } from '../locale/settings.ts';
import { mapSliced, type Sliced, sortSliced } from '../slices.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { tradingDays } from './active-days.ts';

// Everything that went through a wallet, for the owner to compare with the provider's statement.

export interface MobileMoneyMovement {
  postedAt: string;
  businessDate: string;
  kind: 'sale' | 'return' | 'repayment';
  /** Of the sale, the return or the entry in the customer's account. */
  documentId: string;
  /** Of the ticket or credit note; a repayment has none. */
  number: string | null;
  provider: MobileMoneyProvider;
  /** Empty when nobody typed one. */
  reference: string;
  /** Positive; `direction` tells where it went. */
  amount: string;
  direction: 'in' | 'out';
  staffId: string | null;
}

export interface MobileMoneyRange {
  /** Business dates, both included. */
  from: string;
  to: string;
  /** Every provider without one. */
  provider?: string | null | undefined;
}

/** A movement as it is stored. Its provider may be one that this program does not know. */
type StoredMovement = Omit<MobileMoneyMovement, 'provider' | 'reference'> & {
  provider: string | null;
  reference: string | null;
};

/** Oldest first; at the same instant sales come before returns, and returns before repayments. */
export function* mobileMoneyPayments(
  db: Db,
  tenantId: string,
  range: MobileMoneyRange,
): Sliced<MobileMoneyMovement[]> {
  const { from, to, provider: wanted } = range;
  // In a generator this runs at the first step, not when the function is called, so that is when a
  // bad range throws.
  assertRange(range);
  const scale = moneyScaleIn(db, tenantId);
  const movements: MobileMoneyMovement[] = [];
  const keep = (stored: readonly StoredMovement[]): void => {
    for (const { provider, ...movement } of stored) {
      // Unknown providers are left out even when none was asked for. Null and undefined both mean
      // no filter.
      if (!isMobileMoneyProvider(provider) || (wanted != null && provider !== wanted)) continue;
      // With two decimals, a stored 10 comes out as 10.00.
      const amount = storedAmount(movement.amount, scale).toString();
      movements.push({ ...movement, provider, reference: movement.reference ?? '', amount });
    }
  };
  for (const day of tradingDays(db, { tenantId, from, to })) {
    keep(db.all<StoredMovement>(SALES, day));
    keep(db.all<StoredMovement>(RETURNS, day));
    yield;
  }
  keep(yield* repayments(db, tenantId, range));
  // Instants are compared as text, which follows time only while all are stored in the same UTC
  // format.
  return yield* sortSliced(movements, (a, b) => {
    if (a.postedAt === b.postedAt) return KIND_ORDER.indexOf(a.kind) - KIND_ORDER.indexOf(b.kind);
    return a.postedAt < b.postedAt ? -1 : 1;
  });
}

/**
 * The position in this list breaks ties between equal instants.
 */
const KIND_ORDER: readonly MobileMoneyMovement['kind'][] = ['sale', 'return', 'repayment'];

/**
 * The dates are checked before they are compared, because comparing text puts dates in order only
 * in the form YYYY-MM-DD.
 */
function assertRange({ from, to, provider }: MobileMoneyRange): void {
  if (!isCalendarDate(from) || !isCalendarDate(to)) {
    throw new RangeError('from and to must be dates YYYY-MM-DD');
  }
  if (from > to) throw new RangeError('from must not be after to');
  // A mistyped provider throws, where a mere filter would give an empty list that looks like no
  // payments.
  if (provider != null && !isMobileMoneyProvider(provider)) {
    throw new RangeError(
      `unknown mobile-money provider "${provider}" (${MOBILE_MONEY_PROVIDERS.join(', ')})`,
    );
  }
}

/**
 * One row per tender: a sale paid from two wallets gives two movements with the same `documentId`.
 */
const SALES = `SELECT s.posted_at AS postedAt, s.business_date AS businessDate, 'sale' AS kind,
    s.sale_id AS documentId, s.receipt_number AS number, t.provider, t.reference, t.amount, 'in' AS direction,
    s.staff_id AS staffId
  FROM sale s JOIN tender t ON t.sale_id = s.sale_id
  WHERE s.tenant_id = @tenantId AND s.business_date = @date AND t.method = 'mobile_money'
  ORDER BY s.posted_at, s.rowid, t.rowid`;

/**
 * The refund is stored on the return itself, so a return gives at most one movement.
 */
const RETURNS = `SELECT posted_at AS postedAt, business_date AS businessDate, 'return' AS kind,
    return_id AS documentId, credit_note_number AS number, mobile_money_refund_provider AS provider,
    mobile_money_refund_reference AS reference, refund_to_mobile_money AS amount, 'out' AS direction,
    staff_id AS staffId
  FROM "return"
  WHERE tenant_id = @tenantId AND business_date = @date AND refund_to_mobile_money IS NOT NULL
  ORDER BY posted_at, rowid`;

type Repayment = Pick<StoredMovement, 'postedAt' | 'documentId' | 'amount' | 'staffId'> & {
  /** Provider and transaction with a colon between them. */
  reference: string | null;
};

/**
 * The start is included and the end is not, so an instant between two ranges falls into one of
 * them only.
 */
const REPAYMENTS = `SELECT occurred_at AS postedAt, entry_id AS documentId, amount, staff_id AS staffId, reference
  FROM customer_ledger_entry
  WHERE tenant_id = ? AND occurred_at >= ? AND occurred_at < ?
    AND kind = 'repayment' AND payment_method = 'mobile_money'
  ORDER BY occurred_at, rowid`;

/** A repayment carries no business date: the shop's clock tells it. */
function* repayments(db: Db, tenantId: string, { from, to }: MobileMoneyRange): Sliced<StoredMovement[]> {
  const { timeZone } = getLocaleSettings(db, tenantId);
  // The start of the first day and the end of the last, both by the shop's time zone.
  const { start } = businessDayBoundsUtc(timeZone, from);
  const { end } = businessDayBoundsUtc(timeZone, to);
  const rows = db.all<Repayment>(REPAYMENTS, tenantId, start, end);
  const dated = yield* mapSliced(rows, (row): StoredMovement[] => {
    // With the shop one hour ahead of UTC, 22:30 UTC on January 31 is still that day, and 23:10
    // UTC is February 1.
    const businessDate = businessDateIn(timeZone, Date.parse(row.postedAt));
    const reference = row.reference ?? '';
    const colon = reference.indexOf(':');
    // Below 1 covers both a missing colon (-1) and one in first place (0): either way there is no
    // provider to name.
    if (colon < 1 || businessDate < from || businessDate > to) return [];
    // `wave:TX:3` splits at the first colon into `wave` and `TX:3`. The row is spread first so
    // that the split reference replaces the joined one.
    return [
      {
        ...row,
        businessDate,
        kind: 'repayment',
        number: null,
        provider: reference.slice(0, colon),
        reference: reference.slice(colon + 1),
        direction: 'in',
      },
    ];
  });
  // Each row gave a list of one or none; flattening drops the empty ones.
  return dated.flat();
}

// The file

const KINDS = { sale: 'vente', return: 'retour', repayment: 'reglement' };
const DIRECTIONS = { in: 'entree', out: 'sortie' };

/** Each title with the way to its cell. */
export function mobileMoneyColumns(
  timeZone: string,
): Record<string, (movement: MobileMoneyMovement) => CsvValue> {
  // The order of the keys is the order of the columns in the file.
  return {
    date: (movement) => movement.businessDate,
    // Takes the last five characters of the local date and time: 10:00 UTC is written as 11:00 in
    // a shop one hour ahead.
    heure: (movement) => localDateTimeIn(timeZone, Date.parse(movement.postedAt)).slice(-'HH:MM'.length),
    type: (movement) => KINDS[movement.kind],
    numero: (movement) => movement.number,
    operateur: (movement) => MOBILE_MONEY_LABEL[movement.provider],
    reference: (movement) => movement.reference,
    montant: (movement) => movement.amount,
    sens: (movement) => DIRECTIONS[movement.direction],
  };
}
