/*
 * Tests the sending of ready messages with a transport that records whom it was asked to reach,
 * and the choice of transport from the environment.
 */
import { openCafeShop } from '@kavru/tests/support/cafe-shop';
import { expect, it, vi } from 'vitest';
import { NotifyDispatcher } from './dispatcher.ts';
import { notifyTransportFromEnv } from './transports.ts';

it('sends one pass at a time, and nothing to a customer who was served meanwhile', async () => {
  const { engine, tenantId, atTill, send, printTickets } = openCafeShop();
  // Each order is printed, gets a phone number with consent and is marked ready, so three messages
  // are waiting.
  const orders = ['0611111111', '0622222222', '0633333333'].map((phone) => {
    const order = { ...atTill, orderId: send().order.orderId };
    printTickets(order.orderId);
    engine.setCafeOrderNotifyPhone({ ...order, phone, consent: true });
    engine.tillMarkStationReady({ ...order, station: 'bar', revision: 1 });
    return order;
  });
  const tried: string[] = [];
  const transport = {
    name: 'test',
    async send({ to }: { to: string }) {
      // push returns the new length, so only the first call goes on to hand over the second order
      // and then fail. Later calls succeed.
      if (tried.push(to) > 1) return;
      engine.handOverCafeOrder(orders[1]!);
      throw new Error('no network');
    },
  };
  const dispatcher = new NotifyDispatcher({ engine, tenantId, transport, recordError: vi.fn() });

  const pass = dispatcher.pass();
  // A call during a running pass gets the very same promise, so no message goes out twice.
  expect(dispatcher.pass()).toBe(pass);
  // The second customer counts as neither sent nor failed.
  expect(await pass).toEqual({ sent: 1, failed: 1 });
  expect(tried).toEqual(['+212611111111', '+212633333333']);
  // The failed message is not tried again in a pass that follows at once.
  expect(await dispatcher.pass()).toEqual({ sent: 0, failed: 0 });
});

it('logs no whole phone number', async () => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  expect(notifyTransportFromEnv({ KAVRU_NOTIFY_TRANSPORT: 'sms' })).toBeNull();
  // Spaces and capitals around the name do not matter, whereas an unknown name gives null.
  const transport = notifyTransportFromEnv({ KAVRU_NOTIFY_TRANSPORT: ' LOG ' });
  await transport?.send({ notificationId: 'n', to: '+212612345678', body: 'Prête.' });
  expect(log.mock.calls).toEqual([['[notify:log] n to …78: Prête.']]);
  log.mockRestore();
});
