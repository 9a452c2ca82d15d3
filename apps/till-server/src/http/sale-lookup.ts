import type { Return } from '@kavru/checkout-engine/returns/return-record';
import type { Sale } from '@kavru/checkout-engine/sales/sale-types';
import { HttpError } from './http-error.ts';
import type { Till } from './route-context.ts';

/** A sale of this till, or the copy of another till's sale that was fetched for a return. */
export function saleOr404({ engine, config }: Pick<Till, 'engine' | 'config'>, saleId: string): Sale {
  const { tenantId } = config;
  const sale = engine.getSaleById(tenantId, saleId) ?? engine.getCrossTillSale(tenantId, saleId);
  if (!sale) throw new HttpError(404, 'sale_not_found', 'no such sale');
  return sale;
}

export function returnOr404({ engine, config }: Pick<Till, 'engine' | 'config'>, returnId: string): Return {
  const posted = engine.getReturnByReturnId(config.tenantId, returnId);
  if (!posted) throw new HttpError(404, 'return_not_found', 'no such return');
  return posted;
}
