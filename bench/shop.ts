/*
 * Builds a throwaway shop on disk and passes it around as one BenchShop record, from which the
 * other helpers make their requests. openShop works in a fixed order, because the database path
 * needs its key first and the shift needs an enrolled device and a signed-in owner. reopen and
 * twinOf derive a further shop from an existing one, each with a new connection and engine. The
 * temporary folders are collected in one module-wide list, which is cleared from disk when the
 * process exits.
 */
import { randomBytes } from 'node:crypto';
import { copyFileSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { SaleLineRequest, SaleRequest } from '@kavru/checkout-engine/basket/requests';
import { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import type { Device } from '@kavru/checkout-engine/devices/identity';
import type { Connection } from '@kavru/checkout-engine/store/db';
import { keyPathFor, writeKeyFile } from '@kavru/checkout-engine/store/encryption-key';
import { openDatabase } from '@kavru/checkout-engine/store/open-database';
import { withTransaction } from '@kavru/checkout-engine/store/transaction';
import { newId } from '@kavru/domain/ids-and-hashes';

/**
 * A shop with an open shift and its owner at the till, in the database as the till opens it. Its files are deleted when
 * the benchmark ends.
 */
export interface BenchShop {
  engine: CheckoutEngine;
  db: Connection;
  path: string;
  tenantId: string;
  device: Device;
  staffId: string;
  sessionId: string;
  productIds: string[];
  /**
   * Read once by openShop and carried along by reopen and twinOf, so requests keep this date even
   * if the engine's own day moves on.
   */
  businessDate: string;
}

const PIN = '471147';
/**
 * Amounts elsewhere rest on this price. A full basket comes to 5 lines × 2 pieces × 10 = 100, tax
 * included, which the banknote of 200 covers; the exact tenders in trade.ts are worked out from it
 * too.
 */
const PRICE = '10';
const LINES_PER_SALE = 5;

export function openShop(products: number): BenchShop {
  const path = join(temporaryFolder(), 'checkout.db');
  // A key file keeps the benchmark away from the secret store of whoever runs it.
  writeKeyFile(keyPathFor(path), randomBytes(32));
  // The path is all this call is given, so the key file has to be in its place by now.
  const db = openDatabase(path);
  const engine = new CheckoutEngine(db);

  const tenantId = newId();
  const device: Device = {
    deviceId: newId(),
    tenantId,
    legalEntityId: newId(),
    outletId: newId(),
    registerId: newId(),
    deviceEpoch: newId(),
    enrolledAt: new Date().toISOString(),
    revokedAt: null,
  };
  engine.enrollDevice(device);
  const owner = { ...signIn(engine, device), tenantId, deviceId: device.deviceId };
  // The tax category and the products are written in one transaction, so they are committed
  // together and not one by one.
  const productIds = withTransaction(db, () => stockShelves(engine, tenantId, products));
  engine.openShift({ ...owner, scope: device, openingFloat: '500' });

  return {
    engine,
    db,
    path,
    device,
    ...owner,
    productIds,
    businessDate: engine.businessDateNow(tenantId),
  };
}

/** The same shop after its till was started anew. */
export function reopen<Shop extends BenchShop>(shop: Shop): Shop {
  const db = openDatabase(shop.path);
  // The new db and engine come after the spread to replace the old ones, while whatever else a
  // richer Shop type holds is kept. The shop passed in still has its own open connection.
  return { ...shop, db, engine: new CheckoutEngine(db) };
}

/** A second shop that is alike in everything, down to the owner's session. */
export function twinOf<Shop extends BenchShop>(shop: Shop): Shop {
  const path = join(temporaryFolder(), 'checkout.db');
  // Only the main database file is copied below. Commits that still sit in the write-ahead log
  // would be missing from the twin, so they are moved into the main file first.
  shop.db.exec('PRAGMA wal_checkpoint(TRUNCATE)');
  copyFileSync(shop.path, path);
  // The twin's database is a byte-for-byte copy, so it needs the same key, under the name derived
  // from its own path.
  copyFileSync(keyPathFor(shop.path), keyPathFor(path));
  return reopen({ ...shop, path });
}

const folders: string[] = [];
// Exit handlers cannot wait for asynchronous work, hence the synchronous removal. With force, a
// folder that is already gone raises no error.
process.once('exit', () => {
  for (const folder of folders) rmSync(folder, { recursive: true, force: true });
});

export function temporaryFolder(): string {
  folders.push(mkdtempSync(join(tmpdir(), 'kavru-bench-')));
  return folders.at(-1)!;
}

/** What the device would have in its configuration. */
export function configOf({ device, staffId, path }: BenchShop): DeviceConfig {
  const unused = { lastSyncAt: null, activeSessionId: null, activeSessionExpiresAt: null };
  return { ...device, staffId, taxCategoryId: '', dbPath: path, ...unused };
}

/** The owner, for any request to the engine. */
export function ownerOf({ device, tenantId, sessionId, businessDate }: BenchShop) {
  // The device goes in twice, whole as the scope and as separate ids, so that one spread serves
  // requests of either shape.
  const { deviceId, deviceEpoch, outletId, registerId } = device;
  return { scope: device, tenantId, outletId, registerId, deviceId, deviceEpoch, sessionId, businessDate };
}

/**
 * The order is fixed: the session needs the staff member and the PIN, and the MFA enrolment needs
 * the session's id.
 */
function signIn(engine: CheckoutEngine, { tenantId, deviceId }: Device) {
  const staffId = newId();
  engine.createStaffWithPin({ staffId, tenantId, displayName: 'Propriétaire', role: 'owner', pin: PIN });
  const { sessionId } = engine.startSession({ staffId, tenantId, deviceId, pin: PIN });
  engine.enrollMfa({ staffId, tenantId, deviceId, sessionId });
  return { staffId, sessionId };
}

function stockShelves(engine: CheckoutEngine, tenantId: string, products: number): string[] {
  const taxCategoryId = newId();
  engine.upsertTaxCategory({
    taxCategoryId,
    tenantId,
    name: 'TVA 20 %',
    ratePercent: '20',
    inclusive: true,
    effectiveFrom: '2020-01-01',
  });
  return Array.from({ length: products }, (_, index) => {
    const productId = newId();
    engine.upsertProduct({
      productId,
      tenantId,
      sku: `REF-${index}`,
      barcode: barcodeOf(index),
      nameFr: `Produit numéro ${index}`,
      nameAr: `منتج رقم ${index}`,
      unit: 'piece',
      unitPrice: PRICE,
      taxCategoryId,
      active: true,
      cartonSize: null,
      reorderThreshold: '5',
      costBasis: '7',
    });
    return productId;
  });
}

export function barcodeOf(index: number): string {
  // Distinct for each index: 42 gives 6110000000042.
  return String(6_110_000_000_000 + index);
}

export function basket({ productIds }: BenchShop): SaleLineRequest[] {
  // Picks a run of neighbouring products, so no product comes twice in a basket. With 20 products
  // the start lies between 0 and 14. With fewer than five the range turns negative, so a shop
  // needs at least LINES_PER_SALE products.
  const from = Math.floor(Math.random() * (productIds.length - LINES_PER_SALE));
  return productIds.slice(from, from + LINES_PER_SALE).map((productId) => ({ productId, quantity: '2' }));
}

/** Paid with a banknote of 200, as most people do. */
export function saleOf(shop: BenchShop): SaleRequest {
  // Callers spread this and override fields after it. The checkoutId is new on each call, so two
  // calls are two separate sales.
  return {
    ...ownerOf(shop),
    checkoutId: newId(),
    lines: basket(shop),
    tenders: [{ method: 'cash', amount: '200' }],
  };
}
