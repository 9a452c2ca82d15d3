import { isStaffRole } from '@kavru/checkout-engine/staff/staff-row';
import { permissionCatalogue } from '@kavru/domain/permissions';
import { badField, opt, required } from '../http/fields.ts';
import type { RouteModule } from '../http/route-context.ts';

/** The accounts of those who work here. */
export const staffRoutes: RouteModule = (route, { engine, config, nudge }) => {
  const { tenantId } = config;

  route('GET', '/api/staff', 'manager', () => engine.listStaff(tenantId));

  // The engine says who may not do this: a cashier learns which right is missing.
  route('POST', '/api/staff', 'auth', ({ actor, body }) => {
    const { role } = body;
    if (!isStaffRole(role)) throw badField('role must be cashier, admin or owner');
    return engine.addStaff({
      ...actor,
      role,
      roleId: opt(body.roleId),
      ...required(body, 'displayName', 'pin'),
    });
  });

  route('GET', '/api/permissions', 'auth', () => ({
    ...permissionCatalogue(),
    roles: engine.listTillRoles(tenantId),
  }));

  route('POST', '/api/staff/:staffId/mfa-reset', 'auth', ({ actor, params }) =>
    engine.resetMfaForRecovery({ ...actor, targetStaffId: params.staffId }),
  );

  // A changed PIN is no event of the outbox. The shop's other tills have to learn it all the same, and at once.

  route('POST', '/api/staff/:staffId/pin', 'manager', ({ actor, params, body }) => {
    engine.resetStaffPin({
      ...actor,
      staffId: params.staffId,
      ...required(body, 'newPin'),
      actorPin: opt(body.actorPin),
      actorTotpCode: opt(body.actorTotpCode),
    });
    nudge();
  });

  route('POST', '/api/me/pin', 'auth', ({ actor, body }) => {
    engine.changeOwnPin({ ...actor, ...required(body, 'currentPin', 'newPin') });
    nudge();
  });
};
