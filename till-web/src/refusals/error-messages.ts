import { CAFE_MESSAGES } from './error-messages/cafe.ts';
import { CATALOGUE_MESSAGES } from './error-messages/catalogue.ts';
import { CUSTOMERS_MESSAGES } from './error-messages/customers.ts';
import { DOCUMENTS_MESSAGES } from './error-messages/documents.ts';
import { EXPENSES_MESSAGES } from './error-messages/expenses.ts';
import { GENERAL_MESSAGES } from './error-messages/general.ts';
import { KITCHEN_MESSAGES } from './error-messages/kitchen.ts';
import { OUTLETS_MESSAGES } from './error-messages/outlets.ts';
import { PRINTING_MESSAGES } from './error-messages/printing.ts';
import { PURCHASING_MESSAGES } from './error-messages/purchasing.ts';
import { RECIPES_MESSAGES } from './error-messages/recipes.ts';
import { RESTAURANT_MESSAGES } from './error-messages/restaurant.ts';
import { RETURNS_MESSAGES } from './error-messages/returns.ts';
import { SALES_MESSAGES } from './error-messages/sales.ts';
import { SHOP_NETWORK_MESSAGES } from './error-messages/shop-network.ts';
import { STAFF_MESSAGES } from './error-messages/staff.ts';
import { STOCK_MESSAGES } from './error-messages/stock.ts';
import { TRANSFERS_MESSAGES } from './error-messages/transfers.ts';

/** Each area words its own refusals. A code stands in one of them only. */
export const MESSAGES_BY_AREA: readonly Readonly<Record<string, string>>[] = [
  CAFE_MESSAGES,
  CATALOGUE_MESSAGES,
  CUSTOMERS_MESSAGES,
  DOCUMENTS_MESSAGES,
  EXPENSES_MESSAGES,
  GENERAL_MESSAGES,
  KITCHEN_MESSAGES,
  OUTLETS_MESSAGES,
  PRINTING_MESSAGES,
  PURCHASING_MESSAGES,
  RECIPES_MESSAGES,
  RESTAURANT_MESSAGES,
  RETURNS_MESSAGES,
  SALES_MESSAGES,
  SHOP_NETWORK_MESSAGES,
  STAFF_MESSAGES,
  STOCK_MESSAGES,
  TRANSFERS_MESSAGES,
];

/** What the till says for each code by which the engine refuses a request. The help lists the same texts. */
export const ERROR_MESSAGES: ReadonlyMap<string, string> = new Map(
  MESSAGES_BY_AREA.flatMap((messages) => Object.entries(messages)),
);
