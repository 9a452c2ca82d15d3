import { isSameOutlet } from '@kavru/domain/outlet-ids';
import type { PromotionKind } from '@kavru/domain/promotion-rules';
import type { Promotion, PromotionOutlets } from '../api/records/promotions.ts';
import { currencyUnit } from '../format/locale.ts';
import { formatDecimal } from '../format/money.ts';
import { shortId } from '../format/short-id.ts';
import { markTranslatable, translate } from '../language/translate.ts';

export const PROMOTION_KIND_LABELS: Record<PromotionKind, string> = markTranslatable({
  percent_off: 'Pourcentage de réduction',
  amount_off: 'Montant de réduction par unité',
  fixed_price: 'Prix promotionnel',
  multi_buy: 'Lot (N pour X)',
  buy_get: 'N achetés, M offerts ou réduits',
  basket_threshold: 'Remise sur le ticket dès un montant',
});

type Rule = Pick<Promotion, 'kind' | 'value' | 'buyQty' | 'getQty' | 'threshold' | 'basketKind'>;

/** Whether a promotion's value is a percentage; otherwise it is an amount. */
export function takesPercent({ kind, basketKind }: Pick<Rule, 'kind' | 'basketKind'>): boolean {
  return kind === 'basket_threshold' ? basketKind !== 'amount' : kind === 'percent_off' || kind === 'buy_get';
}

export function promotionRuleText(rule: Rule): string {
  const values = {
    v: takesPercent(rule) ? rule.value : formatDecimal(rule.value),
    n: rule.buyQty ?? 0,
    m: rule.getQty ?? 0,
    th: formatDecimal(rule.threshold),
    currency: currencyUnit(),
  };
  switch (rule.kind) {
    case 'percent_off':
      return translate('−{v} %', values);
    case 'amount_off':
      return translate('−{v} {currency} par unité', values);
    case 'fixed_price':
      return translate("{v} {currency} l'unité", values);
    case 'multi_buy':
      return translate('{n} pour {v} {currency}', values);
    case 'buy_get':
      return rule.value === '100'
        ? translate('{n} achetés, {m} offert(s)', values)
        : translate('{n} achetés, {m} à −{v} %', values);
    case 'basket_threshold':
      return takesPercent(rule)
        ? translate('Dès {th} {currency} : −{v} %', values)
        : translate('Dès {th} {currency} : −{v} {currency}', values);
  }
}

export const formatPromotionTime = (local: string | null) => local?.replace('T', ' ') ?? '—';

export function outletLabel({ currentOutletId, outlets }: PromotionOutlets, outletId: string): string {
  const name = outlets.find((outlet) => isSameOutlet(outletId, outlet.outletId))?.name;
  if (!isSameOutlet(outletId, currentOutletId))
    return name || translate('Magasin {id}', { id: shortId(outletId) });
  return name ? translate('{name} (ce magasin)', { name }) : translate('Ce magasin');
}
