import type { CafeSetting } from '@kavru/checkout-engine/cafe/pack-switch';
import type { Shift } from '@kavru/checkout-engine/shifts/shift-record';
import type { SessionDescription } from '@kavru/checkout-engine/staff/sessions';
import type { RestaurantSetting } from '@kavru/checkout-engine/tables/restaurant-settings';
import type { Brand } from '@kavru/domain/brands';
import type { Till } from '../http/route-context.ts';
import { type LocaleView, type LocaleWithPack, meLocale } from '../locale/locale-view.ts';

/**
 * Who is signed in and how the till stands: all that the screens need to begin. What the shop does not use is left
 * out, not false.
 */
export interface SessionSummary {
  staff: SignedInStaff;
  store: { name: string };
  brand: Brand;
  businessDate: string;
  locale: LocaleView & Partial<LocaleWithPack>;
  /** The open shift of this till's register. */
  shift: Shift | null;
  /** Null without a second factor. */
  backupCodesRemaining: number | null;
  cafe: CafeSetting;
  restaurant?: RestaurantSetting;
  tips?: { enabled: true };
  serials?: { enabled: true };
  outlet?: { kind: 'warehouse' };
}

/** The permissions are there only for a custom role: the screens know what the other roles may do. */
type SignedInStaff = Omit<SessionDescription, 'permissions'> &
  Partial<Pick<SessionDescription, 'permissions'>>;

export function sessionSummary(till: Till, session: SessionDescription): SessionSummary {
  const { engine, config, storeName, brand } = till;
  const { tenantId, registerId } = config;
  const { staffId, mfaEnrolled } = session;
  const restaurant = engine.getRestaurantSetting(tenantId);
  return {
    staff: signedInStaff(session),
    store: { name: storeName },
    brand,
    businessDate: till.businessDate(),
    locale: meLocale(engine, tenantId),
    shift: engine.getOpenShift(tenantId, registerId),
    backupCodesRemaining: mfaEnrolled ? engine.countRemainingBackupCodes(staffId, tenantId) : null,
    cafe: engine.getCafeSetting(tenantId),
    ...(restaurant.enabled && { restaurant }),
    ...(engine.getTipSetting(tenantId).enabled && { tips: { enabled: true } }),
    ...(engine.usesSerials(tenantId) && { serials: { enabled: true } }),
    ...(engine.getOutletKind(tenantId) === 'warehouse' && { outlet: { kind: 'warehouse' } }),
  };
}

function signedInStaff({ permissions, ...staff }: SessionDescription): SignedInStaff {
  return staff.roleId === undefined ? staff : { ...staff, permissions };
}
