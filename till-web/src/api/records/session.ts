import type { Answer, Item } from '../routes.ts';

/** Who is signed in, and what the till is set to: the record that every page reads. */
export type SessionSummary = Answer<'GET /api/me'>;
export type Role = SessionSummary['staff']['role'];
export type RestaurantSetting = NonNullable<SessionSummary['restaurant']>;

/** The locale settings as their own page reads them: with the pack, whatever the country. */
type LocaleSettings = Answer<'GET /api/settings/locale'>;
export type LocalePack = LocaleSettings['pack'];
export type IdentityLabel = Item<LocalePack['sellerIds']>;

type DeviceSummary = Answer<'GET /api/device'>;
/** One person to choose at sign-in or as approver. */
export type StaffTile = Item<DeviceSummary['staff']>;
export type SecondFactorEnrolment = Answer<'POST /api/mfa/enroll'>;

export type StaffMember = Item<Answer<'GET /api/staff'>>;
export type PermissionsAnswer = Answer<'GET /api/permissions'>;
export type TillRole = Item<PermissionsAnswer['roles']>;
