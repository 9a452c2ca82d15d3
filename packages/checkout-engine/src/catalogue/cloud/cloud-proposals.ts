import { listLimit } from '../../input-rules.ts';
import type { Db } from '../../store/db.ts';
import { listTaxCategories, type TaxCategory } from '../tax-categories.ts';
import { type HeldProduct, locallyChangedProducts, type ProductState } from './cloud-product-state.ts';

// The cloud owns the catalogue. What is changed on the till holds here at once, and is proposed to the cloud.

export interface CatalogueProposal {
  productId: string;
  /** The local revision that is proposed; the cloud's ruling counts for this one only. */
  rev: number;
  /** The cloud's version that the change started from, 0 for a product it has never confirmed. */
  baseVersion: number;
  product: ProposedProduct;
}

/** The serial settings are left out unless they were changed here, so that the cloud keeps its own. */
type ProposedProduct = Omit<ProductState, 'serialTracking' | 'warrantyMonths'> &
  Partial<Pick<ProductState, 'serialTracking' | 'warrantyMonths'>>;

export interface CatalogueProposals {
  proposals: CatalogueProposal[];
  /** All of the till's, so that the cloud knows the names that the products use. */
  taxCategories: TaxCategory[];
}

const DEFAULT_PROPOSALS = 200;
const MAX_PROPOSALS = 500;

export function listCatalogueProposals(db: Db, tenantId: string, limit?: number): CatalogueProposals {
  const count = listLimit(limit, DEFAULT_PROPOSALS, MAX_PROPOSALS);
  return {
    proposals: locallyChangedProducts(db, tenantId, count).map(toProposal),
    taxCategories: listTaxCategories(db, tenantId),
  };
}

function toProposal(held: HeldProduct): CatalogueProposal {
  const { serialTracking, warrantyMonths, ...product } = held.state;
  return {
    productId: held.productId,
    rev: held.rev,
    baseVersion: held.cloudVersion ?? 0,
    product: held.hasLocalSerialSettings ? { ...product, serialTracking, warrantyMonths } : product,
  };
}

const RECORD_RULING = `UPDATE product SET
    catalogue_synced_rev = MAX(catalogue_synced_rev, @sentRev),
    cloud_version = COALESCE(@cloudVersion, cloud_version),
    serial_settings_local = CASE WHEN catalogue_rev > @sentRev THEN serial_settings_local ELSE 0 END
  WHERE product_id = @productId`;

/**
 * The cloud accepted the revision that was sent, with its new version, or refused it for good, with null. A refused
 * change stays on this till until the cloud sends a newer state; a change made since then is still to be proposed.
 */
export function acknowledgeCatalogueProposal(
  db: Db,
  productId: string,
  sentRev: number,
  cloudVersion: number | null,
): void {
  db.run(RECORD_RULING, { productId, sentRev, cloudVersion });
}
