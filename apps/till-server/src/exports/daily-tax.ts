import { type ShopDay, tradingDays } from '@kavru/checkout-engine/reports/active-days';
import { figureOf, tallyIn } from '@kavru/checkout-engine/reports/stored-figures';
import { moneyScaleIn } from '@kavru/checkout-engine/store/money-scale';
import type { Fixed } from '@kavru/decimal/fixed';
import { compareCodes } from '@kavru/domain/text-order';
import { type ExportSource, type ExportTable, listedTable } from './export-source.ts';

interface Taxed {
  lines: number;
  base: Fixed;
  tax: Fixed;
}

interface RateOfDay {
  date: string;
  rate: string;
  sold: Taxed;
  refunded: Taxed;
}

interface TaxedLine {
  side: 'sold' | 'refunded';
  rate: string;
  base: string | null;
  tax: string | null;
}

/** A refund counts on its own day, at the rate at which the line was sold. */
const LINES_OF_DAY = `SELECT 'sold' AS side, l.tax_rate_percent AS rate, l.line_subtotal AS base, l.tax_amount AS tax
    FROM sale s CROSS JOIN sale_line l ON l.sale_id = s.sale_id
    WHERE s.tenant_id = @tenantId AND s.business_date = @date AND +s.rowid <= @lastSale
  UNION ALL
  SELECT 'refunded', sold.tax_rate_percent, l.line_subtotal, l.tax_amount
    FROM "return" r CROSS JOIN return_line l ON l.return_id = r.return_id
      CROSS JOIN sale_line sold ON sold.line_id = l.original_line_id
    WHERE r.tenant_id = @tenantId AND r.business_date = @date AND +r.rowid <= @lastReturn`;

/** VAT by business day and rate. */
export function dailyTaxTable(source: ExportSource): ExportTable {
  function* days(): Generator<RateOfDay[]> {
    for (const day of tradingDays(source.engine.db, source)) yield ratesOf(source, day);
  }
  return listedTable(days(), {
    date_commerciale: ({ date }) => date,
    taux_tva: ({ rate }) => rate,
    lignes_vendues: ({ sold }) => sold.lines,
    base_ht_ventes: ({ sold }) => sold.base,
    tva_ventes: ({ sold }) => sold.tax,
    base_ht_remboursee: ({ refunded }) => refunded.base,
    tva_remboursee: ({ refunded }) => refunded.tax,
    base_ht_nette: ({ sold, refunded }) => sold.base.sub(refunded.base),
    tva_nette: ({ sold, refunded }) => sold.tax.sub(refunded.tax),
  });
}

function ratesOf({ engine: { db }, lastRows }: ExportSource, day: ShopDay): RateOfDay[] {
  const scale = moneyScaleIn(db, day.tenantId);
  const nothing = (): Taxed => ({ lines: 0, base: figureOf(null, scale), tax: figureOf(null, scale) });
  const rates = new Map<string, RateOfDay>();
  const lines = db.all<TaxedLine>(LINES_OF_DAY, {
    ...day,
    lastSale: lastRows.sale,
    lastReturn: lastRows.return,
  });
  for (const { side, rate, base, tax } of lines) {
    const sums = tallyIn(rates, rate, () => ({ date: day.date, rate, sold: nothing(), refunded: nothing() }))[
      side
    ];
    sums.lines += 1;
    sums.base = sums.base.add(figureOf(base, scale));
    sums.tax = sums.tax.add(figureOf(tax, scale));
  }
  return [...rates.values()].sort((a, b) => compareCodes(a.rate, b.rate));
}
