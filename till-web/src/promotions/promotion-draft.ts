import { promotionUses } from '@kavru/domain/promotion-rules';
import type { Promotion } from '../api/records/promotions.ts';
import type { Body } from '../api/routes.ts';
import { decimalForField, decimalToSend } from '../format/money.ts';

export type PromotionDraft = ReturnType<typeof promotionDraft>;

export function promotionDraft(promotion: Promotion | undefined) {
  return {
    name: promotion?.name ?? '',
    kind: (promotion?.kind ?? 'percent_off') as Promotion['kind'],
    targetKind: (promotion?.targetKind ?? 'product') as Promotion['targetKind'],
    targetId: promotion?.targetId ?? '',
    value: decimalForField(promotion?.value),
    buyQty: String(promotion?.buyQty ?? ''),
    getQty: String(promotion?.getQty ?? ''),
    threshold: decimalForField(promotion?.threshold),
    basketKind: (promotion?.basketKind ?? 'percent') as 'percent' | 'amount',
    startsAt: promotion?.startsAt ?? '',
    endsAt: promotion?.endsAt ?? '',
    priority: String(promotion?.priority ?? 0),
    active: promotion?.active ?? true,
    outletIds: promotion?.outletIds ?? null,
  };
}

/** What was typed for another kind stays in the form, and is not sent. */
export function promotionBody(draft: PromotionDraft): Body<'POST /api/promotions'> {
  const { kind, active, outletIds } = draft;
  const targetKind = promotionUses(kind, 'target') ? draft.targetKind : 'all';
  const count = (typed: string) => (typed === '' ? null : Number(decimalToSend(typed)));
  return {
    name: draft.name.trim(),
    kind,
    targetKind,
    targetId: targetKind === 'all' ? null : draft.targetId || null,
    value: decimalToSend(draft.value),
    buyQty: promotionUses(kind, 'buyQty') ? count(draft.buyQty) : null,
    getQty: promotionUses(kind, 'getQty') ? count(draft.getQty) : null,
    threshold: promotionUses(kind, 'threshold') ? decimalToSend(draft.threshold) || null : null,
    basketKind: promotionUses(kind, 'basketKind') ? draft.basketKind : null,
    startsAt: draft.startsAt || null,
    endsAt: draft.endsAt || null,
    priority: count(draft.priority) || 0,
    active,
    outletIds,
  };
}
