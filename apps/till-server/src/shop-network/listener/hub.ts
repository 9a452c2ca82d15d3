import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { CustomerDisplayHub } from '../../customer-display/display-hub.ts';
import type { StationLabels } from '../../printing/settings/station-labels.ts';
import type { Clocks } from '../clock.ts';
import type { Challenges } from '../requests/challenges.ts';
import type { SessionStore } from '../requests/channel-sessions.ts';
import type { Presence } from '../watchdog/presence.ts';
import type { KdsWatchdog } from '../watchdog/watchdog.ts';
import type { KdsLimits } from './rate-limits.ts';

/** What the till lends to its listener. */
export interface HubServices {
  engine: CheckoutEngine;
  storeName: string;
  brandId: string;
  /** Only labels: no printer's address goes out on the network. */
  stationLabels(): StationLabels;
  customerDisplay: CustomerDisplayHub;
  presence: Presence;
  watchdog: Pick<KdsWatchdog, 'noteServed' | 'noteSeen'>;
  clocks: Clocks;
  log(where: string, error: unknown): void;
}

/** The till as the devices of the shop network meet it. What it adds to the services ends with its listener. */
export interface Hub extends HubServices {
  /** The till itself, as the engine's methods want it named. */
  device: { tenantId: string; deviceId: string; deviceEpoch: string };
  /** The fingerprint of the till's certificate, which every proof names. */
  hubId: string;
  localName: string;
  onLoopback: boolean;
  /** A screen that holds another one gets all its cards anew. */
  feedEpoch: string;
  /** Where the till can be reached, each as address and port. */
  addresses(): string[];
  limits: KdsLimits;
  sessions: SessionStore;
  challenges: Challenges;
  /** When a credential conflict was last stored for a screen, on the monotonic clock. */
  conflictWrittenAt: Map<string, number>;
}

/** Where one request came from, and the one instant at which all of it happens. */
export interface Caller {
  ip: string;
  now: number;
}
