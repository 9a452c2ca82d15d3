import type { RouteModule } from './http/route-context.ts';
import { outletRoutes } from './multi-outlet/outlet-routes.ts';
import { approvalRoutes } from './routes/approvals.ts';
import { auditRoutes } from './routes/audit.ts';
import { backupRoutes } from './routes/backups.ts';
import { catalogueRoutes } from './routes/catalogue.ts';
import { checkoutRoutes } from './routes/checkout.ts';
import { customerRoutes } from './routes/customers.ts';
import { draftRoutes } from './routes/drafts.ts';
import { loyaltyRoutes } from './routes/loyalty.ts';
import { ownerCodeRoutes } from './routes/owner-codes.ts';
import { printJobRoutes } from './routes/print-jobs.ts';
import { printingRoutes } from './routes/printing.ts';
import { productRoutes } from './routes/products.ts';
import { promotionRoutes } from './routes/promotions.ts';
import { reportRoutes } from './routes/reports.ts';
import { returnRoutes } from './routes/returns.ts';
import { salesRoutes } from './routes/sales.ts';
import { serialRoutes } from './routes/serials.ts';
import { sessionRoutes } from './routes/session.ts';
import { settingsRoutes } from './routes/settings.ts';
import { shiftRoutes } from './routes/shift.ts';
import { staffRoutes } from './routes/staff.ts';
import { stockRoutes } from './routes/stock.ts';
import { syncRoutes } from './routes/sync.ts';

/**
 * All that the till offers to its screens. Of two routes that fit a request, the one of the earlier module answers.
 * An area that brings routes adds them before those of the sync.
 */
export const ROUTE_MODULES: readonly RouteModule[] = [
  outletRoutes,
  sessionRoutes,
  staffRoutes,
  checkoutRoutes,
  salesRoutes,
  draftRoutes,
  returnRoutes,
  approvalRoutes,
  shiftRoutes,
  catalogueRoutes,
  productRoutes,
  stockRoutes,
  serialRoutes,
  printingRoutes,
  printJobRoutes,
  settingsRoutes,
  customerRoutes,
  loyaltyRoutes,
  promotionRoutes,
  ownerCodeRoutes,
  reportRoutes,
  auditRoutes,
  backupRoutes,
  syncRoutes,
];
