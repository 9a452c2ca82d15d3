import type { StaffRole } from '@kavru/checkout-engine/context-types';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import type { PendingEvent } from '@kavru/checkout-engine/outbox';
import { CAFE_FACT_EVENTS, STATION_EVENT } from '@kavru/checkout-engine/outbox';
import type { StaffListEntry } from '@kavru/checkout-engine/staff/accounts';
import { isFilledText, isRecord, type JsonRecord, membersOf } from '@kavru/domain/json-values';

/** Every other event is read by every cloud. */
const ORDINARY_SCHEMA = 1;
/** Events that only a newer cloud reads, with the schema version that brought them. */
const CAFE_SCHEMAS = new Map<string, number>([
  ...Object.values(CAFE_FACT_EVENTS).map((type) => [type, 2] as const),
  [STATION_EVENT, 3],
]);

/** For what was priced before the till noted by which rules. */
const FIRST_CALCULATION_VERSION = 'kavru-calc-2026.1';

/** An event as it travels: with the device's place in the shop and the authority of whoever acted. */
export interface EventEnvelope {
  tenantId: string;
  entityId: string;
  outletId: string;
  registerId: string;
  deviceId: string;
  deviceEpoch: string;
  eventId: string;
  localSequence: number;
  aggregateId: string;
  aggregateVersion: number;
  eventType: string;
  schemaVersion: number;
  calculationVersion: string;
  occurredAt: string;
  businessDate: string;
  payloadHash: string;
  payload: unknown;
  authorizationContext: AuthorizationContext;
}

interface AuthorizationContext {
  staffId: string;
  role: StaffRole;
  /** Only for a cashier whose custom role still applies. */
  roleId?: string;
}

/** True for the names of kitchen stations too. */
export function isCafeFact(eventType: string): boolean {
  return CAFE_SCHEMAS.has(eventType);
}

export function schemaVersionOf(eventType: string): number {
  return CAFE_SCHEMAS.get(eventType) ?? ORDINARY_SCHEMA;
}

export function toEnvelope(
  event: PendingEvent,
  config: DeviceConfig,
  staff: readonly StaffListEntry[],
): EventEnvelope {
  const payload = membersOf(event.payload);
  const subject = firstMember(payload, SUBJECTS);
  return {
    tenantId: event.tenantId,
    entityId: config.legalEntityId,
    outletId: config.outletId,
    registerId: config.registerId,
    deviceId: config.deviceId,
    deviceEpoch: config.deviceEpoch,
    eventId: event.eventId,
    localSequence: event.localSequence,
    aggregateId: event.aggregateId,
    aggregateVersion: event.aggregateVersion,
    eventType: event.eventType,
    schemaVersion: schemaVersionOf(event.eventType),
    calculationVersion:
      textIn(firstMember(payload, PRICED), 'calculationVersion') ?? FIRST_CALCULATION_VERSION,
    occurredAt: event.createdAt,
    businessDate: textIn(subject, 'businessDate') ?? event.createdAt.slice(0, 'YYYY-MM-DD'.length),
    payloadHash: event.payloadHash,
    payload: event.payload,
    authorizationContext: authorizationContextOf(textIn(subject, 'staffId') ?? config.staffId, staff),
  };
}

/** What a payload may be about; a payload has one of them, or none. */
const SUBJECTS = [
  'sale',
  'return',
  'entry',
  'locale',
  'transfer',
  'order',
  'kitchenTicket',
  'recipeCost',
  'tipReversal',
];
const PRICED = ['sale', 'order', 'tipReversal'];

function firstMember(payload: JsonRecord, names: readonly string[]): JsonRecord {
  return names.map((name) => payload[name]).find(isRecord) ?? {};
}

function textIn(record: JsonRecord, name: string): string | undefined {
  const value = record[name];
  return isFilledText(value) ? value : undefined;
}

/** Somebody whom this till does not know has no more authority than a cashier. */
function authorizationContextOf(staffId: string, staff: readonly StaffListEntry[]): AuthorizationContext {
  const member = staff.find((entry) => entry.staffId === staffId);
  const role = member?.role ?? 'cashier';
  const roleId = member?.roleDeleted ? undefined : member?.roleId;
  return role === 'cashier' && roleId !== undefined ? { staffId, role, roleId } : { staffId, role };
}
