import { expect, test } from 'vitest';
import {
  type AddressEntry,
  createInterfaceCache,
  eligibleInterfaces,
  type InterfaceTable,
  isOnLink,
  pairingAddresses,
} from './subnets.ts';

const at = (address: string, netmask = '255.255.255.0', more: Partial<AddressEntry> = {}): AddressEntry[] => [
  { family: 'IPv4', address, netmask, internal: false, ...more },
];
const WIFI = { wlan0: at('192.168.1.5') };

test.each<[string, InterfaceTable, unknown, boolean]>([
  ['a neighbour', WIFI, '192.168.1.20', true],
  ['a neighbour written as IPv6', WIFI, '::FFFF:192.168.1.20', true],
  ['the next subnet', WIFI, '192.168.2.20', false],
  ['a group that reads as octal', WIFI, '192.168.1.020', false],
  ['a group above 255', WIFI, '192.168.0.276', false],
  ['IPv6', WIFI, 'fe80::1', false],
  ['a peer that has gone', WIFI, undefined, false],
  ['the till itself', { lo: at('127.0.0.1') }, '127.0.0.1', false],
  ['a /16', { eth0: at('10.1.0.4', '255.255.0.0') }, '10.1.200.9', true],
  ['a /8', { eth0: at('10.0.0.4', '255.0.0.0') }, '10.0.0.5', false],
  ['a /30', { eth0: at('10.0.0.1', '255.255.255.252') }, '10.0.0.2', false],
  ['a mask with a hole', { eth0: at('10.0.0.4', '255.255.0.255') }, '10.0.0.4', false],
  ['a prefix given as CIDR', { eth0: at('200.0.0.4', '', { cidr: '200.0.0.4/24' }) }, '200.0.0.5', true],
  ['a mobile link', { 'USB Modem': at('10.0.0.4') }, '10.0.0.5', false],
])('who may connect: %s', (_case, table, peer, allowed) => {
  expect(isOnLink(peer, eligibleInterfaces(table), false)).toBe(allowed);
});

test('a new device is sent to the three likeliest addresses', () => {
  const table = Object.fromEntries(
    ['10.0.0.4', '169.254.3.3', '172.20.1.2', '192.168.1.5', '10.0.0.4'].map((address, n) => [
      `eth${n}`,
      at(address),
    ]),
  );
  expect(pairingAddresses(eligibleInterfaces(table))).toEqual(['192.168.1.5', '10.0.0.4', '172.20.1.2']);
});

test('a new address serves within a second, and strangers cannot make the till ask more often', () => {
  let [now, reads] = [0, 0];
  let table: InterfaceTable = {};
  const read = () => {
    reads += 1;
    return table;
  };
  const cache = createInterfaceCache(read, () => now, false);
  expect(cache.isOnLink('192.168.1.20')).toBe(false);
  table = WIFI;
  now = 999;
  expect([cache.isOnLink('192.168.1.20'), reads]).toEqual([false, 1]);
  now = 1000;
  expect([cache.isOnLink('192.168.1.20'), reads]).toEqual([true, 2]);
  table = {};
  now = 11_000;
  expect(cache.isOnLink('192.168.1.20')).toBe(false);
});
