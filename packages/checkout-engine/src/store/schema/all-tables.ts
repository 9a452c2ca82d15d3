import { tables as auditAndOutbox } from './audit-and-outbox.ts';
import { tables as cafeCloudFacts } from './cafe-cloud-facts.ts';
import { tables as cafeMenu } from './cafe-menu.ts';
import { tables as cafeOrders } from './cafe-orders.ts';
import { tables as catalogue } from './catalogue.ts';
import { tables as customers } from './customers.ts';
import { tables as dataImport } from './data-import.ts';
import { tables as devicesAndLocale } from './devices-and-locale.ts';
import { tables as expenses } from './expenses.ts';
import { tables as kitchenScreens } from './kitchen-screens.ts';
import { tables as lotsAndSerials } from './lots-and-serials.ts';
import { tables as loyaltyAndPromotions } from './loyalty-and-promotions.ts';
import { tables as printQueue } from './print-queue.ts';
import { tables as productImport } from './product-import.ts';
import { tables as purchasing } from './purchasing.ts';
import { tables as recipes } from './recipes.ts';
import { tables as restaurant } from './restaurant.ts';
import { tables as returns } from './returns.ts';
import { tables as sales } from './sales.ts';
import { tables as salesDocuments } from './sales-documents.ts';
import { tables as shiftsAndTips } from './shifts-and-tips.ts';
import { tables as staff } from './staff.ts';
import { tables as stock } from './stock.ts';
import type { Table } from './table.ts';
import { tables as tillDirectory } from './till-directory.ts';
import { tables as transfers } from './transfers.ts';

/** Within a version the tables are changed in this order. */
export const ALL_TABLES: readonly Table[] = [
  ...devicesAndLocale,
  ...staff,
  ...auditAndOutbox,
  ...catalogue,
  ...productImport,
  ...sales,
  ...returns,
  ...shiftsAndTips,
  ...salesDocuments,
  ...stock,
  ...lotsAndSerials,
  ...customers,
  ...loyaltyAndPromotions,
  ...tillDirectory,
  ...purchasing,
  ...transfers,
  ...expenses,
  ...dataImport,
  ...cafeMenu,
  ...cafeOrders,
  ...recipes,
  ...cafeCloudFacts,
  ...kitchenScreens,
  ...restaurant,
  ...printQueue,
];
