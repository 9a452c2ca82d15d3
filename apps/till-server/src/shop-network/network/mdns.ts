import { createSocket, type Socket } from 'node:dgram';
import type { EventEmitter } from 'node:events';
import { setTimeout as sleep } from 'node:timers/promises';
import Bonjour from 'bonjour-service';
import { SYSTEM_CLOCKS } from '../clock.ts';
import { SingleBucket } from '../listener/token-buckets.ts';
import { parseIPv4 } from './subnets.ts';

// How a till is found again when the router has given it another address. Anybody can announce anything here: what is
// found is only worth trying, and the till's certificate decides.

export interface LanMdns {
  advertise(listener: { name: string; port: number; hubId: string }): Advert;
  /** Listens for that long, and gives the tills that answered. */
  browse(ms: number): Promise<FoundTill[]>;
  /** For good. */
  destroy(): Promise<void>;
}

export interface Advert {
  stop(): Promise<void>;
}

interface FoundTill {
  /** The hub id that it claims. */
  id: string | null;
  addresses: string[];
  port: number;
}

type Log = (where: string, error: unknown) => void;
export type Responder = Pick<Bonjour, 'publish' | 'find' | 'unpublishAll' | 'destroy'>;

const SERVICE = { type: 'kavru-kds', protocol: 'tcp' } as const;
const WITHDRAW_MS = 1000;
const SHUT_DOWN_MS = 500;
const BROWSE_MIN_MS = 100;
const BROWSE_MAX_MS = 10_000;

/** Opens no socket before it is first used. Its failures are logged, never thrown: the till works without it. */
export function createLanMdns(log: Log, openResponder: (log: Log) => Responder = openBonjour): LanMdns {
  let opened: Responder | null = null;
  let destroyed = false;
  const responder = (): Responder => {
    if (destroyed) throw new Error('mDNS has been shut down');
    opened ??= openResponder(log);
    return opened;
  };
  const logged = <Result>(where: string, step: () => Result): Result | null => {
    try {
      return step();
    } catch (error) {
      log(where, error);
      return null;
    }
  };
  const within = (ms: number, step: (done: () => void) => unknown): Promise<void> =>
    new Promise((resolve) => {
      setTimeout(resolve, ms).unref();
      if (logged('[mdns]', () => step(() => resolve())) === null) resolve();
    });

  return {
    advertise({ name, port, hubId }) {
      // The name is unique by itself. A probe would let anybody take it away by claiming it.
      const record = { ...SERVICE, name, port, host: `${name}.local`, txt: { v: '2', id: hubId } };
      const service = logged('[mdns] advertise', () =>
        responder().publish({ ...record, disableIPv6: true, probe: false }),
      );
      service?.on('error', (error) => log('[mdns] advertise', error));
      return {
        stop: async () => void (service && (await within(WITHDRAW_MS, (done) => service.stop(done)))),
      };
    },

    async browse(ms) {
      if (destroyed) return [];
      const browser = logged('[mdns] browse', () => responder().find(SERVICE));
      await sleep(Math.min(Math.max(ms, BROWSE_MIN_MS), BROWSE_MAX_MS));
      browser?.stop();
      return browser?.services.map(foundTill) ?? [];
    },

    async destroy() {
      const last = opened;
      opened = null;
      destroyed = true;
      if (!last) return;
      await within(WITHDRAW_MS, (done) => last.unpublishAll(done));
      await within(SHUT_DOWN_MS, (done) => last.destroy(done));
    },
  };
}

function foundTill({ txt, addresses = [], referer, port }: Bonjour.Service): FoundTill {
  const heard = new Set([...addresses, referer?.address ?? '']);
  return {
    id: typeof txt?.id === 'string' ? txt.id : null,
    addresses: [...heard].filter((address) => parseIPv4(address) !== null),
    port,
  };
}

/** `network` is for a responder that is not to use the multicast group. */
export function openBonjour(log: Log, network: object = {}): Responder {
  const report = (error: unknown): void => log('[mdns]', error);
  const socket = createSocket({ type: 'udp4', reuseAddr: true });
  const bonjour = new Bonjour({ ...network, socket } as object, report);
  screenPackets(socket);
  // The library listens for no failure of its socket: a port that another program holds would end the process.
  (bonjour as unknown as { server: { mdns: EventEmitter } }).server.mdns.on('error', report);
  return bonjour;
}

const HEADER_BYTES = 12;
/** Where a packet's header counts its questions and its three kinds of record. */
const COUNTS_AT = [4, 6, 8, 10];
const PACKET_BYTES_MAX = 1500;
const PACKET_ENTRIES_MAX = 64;
const PACKETS_PER_MINUTE = 240;

/**
 * The library answers every question of a packet by itself and holds every record against every other, on the thread
 * that serves the counter: one large packet takes it seconds. It gets only a few small ones that name a till.
 */
function screenPackets(socket: Socket): void {
  const readers = socket.listeners('message');
  const allowance = new SingleBucket(PACKETS_PER_MINUTE, SYSTEM_CLOCKS.mono);
  socket.removeAllListeners('message').on('message', (packet, sender) => {
    if (packet.length < HEADER_BYTES || packet.length > PACKET_BYTES_MAX) return;
    const entries = COUNTS_AT.reduce((sum, at) => sum + packet.readUInt16BE(at), 0);
    if (entries > PACKET_ENTRIES_MAX || !/kavru-/i.test(packet.toString('latin1'))) return;
    if (allowance.take() === 0) for (const read of readers) read(packet, sender);
  });
}
