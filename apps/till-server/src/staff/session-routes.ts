import type { StaffListEntry } from '@kavru/checkout-engine/staff/accounts';
import type { PermissionKey } from '@kavru/domain/staff/permissions';
import { optionalText, requiredText } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { APPROVAL_PERMISSIONS } from '../http/route-permissions.ts';
import { clearSessionCookie, setSessionCookie } from '../http/session-cookie.ts';
import { sessionSummary } from './session-summary.ts';

/** Who stands at the till. */
export const sessionRoutes = (till: Till) => {
  const { engine, config, storeName, customerDisplay } = till;
  const { tenantId, deviceId } = config;
  const end = (sessionId: string | null): void => {
    if (sessionId === null) return;
    engine.endSession(sessionId);
    customerDisplay.endSession(sessionId);
  };

  return [
    route('GET /api/device', 'public', () => deviceSummary(till)),

    route(
      'POST /api/login',
      'public',
      { body: { staffId: requiredText, pin: requiredText, totpCode: optionalText } },
      ({ sessionId: earlierSession, res, body }) => {
        const { sessionId } = engine.startSession({ tenantId, deviceId, ...body });
        // Only now: whoever fails to sign in must not throw out who is.
        end(earlierSession);
        setSessionCookie(res, sessionId);
        return sessionSummary(till, engine.describeSession(sessionId, tenantId, deviceId)!);
      },
    ),

    route('POST /api/logout', 'public', ({ sessionId, res }) => {
      end(sessionId);
      clearSessionCookie(res);
    }),

    route('GET /api/me', 'pending', ({ session }) => sessionSummary(till, session)),

    route('POST /api/mfa/enroll', 'pending', ({ actor, session }) =>
      engine.enrollMfa({ ...actor, staffId: session.staffId, storeName }),
    ),
  ];
};

/** What the till shows before anybody has signed in. */
function deviceSummary(till: Till) {
  const { engine, config, storeName, brand } = till;
  const { languages, defaultLanguage } = engine.getCountryPack(config.tenantId);
  const staff = engine.listStaff(config.tenantId).filter((account) => account.active);
  return {
    store: { name: storeName },
    brand,
    languages,
    defaultLanguage,
    staff: staff.map((account) => staffTile(till, account)),
  };
}

/** An account as everybody sees it who looks at the till's first screen. */
interface StaffTile extends Pick<StaffListEntry, 'staffId' | 'displayName' | 'role' | 'mfaEnrolled'> {
  roleId?: string;
  /** With `roleId`: null when the role was deleted. */
  roleName?: string | null;
  /** With `roleId`: what this person can confirm at a colleague's till. Of the other roles the screens know it. */
  approves?: PermissionKey[];
}

function staffTile({ engine }: Till, account: StaffListEntry): StaffTile {
  const { staffId, displayName, role, mfaEnrolled, roleId, roleName = null, roleDeleted } = account;
  const tile = { staffId, displayName, role, mfaEnrolled };
  if (roleId === undefined) return tile;
  const held = engine.staffPermissions(staffId);
  return {
    ...tile,
    roleId,
    roleName: roleDeleted ? null : roleName,
    approves: APPROVAL_PERMISSIONS.filter((permission) => held.includes(permission)),
  };
}
