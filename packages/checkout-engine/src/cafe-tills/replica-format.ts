import { isStationIdShape } from '@kavru/domain/cafe/kitchen-stations';
import { CAFE_ORDER_MODES } from '@kavru/domain/cafe/order-modes';
import { isFilledText, isRecord, jsonOrNull } from '@kavru/domain/json-values';
import { KDS_ROUTES } from '../kitchen/routing/station-routes.ts';
import { isTicketContent } from '../kitchen/tickets/ticket-form.ts';
import { ORDER_STATUSES } from '../order-book/order-records.ts';
import { isRevisionSnapshot } from '../order-book/revision-form.ts';
import {
  type Fields,
  listOf,
  matching,
  oneOf,
  orNull,
  type RecordOf,
  type Rule,
  recordOf,
  text,
  whole,
} from '../record-rules.ts';

// The one form in which an order travels between tills. Each field is listed once, with what a received value must be;
// its column has the same name in snake case. Only the form is judged here, not what the sender may change.

const ID_MAX = 100;
const TEXT_MAX = 500;
export const PRINT_ERROR_MAX = 200;
const JSON_MAX = 128 * 1024;
const COUNT_MAX = 100_000;
const REVISIONS_MAX = 200;
const TICKETS_MAX = 400;
const COURSES_MAX = 3;

export const isId = (value: unknown): value is string => isFilledText(value) && value.length <= ID_MAX;
export const isInstant = matching(/^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}(\.\d{1,6})?Z$/);
export const isDate = matching(/^\d{4}-\d{2}-\d{2}$/);
export const isPrefix = matching(/^T[1-9]$/);

/** The stored JSON itself. */
const storedJson =
  (isSound: (content: unknown) => boolean): Rule<string> =>
  (value): value is string =>
    typeof value === 'string' && value.length <= JSON_MAX && isSound(jsonOrNull(value));

const idOrNull = orNull(isId);
const instantOrNull = orNull(isInstant);
const isRevision = whole(1, COUNT_MAX);

export const ORDER_FIELDS = {
  orderId: isId,
  deviceId: isId,
  registerId: isId,
  businessDate: isDate,
  orderNumber: whole(1, 1_000_000_000),
  orderPrefix: orNull(isPrefix),
  mode: oneOf(CAFE_ORDER_MODES),
  label: orNull(text(40)),
  payment: oneOf(['now', 'pickup']),
  status: oneOf(ORDER_STATUSES),
  currentRevision: isRevision,
  saleId: idOrNull,
  createdByStaffId: isId,
  createdAt: isInstant,
  updatedAt: isInstant,
  handedOverAt: instantOrNull,
  handedOverByStaffId: idOrNull,
  /** Counts the changes of holder. It, and never the time, decides between two copies. */
  holderSeq: whole(0, 1_000_000),
};

export const CHECK_FIELDS = {
  tableId: isId,
  covers: orNull(whole(1, 99)),
  serverStaffId: idOrNull,
  seatedAt: instantOrNull,
  billPrintedRevision: orNull(isRevision),
  splitOf: idOrNull,
};

export const REVISION_FIELDS = {
  revision: isRevision,
  kind: oneOf(['sent', 'modified', 'cancelled', 'paid']),
  linesJson: storedJson(isRevisionSnapshot),
  total: matching(/^-?\d{1,12}(\.\d{1,4})?$/),
  businessDate: isDate,
  reason: orNull(text(TEXT_MAX)),
  operation: oneOf(['send', 'pay_now', 'revise', 'cancel', 'refund', 'pay', 'add', 'transfer', 'comp']),
  requestId: text(200),
  requestHash: text(200),
  returnId: idOrNull,
  staffId: isId,
  createdAt: isInstant,
};

export const TICKET_FIELDS = {
  ticketId: isId,
  revision: isRevision,
  station: isStationIdShape,
  kind: oneOf(['new', 'modified', 'cancelled']),
  linesJson: storedJson(isTicketContent),
  delivery: oneOf(['pending', 'failed', 'sent', 'shown', 'superseded']),
  deliveredVia: orNull(text(40)),
  firstSentAt: instantOrNull,
  lastAttemptAt: instantOrNull,
  lastError: orNull(text(PRINT_ERROR_MAX)),
  printCount: whole(0, COUNT_MAX),
  supersededByRevision: orNull(whole(0, 1_000_000_000)),
  acknowledgedAt: instantOrNull,
  ackSource: orNull(oneOf(['staff', 'kds', 'till'])),
  ackStaffId: idOrNull,
  ackScreenId: idOrNull,
  createdAt: isInstant,
  route: orNull(oneOf(KDS_ROUTES)),
  screenServedAt: instantOrNull,
  screenSeenAt: instantOrNull,
  screenSeenBy: idOrNull,
  readyAt: instantOrNull,
  readyByScreenId: idOrNull,
  readyByStaffId: idOrNull,
  recalledAt: instantOrNull,
  recallCount: whole(0, COUNT_MAX),
  firstReadyAt: instantOrNull,
  claimCount: whole(0, COUNT_MAX),
  fallbackAt: instantOrNull,
  fallbackReason: orNull(text(40)),
};

export const FIRE_FIELDS = {
  course: oneOf([1, 2, 3]),
  firedAt: isInstant,
  firedByStaffId: idOrNull,
  deviceId: isId,
  /** That the check had then. */
  atRevision: orNull(isRevision),
  /**
   * The stations whose slips of it the sender prints, where a waiter called for it just now. Null when nobody did, or
   * when that is not known.
   */
  slipsJson: orNull(storedJson(listOf(isStationIdShape))),
  /** How often waiters have called for it again. Earlier versions do not tell. */
  reminders: whole(0, COUNT_MAX),
};

export type OrderFields = RecordOf<typeof ORDER_FIELDS>;
export type CheckFields = RecordOf<typeof CHECK_FIELDS>;
export type ReplicaRevision = RecordOf<typeof REVISION_FIELDS>;
export type ReplicaTicket = RecordOf<typeof TICKET_FIELDS>;
export type ReplicaFire = RecordOf<typeof FIRE_FIELDS>;

export interface ReplicaOrder extends OrderFields {
  /** The device that alone may change the order, as the sender knows it. */
  holder: string;
  /** Only on the check of a table. */
  restaurant?: CheckFields;
}

export interface Replica {
  order: ReplicaOrder;
  revisions: ReplicaRevision[];
  tickets: ReplicaTicket[];
  /** Only on a check that has fired a course. */
  fires?: ReplicaFire[];
}

/** What another till sent, without the members that we do not know. Null when any of it is unsound. */
export function validateReplicaOrder(value: unknown): Replica | null {
  if (!isRecord(value)) return null;
  const order = validOrder(value.order);
  const revisions = validList(value.revisions, REVISIONS_MAX, (entry) => validRecord(entry, REVISION_FIELDS));
  const tickets = validList(value.tickets, TICKETS_MAX, (entry) => {
    if (!isRecord(entry)) return null;
    const { recallCount, claimCount } = entry;
    const counted = { ...entry, recallCount: recallCount ?? 0, claimCount: claimCount ?? 0 };
    return validRecord(counted, TICKET_FIELDS);
  });
  if (!order || !revisions || !tickets) return null;
  // Paper names who ordered. A ticket that no revision tells of would hold up all that print with it.
  const lastRevision = Math.max(0, ...revisions.map(({ revision }) => revision));
  if (tickets.some(({ revision }) => revision > lastRevision)) return null;
  if (value.fires === undefined) return { order, revisions, tickets };
  const fires = validList(value.fires, COURSES_MAX, (entry) =>
    isRecord(entry) ? validRecord({ reminders: 0, ...entry }, FIRE_FIELDS) : null,
  );
  return fires && { order, revisions, tickets, fires };
}

function validOrder(value: unknown): ReplicaOrder | null {
  const order = validRecord(value, { ...ORDER_FIELDS, holder: isId });
  const check = isRecord(value) ? value.restaurant : null;
  if (!order || check === undefined || check === null) return order;
  const restaurant = validRecord(check, CHECK_FIELDS);
  return restaurant && { ...order, restaurant };
}

function validRecord<Of extends Fields>(value: unknown, fields: Of): RecordOf<Of> | null {
  const isSound = recordOf(fields);
  return isSound(value) ? fieldsOf(value, fields) : null;
}

function validList<Entry>(
  value: unknown,
  most: number,
  valid: (entry: unknown) => Entry | null,
): Entry[] | null {
  if (!Array.isArray(value) || value.length > most) return null;
  const entries = value.map(valid);
  return entries.every((entry) => entry !== null) ? entries : null;
}

/** Just these fields of a record that has them. */
export function fieldsOf<Of extends Fields>(record: object, fields: Of): RecordOf<Of> {
  const entries = Object.keys(fields).map((name) => [name, Reflect.get(record, name) ?? null]);
  return Object.fromEntries(entries);
}
