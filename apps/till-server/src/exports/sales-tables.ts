import type { TipExportRow } from '@kavru/checkout-engine/sales/tip-summaries';
import { partsOf, type Sliced, sortSliced } from '@kavru/checkout-engine/slices';
import { moneyScaleIn } from '@kavru/checkout-engine/store/money-scale';
import type { CsvValue } from '@kavru/domain/csv';
import { compareCodes } from '@kavru/domain/text-order';
import {
  type DocumentFile,
  daysWithRows,
  documentTable,
  type ExportRow,
  type ExportSource,
  type ExportTable,
  listedTable,
  nameOf,
  withProduct,
} from './export-source.ts';
import { REDUCTIONS, rateOnTop, reductionsWithTax, withTaxOnTop } from './tax-on-top.ts';

const SALE = {
  date_commerciale: 'd.business_date',
  horodatage: 'd.posted_at',
  ticket: 'd.receipt_number',
  vente_id: 'd.sale_id',
  caissier: nameOf('staff', 'd.staff_id'),
  sous_total_ht: 'd.subtotal',
  tva: 'd.tax_total',
  total_ttc: 'd.total',
  especes_recues: 'd.cash_tendered',
  monnaie_rendue: 'd.change_given',
  credit_client: 'd.receivable_amount',
  client: nameOf('customer', 'd.customer_id'),
  paiements: `(SELECT group_concat(method || ':' || amount || coalesce(' (' || nullif(reference, '') || ')', ''), ' | '
    ORDER BY rowid) FROM tender WHERE sale_id = d.sale_id)`,
  // As on the receipt: without tax where that comes on top of the prices.
  remise_ticket: 'd.basket_discount_total',
  motif_remise_ticket: 'd.basket_discount_reason',
};

const TIP_OF_SALE = {
  pourboire: 'tip.amount',
  pourboire_mode: 'tip.method',
  pourboire_annule: `CASE WHEN tip.tip_id IS NULL THEN NULL
    WHEN EXISTS (SELECT 1 FROM sale_tip WHERE sale_id = d.sale_id AND kind = 'reversal' AND rowid <= @lastTip) THEN 'oui'
    ELSE 'non' END`,
};

export function salesTable(source: ExportSource): Sliced<ExportTable> {
  return documentTable(source, {
    table: 'sale',
    columns: source.tipsOn ? { ...SALE, ...TIP_OF_SALE } : SALE,
    joins: source.tipsOn ? "LEFT JOIN sale_tip tip ON tip.sale_id = d.sale_id AND tip.kind = 'tip'" : '',
  });
}

const SALE_LINE = {
  date_commerciale: 'd.business_date',
  ticket: 'd.receipt_number',
  vente_id: 'd.sale_id',
  sku: 'p.sku',
  produit: 'coalesce(l.name_fr, p.name_fr, l.product_id)',
  unite: 'p.unit',
  quantite: 'l.quantity',
  prix_unitaire_ttc: 'l.unit_price',
  remise_ligne: 'l.discount_amount',
  motif_remise: 'l.discount_reason',
  part_remise_ticket: 'l.basket_discount_share',
  motif_prix_modifie: 'l.override_reason',
  base_ht: 'l.line_subtotal',
  taux_tva: 'l.tax_rate_percent',
  tva: 'l.tax_amount',
  total_ttc: 'l.line_total',
  prix_base_ttc: 'l.base_unit_price',
  remise_promotion: 'l.promotion_discount',
  part_promotion_ticket: 'l.promotion_basket_share',
  part_formule: 'l.combo_share',
  options: `iif(json_valid(l.modifiers_json), (SELECT group_concat(
      (value ->> 'nameFr') || iif(value ->> 'quantity' > 1, ' x' || (value ->> 'quantity'), ''), '; ' ORDER BY key)
    FROM json_each(l.modifiers_json)), NULL)`,
};

export function saleLinesTable(source: ExportSource): Sliced<ExportTable> {
  const joins = `CROSS JOIN sale_line l ON l.sale_id = d.sale_id ${withProduct('l.product_id')}`;
  return linesTable(source, { table: 'sale', columns: SALE_LINE, joins }, rateOnTop('l'));
}

/** The lines of documents. `taxOnTop` is the SQL of the rate that a line's prices do not hold. */
function* linesTable(
  source: ExportSource,
  { columns, ...file }: Omit<DocumentFile, 'thenBy'>,
  taxOnTop: string,
): Sliced<ExportTable> {
  const withRate = { ...file, columns: { ...columns, taxOnTop }, thenBy: 'l.rowid' };
  const { parts } = yield* documentTable(source, withRate);
  const scale = moneyScaleIn(source.engine.db, source.tenantId);

  function withTax(row: ExportRow): ExportRow {
    const { taxOnTop: rate, base_ht: subtotal, prix_unitaire_ttc: unitPrice, prix_base_ttc: basePrice } = row;
    if (typeof rate !== 'string') return row;
    const paid = (price: CsvValue) => (typeof price === 'string' ? withTaxOnTop(price, rate, scale) : price);
    const titles = Object.keys(REDUCTIONS);
    const stored = titles.map((title) => (row[title] ?? null) as string | null);
    const reductions = reductionsWithTax(stored, subtotal as string, rate, scale);
    return {
      ...row,
      prix_unitaire_ttc: paid(unitPrice),
      prix_base_ttc: paid(basePrice),
      ...Object.fromEntries(titles.map((title, index) => [title, reductions[index]])),
    };
  }
  function* finished(): Generator<ExportRow[]> {
    for (const part of parts) yield part.map(withTax);
  }
  return { titles: Object.keys(columns), parts: finished() };
}

// What a return refunds is found by its id alone: the copy of another till's sale is kept under another tenant.

const RETURN = {
  date_commerciale: 'd.business_date',
  horodatage: 'd.posted_at',
  avoir: 'd.credit_note_number',
  retour_id: 'd.return_id',
  ticket_origine: '(SELECT receipt_number FROM sale WHERE sale_id = d.original_sale_id)',
  vente_origine_id: 'd.original_sale_id',
  valide_par: nameOf('staff', 'd.staff_id'),
  demande_par: nameOf('staff', 'd.requested_by_staff_id'),
  code_motif: '(SELECT reason_code FROM return_reason WHERE return_id = d.return_id)',
  motif: 'd.reason',
  remboursement_ht: 'd.refund_subtotal',
  remboursement_tva: 'd.refund_tax_total',
  remboursement_ttc: 'd.refund_total',
};

export function returnsTable(source: ExportSource): Sliced<ExportTable> {
  return documentTable(source, { table: 'return', columns: RETURN });
}

const RETURN_LINE = {
  date_commerciale: 'd.business_date',
  avoir: 'd.credit_note_number',
  retour_id: 'd.return_id',
  sku: 'p.sku',
  produit: 'coalesce(p.name_fr, l.product_id)',
  quantite: 'l.quantity',
  prix_unitaire_ttc: 'l.unit_price',
  base_ht: 'l.line_subtotal',
  taux_tva: '(SELECT tax_rate_percent FROM sale_line WHERE line_id = l.original_line_id)',
  tva: 'l.tax_amount',
  total_ttc: 'l.line_total',
};

export function returnLinesTable(source: ExportSource): Sliced<ExportTable> {
  const joins = `CROSS JOIN return_line l ON l.return_id = d.return_id ${withProduct('l.product_id')}`;
  const taxOnTop = `(SELECT ${rateOnTop('sold')} FROM sale_line sold WHERE sold.line_id = l.original_line_id)`;
  return linesTable(source, { table: 'return', columns: RETURN_LINE, joins }, taxOnTop);
}

export function* tipsTable(source: ExportSource): Sliced<ExportTable> {
  const { engine, tenantId, lastRows } = source;
  const tips: TipExportRow[] = [];
  for (const { date } of daysWithRows(source, 'sale_tip')) {
    tips.push(...engine.tipExportRows(tenantId, date, date, lastRows.sale_tip));
    yield;
  }
  const inOrder = yield* sortSliced(tips, (a, b) => compareCodes(a.occurred_at, b.occurred_at));
  const names = new Map(engine.listStaff(tenantId).map((staff) => [staff.staffId, staff.displayName]));
  return listedTable(partsOf(inOrder), {
    date_commerciale: (tip) => tip.business_date,
    horodatage: (tip) => tip.occurred_at,
    ticket: (tip) => tip.receipt_number,
    vente_id: (tip) => tip.sale_id,
    session_id: (tip) => tip.shift_id,
    caissier: (tip) => names.get(tip.staff_id) ?? tip.staff_id,
    mode: (tip) => tip.method,
    montant: (tip) => tip.amount,
    type: (tip) => (tip.kind === 'tip' ? 'pourboire' : 'annulation'),
  });
}
