import type { StaffRole } from '@kavru/checkout-engine/context-types';
import { permissionCatalogue } from '@kavru/domain/staff/permissions';
import type { Sent } from '../http/declared-fields.ts';
import { edited, isPresent, oneOf, optionalText, requiredText } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';

/** What the request does not speak of, or speaks of in another form, stays as it is. */
const STAFF_CHANGE = {
  role: roleOf,
  active: (active: Sent<boolean | undefined>) => (typeof active === 'boolean' ? active : undefined),
  outletIds: outletIdsOf,
  roleId: edited,
};

/** The accounts of those who work here. */
export const staffRoutes = ({ engine, config, nudge }: Till) => {
  const { tenantId } = config;

  return [
    route('GET /api/staff', 'manager', () => engine.listStaff(tenantId)),

    // The engine says who may not do this: a cashier learns which right is missing.
    route(
      'POST /api/staff',
      'auth',
      {
        body: {
          role: oneOf('cashier', 'admin', 'owner'),
          roleId: optionalText,
          displayName: requiredText,
          pin: requiredText,
        },
      },
      ({ actor, body }) => ({
        ...engine.addStaff({ ...actor, ...body }),
        displayName: body.displayName,
      }),
    ),

    route(
      'POST /api/staff/:staffId',
      'manager',
      { body: STAFF_CHANGE },
      ({ actor, params: { staffId }, body }) => {
        engine.updateStaff({ ...actor, staffId, ...body });
        // The shop's other tills should know before the next round.
        nudge();
        return engine.listStaff(tenantId).find((account) => account.staffId === staffId)!;
      },
    ),

    route('GET /api/permissions', 'auth', () => ({
      ...permissionCatalogue(),
      roles: engine.listTillRoles(tenantId),
    })),

    route('POST /api/staff/:staffId/mfa-reset', 'auth', ({ actor, params }) =>
      engine.resetMfaForRecovery({ ...actor, targetStaffId: params.staffId }),
    ),

    // A changed PIN is no event of the outbox. The shop's other tills have to learn it all the same, and at once.

    route(
      'POST /api/staff/:staffId/pin',
      'manager',
      { body: { newPin: requiredText, actorPin: optionalText, actorTotpCode: optionalText } },
      ({ actor, params, body }) => {
        engine.resetStaffPin({ ...actor, ...params, ...body });
        nudge();
      },
    ),

    route(
      'POST /api/me/pin',
      'auth',
      { body: { currentPin: requiredText, newPin: requiredText } },
      ({ actor, body }) => {
        engine.changeOwnPin({ ...actor, ...body });
        nudge();
      },
    ),
  ];
};

/** Any text, also the empty one, is the engine's to judge. */
function roleOf(role: Sent<StaffRole | undefined>): string | undefined {
  if (role === '') return role;
  return isPresent(role) ? requiredText(role, 'role') : undefined;
}

/** Null for every outlet. */
function outletIdsOf(ids: Sent<readonly string[] | null | undefined>): string[] | null | undefined {
  if (Array.isArray(ids)) return ids.map((id) => requiredText(id, 'outletIds'));
  return ids === null ? null : undefined;
}
