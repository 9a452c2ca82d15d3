import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext } from '../contexts.ts';
import { applyCentralPromotionsInTx } from './central-promotions.ts';
import {
  type AppliedCatalogue,
  type ApplyCloudCatalogue,
  applyCloudCatalogue,
  type CatalogueSyncState,
  getCatalogueSyncState,
} from './cloud-catalogue.ts';
import {
  acknowledgeCatalogueProposal,
  type CatalogueProposals,
  listCatalogueProposals,
} from './cloud-proposals.ts';
import { type PostProductImport, postProductImport } from './import-posting.ts';
import { type ImportPreview, type PreviewProductImport, previewProductImport } from './import-preview.ts';

/** The part of the catalogue that comes from outside: from the cloud and from files. */
export const catalogueSyncMethods = {
  applyCloudCatalogue(this: CheckoutEngine, params: ApplyCloudCatalogue): AppliedCatalogue {
    return applyCloudCatalogue(engineContext(this), params);
  },
  getCatalogueSyncState(this: CheckoutEngine): CatalogueSyncState {
    return getCatalogueSyncState(this.db);
  },
  /** Only inside the transaction that applies the cloud's catalogue. */
  applyCentralPromotionsInTx(
    this: CheckoutEngine,
    tenantId: string,
    deviceId: string,
    promotions: readonly unknown[],
  ): number {
    return applyCentralPromotionsInTx(this.db, tenantId, deviceId, promotions);
  },

  listCatalogueProposals(this: CheckoutEngine, tenantId: string, limit?: number): CatalogueProposals {
    return listCatalogueProposals(this.db, tenantId, limit);
  },
  /** `cloudVersion` is null when the cloud refused the change. */
  acknowledgeCatalogueProposal(
    this: CheckoutEngine,
    productId: string,
    sentRev: number,
    cloudVersion: number | null,
  ): void {
    acknowledgeCatalogueProposal(this.db, productId, sentRev, cloudVersion);
  },

  previewProductImport(this: CheckoutEngine, params: PreviewProductImport): ImportPreview {
    return previewProductImport(engineContext(this), params);
  },
  postProductImport(this: CheckoutEngine, params: PostProductImport): { posted: number } {
    return postProductImport(engineContext(this), params);
  },
};
