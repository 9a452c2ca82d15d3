import type { Connection } from '../db.ts';
import { ALL_TABLES } from '../schema/all-tables.ts';
import {
  columnsIn,
  createIndexSql,
  createTableSql,
  createTriggerSql,
  firstVersion,
  remadeIn,
  type Step,
  type Table,
} from '../schema/table.ts';
import { BASELINE_VERSION, baseline } from './baseline.ts';
import { addMissingColumns, remakeTable, widenValues } from './table-changes.ts';

export interface Migration {
  version: number;
  /** One line for the message of a failure. */
  name: string;
  up(db: Connection): void;
  /** Tables that refer to one that this version replaces: it runs without foreign keys, and these are checked. */
  referredBy?: readonly string[];
}

/**
 * What each version brought. The changes themselves stand with the tables, under the same numbers.
 * The list only grows at its end: tills in the shops have run what stands here.
 */
const VERSIONS: readonly (readonly [version: number, name: string])[] = [
  [BASELINE_VERSION, 'first numbered schema'],
  [18, 'authenticator codes are used once'],
  [19, 'coded return reasons and exchanges'],
  [20, 'numbers on receipts and credit notes, consent to returns'],
  [21, 'catalogue in step with the cloud'],
  [23, 'parked baskets and a print queue that survives restarts'],
  [24, 'categories, more barcodes, quick keys and scale labels'],
  [26, 'customers and credit already sent to the cloud'],
  [27, 'time zone and currency of the shop'],
  [28, 'consent, anonymised customers and data retention'],
  [29, 'purchasing and the average cost of stock'],
  [30, 'lots with expiry, variants, replenishment and shelf labels'],
  [31, 'promotions and loyalty points'],
  [32, 'running stock totals, faster look-ups and data import'],
  [33, 'several tills in one shop'],
  [34, 'prices and assortment of the outlet, central purchase orders'],
  [35, 'stock transfers between outlets'],
  [36, 'audit rows linked by hashes'],
  [37, 'transfers that arrive in parts'],
  [38, 'scheduled prices, promotions for some outlets'],
  [39, 'promotions managed in the cloud'],
  [40, 'stock requests between outlets'],
  [41, 'time zone of the outlet'],
  [42, 'approval of stock requests'],
  [43, 'stock requests filled in parts'],
  [44, 'café menu, orders and kitchen tickets'],
  [45, 'print jobs for any printer and document'],
  [47, 'kitchen screens'],
  [48, 'faster café reports'],
  [49, 'recipes and ingredient stock'],
  [50, 'tickets confirmed at the till, messages to customers'],
  [51, 'items added to a paid café order'],
  [52, 'options taken several times, with a station of their own'],
  [53, 'several café tills around a hub'],
  [54, 'café facts for the cloud'],
  [55, 'tips, and VAT by order mode'],
  [56, 'ingredients made in house'],
  [57, 'named kitchen stations'],
  [58, 'encryption on the shop network'],
  [59, 'café menu maintained in the cloud'],
  [60, 'signing key of the device'],
  [61, 'table service'],
  [62, 'product images'],
  [63, 'payment by cheque and bank transfer'],
  [64, 'invoices, quotes and delivery notes'],
  [65, 'brands, unit labels and subcategories'],
  [66, 'customer display'],
  [67, 'expenses and money accounts'],
  [68, 'imported sales history'],
  [69, 'payment with loyalty points'],
  [70, 'prices for customer groups'],
  [71, 'serial numbers and warranty'],
  [72, 'serial settings edited on the till'],
  [73, 'custom staff roles'],
  [74, 'consent to IMEI overrides and large point payments'],
  [75, 'warehouses and bins'],
  [76, 'country of the shop'],
  [77, 'payment by mobile money'],
  [78, 'time window for failed sign-ins'],
  [79, 'mark on documents of a demonstration country'],
  [80, 'state of sales and documents with the tax authority'],
  [81, 'parked baskets that are to go'],
  [82, 'parked baskets of a table'],
  [83, 'bills that guests have begun to pay'],
  [84, 'what is still to be settled with other tills, and when a kitchen ticket was first ready'],
  [85, 'what a till knows of courses that were called at another one'],
  [86, 'how often a course was called for again'],
];

export const MIGRATIONS: readonly Migration[] = VERSIONS.map(([version, name]) => {
  const referredBy = ALL_TABLES.flatMap((table) => remadeIn(table, version)?.referencedBy ?? []);
  return {
    version,
    name,
    up: version === BASELINE_VERSION ? baseline : (db) => upgrade(db, version),
    ...(referredBy.length > 0 && { referredBy }),
  };
});

export const SCHEMA_VERSION = MIGRATIONS.at(-1)!.version;

/** First what replaces tables, then what adds to them, and the rows once everything they need is there. */
function upgrade(db: Connection, version: number): void {
  for (const table of ALL_TABLES) reshape(db, table, version);
  for (const table of ALL_TABLES) extend(db, table, version);
  for (const table of ALL_TABLES) {
    for (const index of table.indexes[version] ?? []) db.exec(createIndexSql(index));
  }
  for (const table of ALL_TABLES) {
    for (const trigger of table.triggers[version] ?? []) db.exec(createTriggerSql(trigger));
  }
  for (const table of ALL_TABLES) runStep(db, table.dataSteps[version]);
}

function reshape(db: Connection, table: Table, version: number): void {
  for (const [column, values] of Object.entries(table.newValues[version] ?? {})) {
    widenValues(db, version, table.name, column, values);
  }
  runStep(db, table.rebuilds[version]);
  const remade = remadeIn(table, version);
  if (remade) remakeTable(db, version, table.name, remade);
}

function extend(db: Connection, table: Table, version: number): void {
  const columns = columnsIn(table, version);
  if (columns === undefined) return;
  if (version === firstVersion(table)) db.exec(createTableSql(table.name, columns));
  else addMissingColumns(db, table.name, columns);
}

function runStep(db: Connection, step: Step | undefined): void {
  if (typeof step === 'string') db.exec(step);
  else step?.(db);
}
