import type { CountryPack } from '@kavru/domain/country-packs';
import type { EngineContext } from '../context-types.ts';

export interface CatalogueContext extends EngineContext {
  countryPack(tenantId: string): CountryPack;
  /** A product is no longer tracked by serial number: inside the caller's transaction. */
  retireProductSerials(tenantId: string, deviceId: string, productId: string, staffId: string | null): void;
}
