import type { PermissionKey } from '@kavru/domain/staff/permissions';
import type { Db } from './store/db.ts';

export type StaffRole = 'owner' | 'admin' | 'cashier';

/** What staff ask of the till: every such request brings the session it is made in. */
export interface StaffRequest {
  tenantId: string;
  deviceId: string;
  sessionId: string;
}

/** What staff ask of the till, and a restored or cloned one must not do. */
export interface TillRequest extends StaffRequest {
  deviceEpoch: string;
}

/** Who acts: the staff member of a live session, with the role as it stands now. */
export interface Actor {
  staffId: string;
  role: StaffRole;
}

/** Who acts, and at which till: how audit events, movements and records name whoever made them. */
export interface Author {
  tenantId: string;
  deviceId: string;
  staffId: string;
}

export interface AuditEntry {
  tenantId: string;
  deviceId: string;
  staffId: string | null;
  action: string;
  subjectType: string;
  subjectId: string;
  /** Any JSON value; absent is stored as no detail at all. */
  detail?: unknown;
  occurredAt?: string;
}

export interface OutboxEntry {
  tenantId: string;
  deviceId: string;
  aggregateId: string;
  aggregateVersion?: number;
  eventType: string;
  payload: unknown;
  occurredAt: string;
}

/** Whether a kitchen station has a printer in the device's settings. */
export type KitchenPrinterProbe = (tenantId: string, stationId: string) => boolean;

/**
 * What the engine hands an operation, the same in every area: built for one call and never kept. Whatever else
 * an operation needs it imports from the floors below.
 */
export interface EngineContext {
  db: Db;
  /** Refuses an unknown, ended or foreign session and one that still has to enrol its second factor. */
  auth(sessionId: string, tenantId: string, deviceId: string): Actor;
  /** `action` completes the refusal's sentence, for example "change a price group". */
  requirePermission(staffId: string, permission: PermissionKey, action: string): void;
  /** Joins the open transaction, or opens its own. Gives the new audit id. */
  audit(entry: AuditEntry): string;
  /** Only inside the caller's transaction: the event commits with the change that it reports. */
  enqueue(entry: OutboxEntry): void;
  /** Before every change that may bring another currency: an old scale would misread every amount after it. */
  forgetMoneyScale(tenantId: string): void;
  /** Undefined until the till's server has said which printers there are. */
  kitchenPrinterConfigured: KitchenPrinterProbe | undefined;
}
