import { approvalRoutes } from './approvals/approval-routes.ts';
import { backupRoutes } from './backups/backup-routes.ts';
import { cafeMenuRoutes } from './cafe-menu/menu-routes.ts';
import { cafeOrderRoutes } from './cafe-orders/order-routes.ts';
import { cloudMenuRoutes } from './cafe-setup/cloud-menu-routes.ts';
import { menuFileRoutes } from './cafe-setup/menu-file-routes.ts';
import { cafeSetupRoutes } from './cafe-setup/setup-routes.ts';
import { cafeTillRoutes } from './cafe-tills/cafe-till-routes.ts';
import { catalogueRoutes } from './catalogue/catalogue-routes.ts';
import { codeRoutes } from './catalogue/code-routes.ts';
import { familyRoutes } from './catalogue/family-routes.ts';
import { productRoutes } from './catalogue/product-routes.ts';
import { checkoutRoutes } from './checkout/checkout-routes.ts';
import { customerDisplayRoutes } from './customer-display/display-routes.ts';
import { customerRoutes } from './customers/customer-routes.ts';
import { diagnosticRoutes } from './diagnostics/diagnostic-routes.ts';
import { documentRoutes } from './documents/document-routes.ts';
import { expenseRoutes } from './expenses/expense-routes.ts';
import { exportRoutes } from './exports/export-routes.ts';
import { firstDayRoutes, onboardingRoutes } from './first-day/first-day-routes.ts';
import type { RouteModule } from './http/route.ts';
import { migrationRoutes, salesImportRoutes } from './imports/import-routes.ts';
import { kitchenCounterRoutes } from './kitchen/counter-routes.ts';
import { kitchenSettingsRoutes } from './kitchen/settings-routes.ts';
import { kitchenTicketRoutes } from './kitchen/ticket-routes.ts';
import { localeRoutes } from './locale/locale-routes.ts';
import { loyaltyRoutes } from './loyalty/loyalty-routes.ts';
import { moneyAccountRoutes } from './money-accounts/account-routes.ts';
import { printJobRoutes } from './print-routes/print-job-routes.ts';
import { printerSettingsRoutes } from './print-routes/printer-settings-routes.ts';
import { printingRoutes } from './print-routes/printing-routes.ts';
import { privacyRoutes } from './privacy/privacy-routes.ts';
import { promotionRoutes } from './promotions/promotion-routes.ts';
import { purchasingRoutes } from './purchasing/purchasing-routes.ts';
import { ingredientStockRoutes } from './recipes/ingredient-stock-routes.ts';
import { recipeRoutes } from './recipes/recipe-routes.ts';
import { auditRoutes } from './reports/audit-routes.ts';
import { cafeReportRoutes } from './reports/cafe/cafe-report-routes.ts';
import { marginRoutes } from './reports/margin-routes.ts';
import { reportRoutes } from './reports/report-routes.ts';
import { restaurantReportRoutes } from './reports/restaurant/restaurant-report-routes.ts';
import { checkRoutes } from './restaurant/check-routes.ts';
import { floorRoutes } from './restaurant/floor-routes.ts';
import { returnRoutes } from './returns/return-routes.ts';
import { draftRoutes } from './sales/draft-routes.ts';
import { salesRoutes } from './sales/sale-routes.ts';
import { tipRoutes } from './sales/tip-routes.ts';
import { serialRoutes } from './serials/serial-routes.ts';
import { outletRoutes } from './shared-tills/outlet-routes.ts';
import { shiftRoutes } from './shifts/shift-routes.ts';
import { kitchenScreenRoutes } from './shop-network/screen-routes.ts';
import { ownerCodeRoutes } from './staff/owner-code-routes.ts';
import { sessionRoutes } from './staff/session-routes.ts';
import { staffRoutes } from './staff/staff-routes.ts';
import { labelRoutes } from './stock/label-routes.ts';
import { lotRoutes } from './stock/lot-routes.ts';
import { replenishmentRoutes } from './stock/replenishment-routes.ts';
import { stockRoutes } from './stock/stock-routes.ts';
import { syncRoutes } from './sync/sync-routes.ts';
import { transferRoutes } from './transfers/transfer-routes.ts';

/**
 * All that the till offers to its screens. An area that brings routes adds its module here, and the browser knows them.
 * Of two routes that fit a request, the one of the earlier module answers.
 */
export const ROUTE_MODULES = [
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
  codeRoutes,
  productRoutes,
  stockRoutes,
  serialRoutes,
  purchasingRoutes,
  transferRoutes,
  printingRoutes,
  printJobRoutes,
  printerSettingsRoutes,
  kitchenTicketRoutes,
  kitchenCounterRoutes,
  kitchenSettingsRoutes,
  localeRoutes,
  tipRoutes,
  customerRoutes,
  loyaltyRoutes,
  promotionRoutes,
  cafeSetupRoutes,
  cafeMenuRoutes,
  menuFileRoutes,
  cloudMenuRoutes,
  floorRoutes,
  checkRoutes,
  recipeRoutes,
  ingredientStockRoutes,
  kitchenScreenRoutes,
  customerDisplayRoutes,
  ownerCodeRoutes,
  documentRoutes,
  moneyAccountRoutes,
  expenseRoutes,
  reportRoutes,
  marginRoutes,
  cafeReportRoutes,
  restaurantReportRoutes,
  migrationRoutes,
  salesImportRoutes,
  auditRoutes,
  backupRoutes,
  syncRoutes,
  cafeOrderRoutes,
  cafeTillRoutes,
  lotRoutes,
  replenishmentRoutes,
  labelRoutes,
  familyRoutes,
  privacyRoutes,
  exportRoutes,
  diagnosticRoutes,
  firstDayRoutes,
  onboardingRoutes,
] as const satisfies readonly RouteModule[];
