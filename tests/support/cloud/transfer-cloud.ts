/*
 * Backs the transfer routes of a scripted cloud with one in-memory database, where each given till
 * gets its outlet and is admitted as a device. Pushed events still land in the cloud's own list,
 * and a transfer request first replays the new ones into the database and is then answered from
 * it. Devices are looked up among the given tills, so these have to be named up front.
 */
import { withTransaction } from '@kavru/checkout-engine/store/transaction';
import { findRoute, Refusal, type Till } from '../../../engine/dev/cloud/calls.ts';
import { admitDevice } from '../../../engine/dev/cloud/devices.ts';
import { openMemory } from '../../../engine/dev/cloud/memory.ts';
import { addOutlet, type Outlet } from '../../../engine/dev/cloud/outlets.ts';
import { TILL_ROUTES } from '../../../engine/dev/cloud/routes.ts';
import { transferRoutes } from '../../../engine/dev/cloud/transfers.ts';
import type { CloudAnswer, CloudRequest, ScriptedCloud } from './scripted-cloud.ts';

/**
 * Lets the stand-in of the local run carry transfers between these tills, each in an outlet of its own, behind a
 * scripted cloud that can still lose or replace any answer.
 */
export function relayTransfers(cloud: ScriptedCloud, tills: readonly (Till & Partial<Outlet>)[]): void {
  const db = openMemory();
  for (const till of tills) {
    addOutlet(db, { outletId: till.outletId, name: till.name ?? till.outletId, kind: till.kind ?? 'store' });
    admitDevice(db, till, 'no key');
  }

  const ask = (route: string, deviceId: unknown, { body, query }: Pick<CloudRequest, 'body' | 'query'>) => {
    const { answer, id } = findRoute(TILL_ROUTES, route)!;
    const till = tills.find((known) => known.deviceId === deviceId)!;
    return withTransaction(db, () => answer({ db, till, body, query, id, isSigned: false }));
  };

  let eventsRead = 0;
  const relay = (request: CloudRequest): CloudAnswer => {
    // With five events in the list and three read earlier, only the last two are replayed, each
    // for the till in its own `deviceId`, which need not be the one asking now.
    for (const event of cloud.events.slice(eventsRead)) {
      ask('POST /v1/sync/push', event.deviceId, { ...request, body: { events: [event] } });
    }
    eventsRead = cloud.events.length;
    const deviceId = /^Bearer ([^.]+)/.exec(request.headers.authorization ?? '')?.[1];
    try {
      return { body: ask(request.route, deviceId, request) };
    } catch (error) {
      // A refusal is a regular answer to the till; other errors go on to the cloud's server, which
      // answers 500.
      if (error instanceof Refusal) return { status: error.status, body: error.body };
      throw error;
    }
  };
  for (const route of Object.keys(transferRoutes)) cloud.answer(route, relay);
}
