import type { CafeOrder } from '../api/records/cafe.ts';
import { tableName } from './service-texts.ts';

/** Whom an order is for: a guest's name, or a table, whose bare number would be taken for the order's. */
export function orderName({ label, tableId }: Pick<CafeOrder, 'label' | 'tableId'>): string {
  return label && tableId ? tableName({ label }) : (label ?? '');
}
