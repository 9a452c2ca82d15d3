import type { IncomingMessage, ServerResponse } from 'node:http';
import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { TillRequest } from '@kavru/checkout-engine/context-types';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import type { DeviceScope, PostingRequest } from '@kavru/checkout-engine/devices/identity';
import type { SessionDescription } from '@kavru/checkout-engine/staff/sessions';
import type { Brand } from '@kavru/domain/brands';
import type { CafeMenuLease } from '../cafe-setup/menu-lease.ts';
import type { HubLink } from '../cafe-tills/hub-link.ts';
import type { CustomerDisplayHub } from '../customer-display/display-hub.ts';
import type { KitchenDispatch } from '../kitchen/dispatch.ts';
import type { NotifyDispatcher } from '../notifications/dispatcher.ts';
import type { PrintQueue } from '../printing/queue/print-queue.ts';
import type { SharedTillHooks } from '../shared-tills/shared-till-hooks.ts';
import type { KdsController } from '../shop-network/controller.ts';
import type { SyncStatus } from '../sync/sync-status.ts';

export type Method = 'GET' | 'POST' | 'PUT' | 'DELETE';

/**
 * Who may call a route: anybody; any session; one whose second factor is enrolled; or one that also holds the
 * route's permission.
 */
export type Access = 'public' | 'pending' | 'auth' | 'manager';

/** What a handler gets beside its fields. Only a "public" route may have no session. */
export type RouteContext<Path extends string = string, Kind extends Access = 'auth'> = RouteRequest<Path> &
  (Kind extends 'public' ? Visitor : SignedIn);

interface RouteRequest<Path extends string> {
  req: IncomingMessage;
  /** Only to set headers, such as the cookie. */
  res: ServerResponse;
  /** The `:names` of the path, decoded. */
  params: Readonly<Record<ParamsOf<Path>, string>>;
}

interface Visitor {
  sessionId: string | null;
  session: SessionDescription | null;
}

interface SignedIn {
  sessionId: string;
  session: SessionDescription;
  /** What every engine method wants to know about who acts. */
  actor: TillRequest;
  /** Who acts at which register, for what belongs to one: sales, returns, shifts, stock. */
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
  kitchen: KitchenDispatch;
  menuLease: CafeMenuLease;
  /** Null on a till that has no way to a customer's phone. */
  notices: NotifyDispatcher | null;
  /** The listener for the devices of the shop network, and the watchdog of the kitchen screens. */
  shopNetwork: KdsController;
  /** Idle unless this till is a secondary of a café's hub. */
  hubLink: HubLink;
  customerDisplay: CustomerDisplayHub;
  sharedTills: SharedTillHooks;
}
