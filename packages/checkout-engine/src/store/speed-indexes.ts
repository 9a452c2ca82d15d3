import type { Connection } from './db.ts';
import { unlessDiskFull } from './transaction.ts';

/** The events that tell the cloud about a customer. A query with this very condition finds them by the index below. */
export const TELLS_OF_CUSTOMER = "event_type IN ('customer.upserted', 'customer.ledger_entry')";

/** A product's own barcode. Earlier versions stored it as the cloud sent it, blanks included. */
export const MAIN_BARCODE = 'trim(barcode, char(9, 10, 13, 32, 160))';

/** When a promotion ends, or far in the future. A query with this very text finds those that run by the index below. */
export const PROMOTION_END = "coalesce(ends_at, '9999')";

/** The movements from which the age of stock is counted. The same holds for this condition and those below. */
export const BRINGS_STOCK_IN = "reason IN ('receipt', 'opening', 'transfer_in')";

export const TICKET_UNDELIVERED = `(delivery IN ('pending', 'failed') OR (route = 'screen' AND fallback_at IS NOT NULL
  AND delivery = 'shown' AND delivered_via = 'kds' AND acknowledged_at IS NULL AND print_count = 0))`;

/** When this till heard of a course that was called. */
export const FIRE_HEARD_AT = 'coalesce(heard_at, fired_at)';

/** The retention reviews of a time when other tills sold to the same customers. */
export const REVIEWED_BESIDE_OTHERS =
  "action = 'privacy.retention_review' AND detail ->> 'besideOthers' IS NOT NULL";

export const NAMES_A_CUSTOMER = 'coalesce(customer_id, loyalty_customer_id) IS NOT NULL';

/**
 * Indexes that change no result, only how fast it comes. They carry no schema version: every file gets
 * them when it is opened, and one that lacks them works all the same.
 */
const SPEED_INDEXES = [
  `idx_product_barcode_main ON product (tenant_id, ${MAIN_BARCODE}) WHERE barcode IS NOT NULL`,
  "idx_audit_country_refused ON audit_event (tenant_id) WHERE action = 'settings.country_refused'",
  'idx_product_sku_any_case ON product (tenant_id, sku COLLATE NOCASE)',
  `idx_stock_movement_delivery ON stock_movement (tenant_id, outlet_id, product_id, occurred_at)
    WHERE reason = 'receipt' AND supplier_id IS NOT NULL`,
  // What the shop holds about one customer, when they ask for it or for its removal.
  `idx_outbox_customer ON outbox (aggregate_id) WHERE ${TELLS_OF_CUSTOMER}`,
  'idx_migration_row_result ON migration_row (result_id) WHERE result_id IS NOT NULL',
  // When each customer was last seen, which the daily retention review asks while the till sells.
  'idx_sale_customer_posted ON sale (tenant_id, customer_id, posted_at) WHERE customer_id IS NOT NULL',
  'idx_ledger_customer_time ON customer_ledger_entry (tenant_id, customer_id, occurred_at)',
  'idx_loyalty_customer_time ON loyalty_ledger (tenant_id, customer_id, occurred_at)',
  `idx_sale_price_customer ON sale (tenant_id, price_customer_id, posted_at) WHERE price_customer_id IS NOT NULL`,
  'idx_sales_document_customer ON sales_document (tenant_id, customer_id, issued_at) WHERE customer_id IS NOT NULL',
  `idx_audit_reviewed_beside_others ON audit_event (tenant_id, occurred_at) WHERE ${REVIEWED_BESIDE_OTHERS}`,
  // Promotions that ended stay active for ever, and every basket asks for those that run.
  `idx_promotion_end ON promotion (tenant_id, active, ${PROMOTION_END})`,
  'idx_sale_draft_customer ON sale_draft (customer_id) WHERE customer_id IS NOT NULL',
  // The last credit note may lie behind months of receipts.
  'idx_print_queue_kind ON print_queue (document_kind, status, next_attempt_at)',
  'idx_print_queue_kind_at ON print_queue (document_kind, destination, status, next_attempt_at)',
  // The newest invoices, quotes and delivery notes in one list.
  'idx_sales_document_recent ON sales_document (tenant_id, issued_at)',
  // The lists of café orders.
  'idx_cafe_order_changed ON cafe_order (tenant_id, status, updated_at, created_at)',
  // What the kitchen's alert, the ready board and the notices to customers ask every few seconds.
  `idx_kitchen_ticket_paper_owed ON kitchen_ticket (tenant_id, delivery, delivered_via)
    WHERE fallback_at IS NOT NULL AND acknowledged_at IS NULL AND print_count = 0`,
  `idx_kitchen_ticket_undelivered ON kitchen_ticket (tenant_id, created_at) WHERE ${TICKET_UNDELIVERED}`,
  `idx_kitchen_ticket_on_screen ON kitchen_ticket (tenant_id, created_at)
    WHERE route = 'screen' AND fallback_at IS NULL AND acknowledged_at IS NULL AND delivery <> 'superseded'`,
  'idx_kitchen_ticket_ready ON kitchen_ticket (tenant_id, ready_at) WHERE ready_at IS NOT NULL',
  'idx_cafe_order_recent ON cafe_order (tenant_id, created_at)',
  'idx_cafe_order_handed_over ON cafe_order (tenant_id, handed_over_at) WHERE handed_over_at IS NOT NULL',
  'idx_notification_recipient ON notification_outbox (tenant_id) WHERE recipient IS NOT NULL',
  // Without it, the floor's state would read every check that a table ever had.
  "idx_cafe_order_open_check ON cafe_order (tenant_id, status, table_id) WHERE status = 'open' AND table_id IS NOT NULL",
  // The kitchen's feed, and the recent claims that every order write looks through.
  'idx_course_fire_seq ON restaurant_course_fire (tenant_id, change_seq)',
  `idx_course_fire_time ON restaurant_course_fire (tenant_id, ${FIRE_HEARD_AT})`,
  'idx_course_fire_reminded ON restaurant_course_fire (tenant_id, reminded_at) WHERE reminded_at IS NOT NULL',
  'idx_kds_event_ticket ON kds_event (ticket_id)',
  "idx_audit_course_fired ON audit_event (subject_id) WHERE action = 'restaurant.course_fired'",
  // The pairing code that was issued last, and when a screen's credential was last reported as copied.
  'idx_kds_pairing_issued ON kds_pairing_code (tenant_id, issued_at)',
  "idx_audit_screen_conflict ON audit_event (subject_id, occurred_at) WHERE action = 'kds.credential_conflict'",
  // What each round between the tills of a café asks. A hub keeps every handover.
  "idx_cafe_handover_waiting ON cafe_handover (tenant_id, expires_at) WHERE status = 'pending'",
  'idx_cafe_handover_asked ON cafe_handover (tenant_id, requested_at)',
  // Whether this till gave a dish on the house, which is asked when a check from another till is paid.
  "idx_audit_line_given ON audit_event (detail ->> 'cafeLineId') WHERE action = 'restaurant.line_comped'",
  "idx_audit_order_released ON audit_event (subject_id) WHERE action = 'cafe_order.released'",
  "idx_audit_screen_revoked ON audit_event (subject_id) WHERE action = 'kds.screen_revoked'",
  // The stock that a new ingredient once came with, and the request that created one.
  "idx_stock_movement_opening ON stock_movement (tenant_id, product_id, occurred_at) WHERE reason = 'opening'",
  "idx_audit_ingredient_created ON audit_event (subject_id) WHERE action = 'cafe.ingredient_created'",
  // What reports pick out of years of sales.
  "idx_audit_line_voided ON audit_event (subject_id) WHERE action = 'restaurant.line_voided'",
  `idx_stock_movement_inbound ON stock_movement (tenant_id, outlet_id, product_id, occurred_at) WHERE ${BRINGS_STOCK_IN}`,
  `idx_sale_named_day ON sale (tenant_id, business_date) WHERE ${NAMES_A_CUSTOMER}`,
  "idx_ledger_mobile_money ON customer_ledger_entry (tenant_id, occurred_at) WHERE payment_method = 'mobile_money'",
  'idx_purchase_order_latest ON purchase_order (tenant_id, created_at)',
  // The parts of one purchasing document, and the documents of one supplier.
  'idx_supplier_receipt_order ON supplier_receipt (po_id) WHERE po_id IS NOT NULL',
  'idx_supplier_receipt_supplier ON supplier_receipt (tenant_id, supplier_id, received_at)',
  'idx_supplier_receipt_line ON supplier_receipt_line (receipt_id)',
  'idx_supplier_payment_supplier ON supplier_payment (tenant_id, supplier_id)',
  'idx_supplier_allocation_invoice ON supplier_payment_allocation (invoice_id)',
  'idx_supplier_return_receipt ON supplier_return (receipt_id) WHERE receipt_id IS NOT NULL',
  'idx_supplier_return_line ON supplier_return_line (return_id)',
  // The latest transfers and requests.
  'idx_stock_transfer_latest ON stock_transfer (tenant_id, coalesce(sent_at, created_at))',
  'idx_stock_transfer_request_latest ON stock_transfer_request (tenant_id, requested_at)',
];

const DEFINITION = 'SELECT sql FROM sqlite_master WHERE name = ?';

export function ensureSpeedIndexes(db: Connection): void {
  unlessDiskFull(() => {
    for (const index of SPEED_INDEXES) {
      const name = index.split(' ', 1)[0]!;
      // That of another release may have had other columns or another condition, which no query asks for any more.
      if (db.get<{ sql: string }>(DEFINITION, name)?.sql === `CREATE INDEX ${index}`) continue;
      db.exec(`DROP INDEX IF EXISTS ${name}; CREATE INDEX IF NOT EXISTS ${index}`);
    }
  });
}
