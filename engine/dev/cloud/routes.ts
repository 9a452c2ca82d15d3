import { invitationRoutes } from './admission.ts';
import { backOfficeRoutes } from './back-office.ts';
import type { Routes } from './calls.ts';
import { catalogueRoutes } from './catalogue.ts';
import { customerRoutes } from './customers.ts';
import { deviceRoutes } from './devices.ts';
import { eventRoutes } from './events.ts';
import { outletRoutes } from './outlets.ts';
import { saleRoutes } from './sales.ts';
import { shareRoutes } from './shares.ts';
import { staffRoutes } from './staff.ts';
import { transferRoutes } from './transfers.ts';

/** All that a till with a credential may ask. */
export const TILL_ROUTES: Routes = {
  ...backOfficeRoutes,
  ...catalogueRoutes,
  ...customerRoutes,
  ...deviceRoutes,
  ...eventRoutes,
  ...invitationRoutes,
  ...outletRoutes,
  ...saleRoutes,
  ...shareRoutes,
  ...staffRoutes,
  ...transferRoutes,
};
