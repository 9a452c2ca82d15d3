// How long, how many and how much the till takes. Its forms stop at the same place, so that nobody types what is refused.

// Selling

export const PARKED_LABEL_MAX = 80;
/** The number of a cheque, or the reference of a bank transfer. */
export const TENDER_REFERENCE_MAX = 40;
export const BANK_NAME_MAX = 60;
export const IMEI_REASON_MAX = 200;
/** A shorter number would match too many sales of the other tills. */
export const REMOTE_SEARCH_MIN = 4;

// Catalogue

export const BRAND_MAX = 60;
export const UNIT_LABEL_MAX = 20;
export const QUICK_KEYS_MAX = 48;
export const WARRANTY_MONTHS_MAX = 120;
export const LABEL_COPIES_MAX = 50;

// Money accounts and expenses

/** The name of an account, or of a category of expenses. */
export const BOOK_NAME_MAX = 40;
export const BOOK_TEXT_MAX = 120;
export const PAYEE_MAX = 60;
export const EXPENSE_REFERENCE_MAX = 40;

// Stock between shops

/** Of a transfer, and of a request for one. */
export const TRANSFER_LINES_MAX = 500;

// Invoices, quotes and delivery notes

export const BUYER_TEXT_MAX = { name: 120, address: 200, phone: 30, taxId: 20, rc: 40 } as const;
export const SELLER_TEXT_MAX = {
  legalName: 120,
  rc: 40,
  patente: 40,
  cnss: 40,
  capital: 40,
  bankDetails: 120,
  footer: 500,
} as const;
export const DOCUMENT_NOTE_MAX = 500;
export const DOCUMENT_VOID_REASON_MAX = 300;

// Café and kitchen

export const ORDER_LABEL_MAX = 40;
export const ORDER_REASON_MAX = 500;
export const KITCHEN_NOTE_MAX = 140;
export const ALLERGEN_MAX = 300;
/** More of one option than this is a slip of the finger, whatever the menu allows. */
export const OPTION_QUANTITY_MAX = 9;
export const STATION_LABEL_MAX = 24;
/** The name of a paired screen, tablet or till. */
export const SCREEN_LABEL_MAX = 24;
/** Tickets that a screen reports as seen in one request. */
export const SEEN_TICKETS_MAX = 100;
export const SCREEN_SETTING_BOUNDS = {
  port: { min: 1024, max: 65_535 },
  ackTimeoutS: { min: 30, max: 900 },
  readyDisplayMin: { min: 2, max: 30 },
} as const;
/** How long an undelivered kitchen ticket may still be sent by itself. */
export const AUTO_SEND_MINUTES = { min: 2, max: 120 } as const;

// Recipes

export const RECIPE_LINES_MAX = 30;
export const RECIPE_NOTE_MAX = 200;
/** What options do to one product's recipe, all together. */
export const RECIPE_EFFECTS_MAX = 60;
/** What one option does by default. */
export const OPTION_EFFECTS_MAX = 10;
export const PACKS_MAX = 8;
export const PACK_LABEL_MAX = 40;
export const SHELF_LIFE_DAYS_MAX = 90;
export const COUNT_LINES_MAX = 200;

// Personal data

export const INACTIVE_YEARS_MAX = 30;
export const EVIDENCE_YEARS_MIN = 10;
/** What is typed to confirm an erasure, the same in every language. */
export const ANONYMISE_WORD = 'ANONYMISER';
