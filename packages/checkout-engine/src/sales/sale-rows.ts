import { newJournalId } from '@kavru/domain/ids-and-hashes';
import { normaliseMobileMoneyReference } from '@kavru/domain/mobile-money-statement';
import type { TenderRequest } from '../basket/requests.ts';
import type { Redemption } from '../loyalty/redemption.ts';
import type { PricedLine } from '../pricing/priced-line.ts';
import type { Db } from '../store/db.ts';
import type { SaleRow } from './sale-record.ts';

// The rows of a sale, written inside its transaction and never changed afterwards.

/** The points come with their own entry in the customer's ledger, the fiscal answer comes last. */
export type NewSaleRow = Omit<SaleRow, 'loyaltyCustomerId' | 'loyaltyPoints' | 'fiscalJson'>;

const INSERT_SALE = `INSERT INTO sale
  (sale_id, checkout_id, tenant_id, entity_id, outlet_id, register_id, device_id, device_epoch, staff_id,
   business_date, posted_at, calculation_version, subtotal, tax_total, total, cash_tendered, change_given,
   receivable_amount, customer_id, basket_discount_kind, basket_discount_value, basket_discount_reason,
   basket_discount_total, receipt_number, currency, utc_offset_minutes, promotion_basket_id, promotion_basket_name,
   promotion_basket_total, cafe_order_id, order_number, order_mode, order_business_date, order_ref,
   order_register_id, table_id, table_label, covers, server_staff_id, price_group_id, price_group_name,
   price_customer_id)
  VALUES
  (@saleId, @checkoutId, @tenantId, @legalEntityId, @outletId, @registerId, @deviceId, @deviceEpoch, @staffId,
   @businessDate, @postedAt, @calculationVersion, @subtotal, @taxTotal, @total, @cashTendered, @changeGiven,
   @receivableAmount, @customerId, @discountKind, @discountValue, @discountReason,
   @discountTotal, @receiptNumber, @currency, @utcOffsetMinutes, @promotionId, @promotionName,
   @promotionTotal, @cafeOrderId, @orderNumber, @orderMode, @orderBusinessDate, @orderRef,
   @orderRegisterId, @tableId, @tableLabel, @covers, @serverStaffId, @priceGroupId, @priceGroupName,
   @priceCustomerId)`;

export function insertSale(db: Db, row: NewSaleRow): void {
  db.run(INSERT_SALE, { ...row });
}

const INSERT_LINE = `INSERT INTO sale_line
  (line_id, sale_id, product_id, quantity, unit_price, line_subtotal, tax_category_id, tax_rate_percent, tax_amount,
   line_total, override_reason, sold_cartons, sold_units, discount_amount, discount_reason, basket_discount_share,
   label_price, promotion_id, promotion_name, promotion_discount, promotion_basket_share, list_unit_price,
   group_price_kind, cafe_line_id, name_fr, name_ar, base_unit_price, modifiers_json, kitchen_note, combo_json,
   combo_share)
  VALUES
  (@lineId, @saleId, @productId, @quantity, @unitPrice, @lineSubtotal, @taxCategoryId, @taxRatePercent, @taxAmount,
   @lineTotal, @overrideReason, @soldCartons, @soldUnits, @discountAmount, @discountReason, @basketDiscountShare,
   @labelPrice, @promotionId, @promotionName, @promotionDiscount, @promotionBasketShare, @listUnitPrice,
   @groupPriceKind, @cafeLineId, @nameFr, @nameAr, @baseUnitPrice, @modifiersJson, @kitchenNote, @comboJson,
   @comboShare)`;

/** Gives the new line's id. */
export function insertSaleLine(db: Db, saleId: string, line: PricedLine): string {
  const { cartonBreakdown, modifiers, combo, ...priced } = line;
  const lineId = newJournalId();
  db.run(INSERT_LINE, {
    ...priced,
    lineId,
    saleId,
    soldCartons: cartonBreakdown?.cartons ?? null,
    soldUnits: cartonBreakdown?.units ?? null,
    listUnitPrice: line.listUnitPrice ?? null,
    groupPriceKind: line.groupPriceKind ?? null,
    cafeLineId: line.cafeLineId ?? null,
    nameFr: line.nameFr ?? null,
    nameAr: line.nameAr ?? null,
    baseUnitPrice: line.baseUnitPrice ?? null,
    modifiersJson: modifiers ? JSON.stringify(modifiers) : null,
    kitchenNote: line.kitchenNote ?? null,
    comboJson: combo ? JSON.stringify(combo) : null,
    comboShare: line.comboShare ?? null,
  });
  return lineId;
}

const INSERT_TENDER = `INSERT INTO tender
  (tender_id, sale_id, method, amount, reference, bank_name, due_date, provider, points, customer_id)
  VALUES (@tenderId, @saleId, @method, @amount, @reference, @bank, @dueDate, @provider, @points, @customerId)`;

/** `redemption` is that of the sale: only its points tender takes it. */
export function insertTender(
  db: Db,
  saleId: string,
  tender: TenderRequest,
  redemption: Redemption | null,
): void {
  const { method, amount } = tender;
  const pointsPaid = method === 'loyalty' ? redemption : null;
  db.run(INSERT_TENDER, {
    tenderId: newJournalId(),
    saleId,
    method,
    amount,
    reference: storedReference(tender),
    bank: tender.bank ?? null,
    dueDate: tender.dueDate ?? null,
    provider: tender.provider ?? null,
    points: pointsPaid?.points ?? null,
    customerId: pointsPaid?.customerId ?? null,
  });
}

function storedReference({ method, reference }: TenderRequest): string | null {
  if (method === 'loyalty') return null;
  return method === 'mobile_money' ? normaliseMobileMoneyReference(reference) : (reference ?? null);
}

const INSERT_PRINT_JOB = `INSERT INTO print_job (print_job_id, sale_id, document_kind, status, is_duplicate, created_at)
  VALUES (?, ?, 'receipt', 'queued', 0, ?)`;

/** Says that the customer is owed a receipt. The till asks for the printing itself. */
export function insertReceiptOwed(db: Db, saleId: string, at: string): void {
  db.run(INSERT_PRINT_JOB, newJournalId(), saleId, at);
}
