import type { Clock } from '../clock.ts';

// Only a device on a network that the till is itself plugged into may knock: nothing that came through a router.

/** What `os.networkInterfaces()` gives. */
export type InterfaceTable = Readonly<Record<string, readonly AddressEntry[] | undefined>>;

export interface AddressEntry {
  family: string;
  address: string;
  netmask: string;
  cidr?: string | null;
  internal: boolean;
}

export interface LanInterface {
  name: string;
  address: string;
  prefix: number;
  /** The address and the mask of its prefix as unsigned numbers. */
  addr: number;
  mask: number;
}

export interface InterfaceCache {
  isOnLink(address: unknown): boolean;
  addresses(): string[];
}

/** A mobile operator puts strangers into the same subnet. */
const CELLULAR = /wwan|ppp|rmnet|cellular|wwp|usb.*modem/i;
const MIN_PREFIX = 16;
const MAX_PREFIX = 29;
const KDS_INTERFACE_CACHE_MS = 10_000;
const MISS_RECHECK_MS = 1000;
const MAX_PAIRING_ADDRESSES = 3;
/** The kinds of address, by how likely each is to be the shop's own Wi-Fi. */
const PAIRING_ORDER = [/^192\.168\./, /^10\./, /^172\.(1[6-9]|2\d|3[01])\./, /^169\.254\./, /./];

/** A group with a leading zero is refused: other programs read it as octal. */
export function parseIPv4(text: string): number | null {
  const groups = text.split('.');
  const isByte = (group: string): boolean => /^(0|[1-9]\d{0,2})$/.test(group) && Number(group) <= 255;
  if (groups.length !== 4 || !groups.every(isByte)) return null;
  return groups.reduce((number, group) => number * 256 + Number(group), 0);
}

/** The dotted form of an IPv4 address, also of one that comes wrapped as IPv6. */
export function normalizeIPv4(text: unknown): string | null {
  if (typeof text !== 'string') return null;
  const dotted = text.replace(/^::ffff:/i, '');
  return parseIPv4(dotted) === null ? null : dotted;
}

export function isLoopbackHost(host: string): boolean {
  return host === 'localhost' || host === '::1' || host.startsWith('127.');
}

function prefixOf({ cidr, netmask }: Pick<AddressEntry, 'cidr' | 'netmask'>): number | null {
  const written = /\/(\d+)$/.exec(cidr ?? '');
  if (written) return Number(written[1]);
  const mask = parseIPv4(netmask);
  if (mask === null) return null;
  const prefix = Math.clz32(~mask);
  return maskOf(prefix) === mask ? prefix : null;
}

function maskOf(prefix: number): number {
  return 2 ** 32 - 2 ** (32 - prefix);
}

export function eligibleInterfaces(table: InterfaceTable): LanInterface[] {
  return Object.entries(table).flatMap(([name, entries = []]) =>
    CELLULAR.test(name) ? [] : entries.flatMap((entry) => eligibleAddress(name, entry) ?? []),
  );
}

function eligibleAddress(name: string, entry: AddressEntry): LanInterface | null {
  const { family, internal, address } = entry;
  const addr = parseIPv4(address);
  const prefix = prefixOf(entry);
  if (family !== 'IPv4' || internal || addr === null || prefix === null) return null;
  return prefix >= MIN_PREFIX && prefix <= MAX_PREFIX
    ? { name, address, prefix, addr, mask: maskOf(prefix) }
    : null;
}

export function isOnLink(
  remote: unknown,
  interfaces: readonly LanInterface[],
  allowLoopback: boolean,
): boolean {
  const dotted = normalizeIPv4(remote);
  if (dotted === null) return false;
  if (isLoopbackHost(dotted)) return allowLoopback;
  const peer = parseIPv4(dotted)!;
  return interfaces.some(({ addr, mask }) => (peer & mask) === (addr & mask));
}

/** The addresses at which a device is told to look for the till, the likeliest first. */
export function pairingAddresses(interfaces: readonly LanInterface[]): string[] {
  const rank = (address: string): number => PAIRING_ORDER.findIndex((kind) => kind.test(address));
  const addresses = [...new Set(interfaces.map(({ address }) => address))];
  return addresses.sort((a, b) => rank(a) - rank(b)).slice(0, MAX_PAIRING_ADDRESSES);
}

/** Asks the system seldom enough for a flood of strangers, and soon enough for a till that just got its address. */
export function createInterfaceCache(
  readTable: () => InterfaceTable,
  mono: Clock,
  allowLoopback: boolean,
): InterfaceCache {
  let interfaces: LanInterface[] = [];
  let readAt = Number.NEGATIVE_INFINITY;
  const youngerThan = (ageMs: number): LanInterface[] => {
    if (mono() - readAt >= ageMs) {
      readAt = mono();
      interfaces = currentInterfaces(readTable);
    }
    return interfaces;
  };
  return {
    isOnLink: (address) =>
      isOnLink(address, youngerThan(KDS_INTERFACE_CACHE_MS), allowLoopback) ||
      isOnLink(address, youngerThan(MISS_RECHECK_MS), allowLoopback),
    addresses: () => pairingAddresses(youngerThan(KDS_INTERFACE_CACHE_MS)),
  };
}

/** None when the system cannot tell, as while an adapter is being taken away: then nobody is let in. */
export function currentInterfaces(readTable: () => InterfaceTable): LanInterface[] {
  try {
    return eligibleInterfaces(readTable());
  } catch {
    return [];
  }
}
