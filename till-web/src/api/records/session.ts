import type { Brand } from '@kavru/domain/brands';
import type { CountryPack, Language } from '@kavru/domain/country-packs';
import type { MobileMoneyProvider, TenderMethod } from '@kavru/domain/payment-methods';
import type { PermissionKey } from '@kavru/domain/permissions';
import type { Shift } from './shift.ts';

export type Role = 'owner' | 'admin' | 'cashier';

/** Who is signed in, and what the till is set to: the record that every page reads. */
export interface SessionSummary {
  staff: {
    staffId: string;
    displayName: string;
    role: Role;
    /** Only for a cashier with a custom role; the name is `null` when that role is no longer active. */
    roleId?: string;
    roleName?: string | null;
    permissions?: readonly string[];
    /** A second factor must be enrolled before anything else. */
    mfaPending: boolean;
    mfaEnrolled: boolean;
    expiresAt: string;
  };
  store: { name: string };
  brand: Brand;
  businessDate: string;
  locale: SessionLocale;
  shift: Shift | null;
  backupCodesRemaining: number | null;
  cafe: { enabled: boolean };
  tips?: { enabled: boolean };
  restaurant?: RestaurantSetting;
  serials?: { enabled: boolean };
  outlet?: { kind: 'warehouse' };
}

export interface RestaurantSetting {
  enabled: boolean;
  coversPrompt: boolean;
  ownTablesOnly: boolean;
  logoutAfterSend: boolean;
  longStayMinutes: number;
  floorVersion: number;
}

export interface SessionLocale {
  timeZone: string;
  currency: string;
  utcOffsetMinutes: number;
  utcOffset: string;
  tenantTimeZone: string;
  outletTimeZone: string | null;
  pendingTimeZone: string | null;
  /** The next three are left out for a shop in Morocco. */
  country?: string;
  moneyScale?: number;
  pack?: LocalePack;
}

/** What a shop's country decides, as far as screens need it. */
export interface LocalePack {
  tier: CountryPack['tier'];
  demoNotice: string;
  currency: { code: string; scale: number; symbol: string; symbolPosition: string };
  vatRates: readonly string[];
  defaultVatRate: string;
  sellerIds: readonly IdentityLabel[];
  buyerIds: readonly IdentityLabel[];
  languages: readonly Language[];
  defaultLanguage: Language;
  tenderMethods: readonly TenderMethod[];
  mobileMoneyProviders?: readonly MobileMoneyProvider[];
}

export interface IdentityLabel {
  key: string;
  label: Partial<Record<Language, string>>;
}

/** The locale settings as their own page reads them: with the pack, whatever the country. */
export type LocaleSettings = SessionLocale & Required<Pick<SessionLocale, 'country' | 'moneyScale' | 'pack'>>;

export interface DeviceSummary {
  store: { name: string };
  brand?: { id: string };
  languages: readonly string[];
  defaultLanguage: string;
  staff: readonly StaffTile[];
}

/** One person to choose at sign-in or as approver. */
export interface StaffTile {
  staffId: string;
  displayName: string;
  role: Role;
  mfaEnrolled: boolean;
  roleId?: string;
  roleName?: string | null;
  approves?: readonly string[];
}

export interface SecondFactorEnrolment {
  secret: string;
  otpauthUrl: string;
  backupCodes: readonly string[];
}

export interface StaffMember {
  staffId: string;
  displayName: string;
  role: Role;
  active: boolean;
  mfaEnrolled: boolean;
  /** `null` for every outlet. */
  outletIds: readonly string[] | null;
  secretsWithheld?: true;
  roleId?: string;
  roleName?: string | null;
  roleDeleted?: true;
}

export interface TillRole {
  roleId: string;
  name: string;
  permissions: readonly string[];
  status: 'active' | 'deleted';
  version: number;
}

export interface PermissionsAnswer {
  areas: readonly { key: string; fr: string; ar: string }[];
  permissions: readonly {
    key: PermissionKey;
    area: string;
    fr: string;
    ar: string;
    builtIn: 'admin' | 'all' | 'owner';
    assignable: boolean;
  }[];
  roles: readonly TillRole[];
}
