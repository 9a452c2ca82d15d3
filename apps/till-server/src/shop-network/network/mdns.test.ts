import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import Bonjour from 'bonjour-service';
import { expect, test } from 'vitest';
import { createLanMdns } from './mdns.ts';

const TILL = { name: 'kavru-b62a8e6f8d35', port: 4318, hubId: 'the-hub' };

/** The real responder, talking to itself on a loopback port in place of the multicast group. */
async function mdnsOnLoopback() {
  const probe = createSocket('udp4');
  await once(probe.bind(0, '127.0.0.1'), 'listening');
  const { port } = probe.address();
  await once(probe.close(), 'close');
  const logged: string[] = [];
  const loopback = { port, ip: '127.0.0.1', interface: '127.0.0.1', multicast: false };
  return {
    logged,
    mdns: createLanMdns(
      (where) => logged.push(where),
      () => new Bonjour(loopback),
    ),
  };
}

test('a till is found while it advertises, and no longer afterwards', async () => {
  const { mdns, logged } = await mdnsOnLoopback();
  const advert = mdns.advertise(TILL);
  expect(await mdns.browse(500)).toEqual([
    { id: 'the-hub', port: 4318, addresses: expect.arrayContaining(['127.0.0.1']) },
  ]);
  await advert.stop();
  expect(await mdns.browse(0)).toEqual([]);
  await mdns.destroy();
  expect(logged).toEqual([]);

  await mdns.advertise(TILL).stop();
  expect([await mdns.browse(10_000), logged]).toEqual([[], ['[mdns] advertise']]);
});

test('a responder that cannot open is logged, and stops nothing', async () => {
  const logged: string[] = [];
  const mdns = createLanMdns(
    (where) => logged.push(where),
    () => {
      throw new Error('no network');
    },
  );
  await mdns.advertise(TILL).stop();
  expect(await mdns.browse(0)).toEqual([]);
  await mdns.destroy();
  expect(logged).toEqual(['[mdns] advertise', '[mdns] browse']);
});
