import type { ImportRecord } from '../api/records/office.ts';
import { currencyUnitMark } from '../format/locale.ts';
import { formatDecimal, formatQuantity } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { salesPeriodText } from './import-kinds.ts';

export type ReportFigure = [label: string, value: string | number, tone?: 'ok' | 'bad' | 'warn' | undefined];

/** What a file holds, in a few numbers. */
export function reportFigures(report: ImportRecord): ReportFigure[] {
  const { rows, valid, errors } = report.totals;
  return [
    [translate('Lignes lues'), rows],
    [translate('Lignes valides'), valid, 'ok'],
    [translate('Lignes en erreur'), errors, errors > 0 ? 'bad' : undefined],
    ...figuresOfKind(report.totals),
  ];
}

function figuresOfKind(totals: ImportRecord['totals']): ReportFigure[] {
  if ('openingDebt' in totals) {
    return [
      [translate('Dû par les clients'), amount(totals.openingDebt)],
      [translate('Avoirs des clients'), amount(totals.openingCredit)],
      [translate('Solde net repris'), amount(totals.net)],
      ...warning(translate('Téléphones non importés (sans consentement)'), totals.phonesSkipped),
    ];
  }
  if ('openingPayable' in totals) return [[translate('Dû aux fournisseurs'), amount(totals.openingPayable)]];
  if ('tickets' in totals) {
    return [
      [translate('Tickets'), totals.tickets],
      [translate('Total TTC'), amount(totals.totalTtc)],
      [translate('Total HT'), amount(totals.totalHt)],
      [translate('TVA'), amount(totals.totalTax)],
      [translate('Période'), salesPeriodText(totals)],
      ...warning(translate('Lignes hors catalogue (gardées sous leur nom)'), totals.unmatchedProducts),
      ...warning(translate('Jours déjà importés (risque de ventes en double)'), totals.repeatedDays),
    ];
  }
  return [
    [translate('Produits'), totals.products],
    ...Object.entries(totals.quantityByUnit).map(
      ([unit, quantity]): ReportFigure => [
        translate('Quantité ({unit})', { unit }),
        formatQuantity(quantity),
      ],
    ),
    [translate('Valeur au coût'), amount(totals.valueAtCost)],
    ...warning(translate('Lignes sans coût'), totals.rowsWithoutCost),
  ];
}

function amount(value: string): string {
  return `${formatDecimal(value)} ${currencyUnitMark()}`;
}

function warning(label: string, count = 0): ReportFigure[] {
  return count > 0 ? [[label, count, 'warn']] : [];
}
