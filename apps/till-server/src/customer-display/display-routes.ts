import { isRecord } from '@kavru/domain/json-values';
import { badInputAs400, invalidValue } from '../http/bad-input.ts';
import { unread } from '../http/declared-fields.ts';
import { judgedByEngine } from '../http/fields.ts';
import { HttpError } from '../http/http-error.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { screenManagement } from '../shop-network/screen-management.ts';
import { screenView } from '../shop-network/screen-views.ts';

const PHASES = ['idle', 'basket', 'paying', 'paid'] as const;
const CUSTOMER_DISPLAY_STATE_MAX = 64 * 1024;
const KIND = 'customer_display';

/** All but the phase is between the selling screen and the tablets. */
interface SentPublication {
  state: { phase: (typeof PHASES)[number] };
  context?: object | null;
}

/** What the shopper is shown on a tablet, and the pairing of those tablets. It works in any shop. */
export const customerDisplayRoutes = (till: Till) => {
  const { engine, shopNetwork, customerDisplay } = till;
  const { tenantId } = till.config;
  const { issueCode, confirm, refuse, revoke } = screenManagement(till);
  const first = ({ params }: { params: { screenId: string } }): void => {
    if (tabletsOf(till).some(({ screenId }) => screenId === params.screenId)) return;
    throw new HttpError(404, 'kds_screen_not_found', 'no such customer display');
  };

  return badInputAs400([
    route('GET /api/customer-display', 'auth', () => engine.getCustomerDisplayLan(tenantId)),

    route(
      'POST /api/customer-display/state',
      'auth',
      { body: unread<SentPublication>() },
      ({ body, sessionId }) => {
        const { state, context = null } = body;
        if (!isRecord(state) || !PHASES.some((phase) => phase === state.phase)) {
          throw invalidValue('state.phase must be idle, basket, paying or paid');
        }
        if (Buffer.byteLength(JSON.stringify(body)) > CUSTOMER_DISPLAY_STATE_MAX) {
          throw new HttpError(413, 'payload_too_large', 'customer display state too large');
        }
        return { rev: customerDisplay.publish(state, context, sessionId) };
      },
    ),

    route('GET /api/customer-display/lan', 'manager', () => managementView(till)),

    route(
      'POST /api/customer-display/lan',
      'manager',
      { body: { enabled: judgedByEngine<boolean>() } },
      async ({ actor, body }) => {
        engine.setCustomerDisplayLan({ ...actor, ...body });
        await shopNetwork.apply();
        return managementView(till);
      },
    ),

    route(
      'POST /api/customer-display/pairing-codes',
      'manager',
      { body: { label: judgedByEngine<string>() } },
      ({ actor, body }) => issueCode(actor, { kind: KIND, stations: [], ...body }),
    ),

    route('DELETE /api/customer-display/pairing-codes/live', 'manager', ({ actor }) =>
      engine.cancelKdsPairingCode(actor),
    ),

    route(
      'POST /api/customer-display/screens/:screenId/confirm',
      'manager',
      { first },
      ({ actor, params }) => {
        confirm(actor, params.screenId);
        return managementView(till);
      },
    ),

    route(
      'POST /api/customer-display/screens/:screenId/refuse',
      'manager',
      { first },
      ({ actor, params }) => {
        refuse(actor, params.screenId);
        return managementView(till);
      },
    ),

    route(
      'POST /api/customer-display/screens/:screenId/revoke',
      'manager',
      { first },
      ({ actor, params }) => {
        revoke(actor, params.screenId);
        return managementView(till);
      },
    ),
  ]);
};

function tabletsOf({ engine, config }: Till) {
  return engine.listKdsScreens(config.tenantId).screens.filter(({ kind }) => kind === KIND);
}

function managementView(till: Till) {
  const { engine, config, shopNetwork } = till;
  // Outside a café no watchdog runs, and a tablet past its time can be neither confirmed nor refused.
  const now = new Date().toISOString();
  const anyLapsed = tabletsOf(till).some(
    ({ pendingExpiresAt }) => pendingExpiresAt !== null && pendingExpiresAt <= now,
  );
  if (anyLapsed) shopNetwork.watchdog.expirePending();

  const { listening, addresses, port, error } = shopNetwork.status();
  const { code } = engine.listKdsScreens(config.tenantId);
  return {
    ...engine.getCustomerDisplayLan(config.tenantId),
    listening,
    addresses,
    port,
    error,
    screens: tabletsOf(till).map((screen) => screenView(till, screen)),
    code: code?.kind === KIND ? code : null,
  };
}
