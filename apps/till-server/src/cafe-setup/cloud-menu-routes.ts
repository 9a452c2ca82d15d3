import type { Sent } from '../http/declared-fields.ts';
import { badField, requiredFlag } from '../http/fields.ts';
import { HttpError } from '../http/http-error.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';

/** The menu that the back office writes. A new version waits until the last busy screen is done. */
export const cloudMenuRoutes = ({ engine, config, menuLease }: Till) => {
  const { tenantId, deviceId } = config;
  const view = () => ({ status: engine.cloudMenuStatus(tenantId), busy: menuLease.busy() });

  return [
    route('GET /api/cafe/cloud-menu', 'auth', view),

    route(
      'POST /api/cafe/cloud-menu/busy',
      'auth',
      { body: { clientId: clientIdOf, busy: requiredFlag } },
      ({ sessionId, body }) => {
        // With the session in the key, nobody can release another's lease.
        if (!menuLease.set(`${sessionId}:${body.clientId}`, body.busy)) {
          throw new HttpError(429, 'too_many_screens', 'too many till screens hold the menu lease');
        }
        if (!menuLease.busy()) engine.applyStagedCloudMenu({ tenantId, deviceId, busy: false });
        return view();
      },
    ),
  ];
};

function clientIdOf(value: Sent<string>): string {
  if (typeof value === 'string' && /^[A-Za-z0-9-]{8,64}$/.test(value)) return value;
  throw badField('clientId must be 8 to 64 letters, digits or dashes');
}
