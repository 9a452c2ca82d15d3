import type { IncomingMessage, ServerResponse } from 'node:http';
import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { StaffRequest } from '@kavru/checkout-engine/context-types';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import type { DeviceScope, PostingRequest } from '@kavru/checkout-engine/devices/identity';
import type { SessionDescription } from '@kavru/checkout-engine/staff/sessions';
import type { Brand } from '@kavru/domain/brands';
import type { JsonRecord } from '@kavru/domain/json-values';
import type { PrintQueue } from '../printing/queue/print-queue.ts';
import type { SyncStatus } from '../sync-status.ts';
import type { SharedTillHooks } from './shared-till-hooks.ts';

/**
 * A route module lists what one area of the till offers to its screens. A handler reads fields, calls one engine
 * method and returns its result; the gate has checked session and permission before, and answers every refusal:
 *
 * ```ts
 * export const customerRoutes: RouteModule = (route, { engine, config }) => {
 *   route('GET', '/api/customers', 'auth', () => engine.listCustomers(config.tenantId));
 *
 *   route('POST', '/api/customers/:customerId/group', 'manager', ({ actor, params, body }) =>
 *     engine.setCustomerGroup({ ...actor, ...params, groupId: opt(body.groupId) ?? null }),
 *   );
 *
 *   route('POST', '/api/shift/open', 'auth', ({ poster, body }) => ({
 *     shift: engine.openShift({ ...poster, ...required(body, 'openingFloat') }),
 *   }));
 * };
 * ```
 *
 * A returned value is sent as JSON, nothing as `{ ok: true }`, and a `RawResponse` as it is. `params` is typed by
 * the path. The permission of a "manager" route stands in `route-permissions.ts`; without one the till does not start.
 */
export type RouteModule = (route: Route, till: Till) => void;

/** Registers a route. The first one that fits a request answers it, so `/fields` comes before `/:batchId`. */
export type Route = <Path extends string, Kind extends Access>(
  method: Method,
  path: Path,
  access: Kind,
  handler: (request: RouteContext<Path, Kind>) => unknown,
) => void;

export type Method = 'GET' | 'POST' | 'PUT' | 'DELETE';

/**
 * Who may call a route: anybody; any session; one whose second factor is enrolled; or one that also holds the
 * route's permission.
 */
export type Access = 'public' | 'pending' | 'auth' | 'manager';

/** What a handler gets. Only a "public" route may have no session. */
export type RouteContext<Path extends string = string, Kind extends Access = 'auth'> = RouteRequest<Path> &
  (Kind extends 'public' ? Visitor : SignedIn);

interface RouteRequest<Path extends string> {
  req: IncomingMessage;
  /** Only to set headers, such as the cookie. */
  res: ServerResponse;
  /** The `:names` of the path, decoded. */
  params: Readonly<Record<ParamsOf<Path>, string>>;
  query: URLSearchParams;
  /** Empty for a GET. */
  body: JsonRecord;
}

interface Visitor {
  sessionId: string | null;
  session: SessionDescription | null;
}

interface SignedIn {
  sessionId: string;
  session: SessionDescription;
  /** What every engine method wants to know about who acts. */
  actor: StaffRequest;
  /** The same for what belongs to a register: sales, returns, shifts, stock. */
  poster: PostingRequest;
}

type ParamsOf<Path extends string> = Path extends `${infer Segment}/${infer Rest}`
  ? ParamOf<Segment> | ParamsOf<Rest>
  : ParamOf<Path>;
type ParamOf<Segment extends string> = Segment extends `:${infer Name}` ? Name : never;

/** The running till, as the route modules see it. */
export interface Till {
  engine: CheckoutEngine;
  /** `config.dbPath` also leads to the device's settings, backups and other files. */
  config: DeviceConfig;
  scope: DeviceScope;
  storeName: string;
  brand: Brand;
  /** Address of the cloud; empty without one. */
  cloudUrl: string;
  sync: SyncStatus;
  /** Wakes the sync loop. A POST that leaves new events for the cloud does so by itself. */
  nudge(): void;
  /** Today in the shop, YYYY-MM-DD. */
  businessDate(): string;
  backupsFolder: string;
  /** Whether the database was sound when it was last looked at; that happens again after ten minutes. */
  storageHealth(): boolean;
  printQueue: PrintQueue;
  sharedTills: SharedTillHooks;
}
