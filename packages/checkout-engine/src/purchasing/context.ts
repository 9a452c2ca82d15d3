import type {
  ImeiOverrideCheck,
  ImeiOverrideOperation,
  ImeiOverridePlan,
} from '../approvals/imei-override.ts';
import type { Product } from '../catalogue/product-record.ts';
import type { EngineContext } from '../context-types.ts';
import type { SupplierRow } from '../customers/supplier-records.ts';
import type { ReceivedLot } from '../stock/lots.ts';

/** What the operations on goods and bills from suppliers are handed. */
export interface PurchasingContext extends EngineContext {
  /** Refuses an unknown, foreign or revoked device. */
  device(deviceId: string, tenantId: string): void;
  outletOf(deviceId: string, tenantId: string): string;
  /** Refuses an unknown supplier and one of another tenant. */
  supplierRow(supplierId: string, tenantId: string): SupplierRow;
  /** Refuses an unknown product and one of another tenant. */
  product(productId: string, tenantId: string): Product;
  /** With three decimals; "0.000" for a product that never moved at the outlet. */
  stockOnHand(tenantId: string, outletId: string, productId: string): string;
  openShiftId(tenantId: string, registerId: string): string | null;
  /** The lot that received goods belong to: inside the receipt's transaction. */
  lotForReceipt(received: ReceivedLot): string | null;
  /** IMEIs that fail their check digit and are accepted all the same. */
  imeiOverride: {
    /** Before the transaction; null when every IMEI passes. */
    check(check: ImeiOverrideCheck): ImeiOverridePlan | null;
    /** Inside it. */
    record(plan: ImeiOverridePlan | null, operation: ImeiOverrideOperation): void;
  };
}
