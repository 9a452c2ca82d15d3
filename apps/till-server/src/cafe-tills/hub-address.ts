import { isWholeNumber } from '@kavru/domain/json-values';
import { isPrivateIPv4 } from '@kavru/domain/shop-network/addresses';
import { invalidValue } from '../http/bad-input.ts';

export interface HubAddress {
  host: string;
  port: number;
}

const DEFAULT_HUB_PORT = 4318;
const PORT_MAX = 65_535;
const TYPED_ADDRESS = /^(\d{1,3}(?:\.\d{1,3}){3})(?::(\d{1,5}))?$/;

/** What a manager typed. */
export function parseHubAddress(typed: unknown, { allowLoopback = false } = {}): HubAddress {
  const [, host, port = DEFAULT_HUB_PORT] =
    (typeof typed === 'string' && TYPED_ADDRESS.exec(typed.trim())) || [];
  const address = host && shopAddress(host, Number(port), allowLoopback);
  if (address) return address;
  throw invalidValue(
    "the hub address must be the IPv4 address of a till on the shop's network, optionally with :port",
  );
}

/** Null outside the shop's network. Leading zeros go: the system would read "010.0.0.1" as 8.0.0.1. */
export function shopAddress(host: string, port: number, allowLoopback: boolean): HubAddress | null {
  if (!isPrivateIPv4(host, allowLoopback) || !isWholeNumber(port, 1, PORT_MAX)) return null;
  return { host: host.split('.').map(Number).join('.'), port };
}
