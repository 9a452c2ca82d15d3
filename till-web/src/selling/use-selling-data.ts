import { type ApiData, useApiData } from '../api/api-data.ts';
import { lotsApi } from '../api/calls/lots-api.ts';
import { promotionsApi } from '../api/calls/promotions-api.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { Catalogue, ProductFamily } from '../api/records/catalogue.ts';
import type { CustomerGroup } from '../api/records/customers.ts';
import type { PrinterSummary } from '../api/records/device.ts';

export interface SellingData {
  catalogue: Catalogue | undefined;
  catalogueError: unknown;
  reloadCatalogue: () => Promise<void>;
  families: readonly ProductFamily[];
  groups: readonly CustomerGroup[];
  /** Whether customers collect or spend points. */
  loyalty: boolean;
  printer: ApiData<PrinterSummary>;
}

/** What the selling screen loads when it opens. Only the catalogue is needed to sell; the rest may fail. */
export function useSellingData(): SellingData {
  const catalogue = useApiData(() => tillApi.catalogue());
  const families = useApiData(lotsApi.families);
  const groups = useApiData(tillApi.customerGroups);
  const earning = useApiData(promotionsApi.loyalty);
  const spending = useApiData(promotionsApi.redemption);
  const printer = useApiData(tillApi.printer);

  return {
    catalogue: catalogue.data,
    catalogueError: catalogue.error,
    reloadCatalogue: catalogue.reload,
    families: families.data?.families ?? [],
    groups: groups.data?.groups ?? [],
    loyalty: Boolean(earning.data?.enabled || spending.data?.enabled),
    printer,
  };
}
