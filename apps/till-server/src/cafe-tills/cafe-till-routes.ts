import { needsCafePack } from '../cafe/pack-check.ts';
import { invalidValue, throwBadInputAs400 } from '../http/bad-input.ts';
import type { Sent } from '../http/declared-fields.ts';
import { judgedByEngine } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { linkStatus, tillsOfCafe } from './link-status.ts';
import { takeOver } from './take-over.ts';

const joinFields = { address: judgedByEngine<string>(), code: judgedByEngine<string>() };

/** Joining and leaving a café's hub, and taking an order over from another till. */
export const cafeTillRoutes = (till: Till) => {
  const { engine, hubLink } = till;
  const { tenantId } = till.config;
  const first = needsCafePack(till);

  return [
    route('GET /api/cafe/multi-till', 'auth', { first }, () => {
      const status = linkStatus(till);
      return {
        ...status,
        tills: tillsOfCafe(till, status),
        menuKey: engine.cafeMenuKeyFingerprint(tenantId),
      };
    }),

    route(
      'POST /api/cafe/multi-till/join',
      'manager',
      { first, body: joinFields },
      async ({ sessionId, body }) => {
        const joined = await hubLink.join({ ...body, sessionId }).catch(throwBadInputAs400);
        return { ...joined, status: linkStatus(till) };
      },
    ),

    route('POST /api/cafe/multi-till/leave', 'manager', { first }, async ({ sessionId }) => {
      await hubLink.leave(sessionId);
      return linkStatus(till);
    }),

    route(
      'POST /api/cafe/orders/:orderId/take-over',
      'auth',
      { first, body: { revision: shownRevision } },
      async ({ actor, params, body }) => {
        await takeOver(till, actor, params.orderId, body.revision);
        return { order: engine.getCafeOrder(tenantId, params.orderId)! };
      },
    ),
  ];
};

function shownRevision(value: Sent<number>): number {
  const revision = typeof value === 'string' && value.trim() !== '' ? Number(value) : value;
  if (typeof revision === 'number' && Number.isSafeInteger(revision)) return revision;
  throw invalidValue('revision is required');
}
