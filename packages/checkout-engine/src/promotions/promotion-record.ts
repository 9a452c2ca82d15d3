import {
  isPromotionLiveAt,
  type PromotionDefinition,
  parsePromotionOutlets,
  promotionAppliesAtOutlet,
} from '@kavru/domain/promotion-rules';
import { localDateTimeIn } from '@kavru/domain/time/local-time';
import { getLocaleSettings } from '../locale/settings.ts';
import type { Db } from '../store/db.ts';
import { PROMOTION_END } from '../store/speed-indexes.ts';

/** A promotion of this till, or one that the owner manages centrally for every till. */
export interface Promotion extends PromotionDefinition {
  promotionId: string;
  tenantId: string;
  origin: 'local' | 'central';
  /** Null on a local promotion, like the status. */
  centralVersion: number | null;
  centralStatus: 'active' | 'archived' | 'withdrawn' | null;
  /** A central promotion has the cloud's, so that every till breaks a tie the same way. */
  createdAt: string;
  updatedAt: string;
}

export interface PromotionRow {
  promotion_id: string;
  tenant_id: string;
  name: string;
  kind: Promotion['kind'];
  target_kind: Promotion['targetKind'];
  target_id: string | null;
  value: string;
  buy_qty: number | null;
  get_qty: number | null;
  threshold: string | null;
  basket_kind: Promotion['basketKind'];
  starts_at: string | null;
  ends_at: string | null;
  priority: number;
  active: number;
  outlet_ids: string | null;
  origin: string;
  central_version: number | null;
  central_status: Promotion['centralStatus'];
  created_at: string;
  updated_at: string;
}

export function hydratePromotion(row: PromotionRow): Promotion {
  return {
    promotionId: row.promotion_id,
    tenantId: row.tenant_id,
    name: row.name,
    kind: row.kind,
    targetKind: row.target_kind,
    targetId: row.target_id,
    value: row.value,
    buyQty: row.buy_qty,
    getQty: row.get_qty,
    threshold: row.threshold,
    basketKind: row.basket_kind,
    startsAt: row.starts_at,
    endsAt: row.ends_at,
    priority: row.priority,
    active: row.active === 1,
    outletIds: parsePromotionOutlets(row.outlet_ids),
    origin: row.origin === 'central' ? 'central' : 'local',
    centralVersion: row.central_version,
    centralStatus: row.central_status,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
  };
}

const NOT_ENDED = `SELECT * FROM promotion
  WHERE tenant_id = ? AND active = 1 AND ${PROMOTION_END} > ?`;

/** The promotions that run at an instant, by the clock on the shop's wall, in one outlet. */
export function livePromotions(db: Db, tenantId: string, at: number, outletId: string | null): Promotion[] {
  const localNow = localDateTimeIn(getLocaleSettings(db, tenantId).timeZone, at);
  return db
    .all<PromotionRow>(NOT_ENDED, tenantId, localNow)
    .map(hydratePromotion)
    .filter(
      (promotion) => isPromotionLiveAt(promotion, localNow) && promotionAppliesAtOutlet(promotion, outletId),
    );
}

const PROMOTION_NAME = 'SELECT name FROM promotion WHERE promotion_id = ?';

/** For a price that was fixed without the promotion's name. */
export function promotionNameOf(db: Db, promotionId: string): string {
  return db.get<{ name: string }>(PROMOTION_NAME, promotionId)?.name || promotionId;
}
