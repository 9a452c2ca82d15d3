import { createSocket, Socket } from 'node:dgram';
import { once } from 'node:events';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createLanMdns, openBonjour } from './mdns.ts';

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
    port,
    mdns: createLanMdns(
      (where) => logged.push(where),
      (log) => openBonjour(log, loopback),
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

/** One packet that asks so many times for the tills of the network. */
function query(times: number): Buffer {
  const header = Buffer.alloc(12);
  header.writeUInt16BE(times, 4);
  const first = Buffer.from('\x0a_kavru-kds\x04_tcp\x05local\0\0\x0c\0\x01');
  const again = Buffer.from([0xc0, 12, 0, 12, 0, 1]);
  return Buffer.concat([header, first, ...Array(times - 1).fill(again)]);
}

test('neither a packet full of questions nor a flood of packets keeps the till answering', async () => {
  const { mdns, port, logged } = await mdnsOnLoopback();
  const stranger = createSocket('udp4');
  const ask = (packet: Buffer) => new Promise((sent) => stranger.send(packet, port, '127.0.0.1', sent));
  mdns.advertise(TILL);
  await mdns.browse(0);
  const sends = vi.spyOn(Socket.prototype, 'send');
  onTestFinished(() => {
    sends.mockRestore();
    stranger.close();
    return mdns.destroy();
  });
  const answers = () => sends.mock.contexts.filter((socket) => socket !== stranger).length;

  for (const packet of [query(10_000), query(200), Buffer.of(0)]) await ask(packet);
  await sleep(100);
  expect(answers()).toBeLessThan(10);
  for (let n = 0; n < 600; n++) await ask(query(1)).then(() => sleep(0));
  expect(answers()).toBeGreaterThan(50);
  expect(answers()).toBeLessThan(300);
  expect(logged).toEqual([]);
});
