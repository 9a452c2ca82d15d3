import { reads, writes } from '../contexts.ts';
import { adjustStock } from './adjustments.ts';
import { averageCost } from './average-cost.ts';
import { getProductBin, productBinMap, setProductBin } from './bins.ts';
import { catalogueSince, catalogueVersion } from './catalogue-version.ts';
import { saleLineLots } from './lot-allocation.ts';
import { recallLookup, recallLot } from './lot-recalls.ts';
import { expiryAlerts, listLots } from './lots.ts';
import { listStockMovements } from './movements.ts';
import {
  getStockOnHand,
  listNegativeStockProducts,
  listProductsBelowReorderThreshold,
  rebuildStockProjection,
  stockOnHandMap,
  verifyStockProjection,
} from './on-hand.ts';
import { receiveStock } from './receipts.ts';
import { reorderSuggestions } from './reorder.ts';
import { countSerials } from './serial-count.ts';
import { labelData } from './shelf-labels.ts';
import { setStockSettings } from './stock-settings.ts';

export const stockMethods = {
  // Stock on hand
  getStockOnHand: reads(getStockOnHand),
  stockOnHandMap: reads(stockOnHandMap),
  listProductsBelowReorderThreshold: reads(listProductsBelowReorderThreshold),
  listNegativeStockProducts: reads(listNegativeStockProducts),
  verifyStockProjection: reads(verifyStockProjection),
  rebuildStockProjection: reads(rebuildStockProjection),

  // Movements
  receiveStock: writes(receiveStock),
  adjustStock: writes(adjustStock),
  listStockMovements: reads(listStockMovements),

  // Bins
  getProductBin: reads(getProductBin),
  productBinMap: reads(productBinMap),
  setProductBin: writes(setProductBin),

  // Lots
  listLots: reads(listLots),
  expiryAlerts: reads(expiryAlerts),
  recallLot: writes(recallLot),
  recallLookup: reads(recallLookup),
  saleLineLots: reads(saleLineLots),

  // Settings, replenishment and labels
  setStockSettings: writes(setStockSettings),
  reorderSuggestions: reads(reorderSuggestions),
  labelData: reads(labelData),

  // What changed since a screen last read the catalogue
  catalogueVersion: reads(catalogueVersion),
  catalogueSince: reads(catalogueSince),

  countSerials: writes(countSerials),

  averageCost: reads(averageCost),
};
