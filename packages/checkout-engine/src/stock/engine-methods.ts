import { withContext, withDb } from '../contexts.ts';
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
  getStockOnHand: withDb(getStockOnHand),
  stockOnHandMap: withDb(stockOnHandMap),
  listProductsBelowReorderThreshold: withDb(listProductsBelowReorderThreshold),
  listNegativeStockProducts: withDb(listNegativeStockProducts),
  verifyStockProjection: withDb(verifyStockProjection),
  rebuildStockProjection: withDb(rebuildStockProjection),

  // Movements
  receiveStock: withContext(receiveStock),
  adjustStock: withContext(adjustStock),
  listStockMovements: withDb(listStockMovements),

  // Bins
  getProductBin: withDb(getProductBin),
  productBinMap: withDb(productBinMap),
  setProductBin: withContext(setProductBin),

  // Lots
  listLots: withDb(listLots),
  expiryAlerts: withDb(expiryAlerts),
  recallLot: withContext(recallLot),
  recallLookup: withDb(recallLookup),
  saleLineLots: withDb(saleLineLots),

  // Settings, replenishment and labels
  setStockSettings: withContext(setStockSettings),
  reorderSuggestions: withDb(reorderSuggestions),
  labelData: withDb(labelData),

  // What changed since a screen last read the catalogue
  catalogueVersion: withDb(catalogueVersion),
  catalogueSince: withDb(catalogueSince),

  countSerials: withContext(countSerials),

  averageCost: withDb(averageCost),
};
