import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ShopNames } from '@kavru/checkout-cli/provisioning/device-folder';
import { writePrivateFile } from '@kavru/checkout-engine/store/private-file';
import type { Brand } from '@kavru/domain/brands';
import { messageOf } from '@kavru/domain/error-text';
import { isRecord } from '@kavru/domain/json-values';

// The name on screens and receipts. The cloud tells it once, when it takes the device in.

/** A till that joins one of several outlets also bears the outlet's name. */
export function storeNameOf(brand: Brand, { tenantName, outletName }: ShopNames): string {
  const name = isNamed(tenantName) ? tenantName : brand.tillProductName;
  return isNamed(outletName) ? `${name} — ${outletName}` : name;
}

/** Never fails: the code that brings the name is spent, and the device must still become a till. */
export function writeStoreName(dataDir: string, storeName: string): void {
  try {
    writePrivateFile(pathIn(dataDir), JSON.stringify({ storeName }));
  } catch (error) {
    console.log(`[engine] store.json cannot be written: ${messageOf(error)}`);
  }
}

/** A shop must be able to sell without its name: whatever is wrong with the file, the brand's takes its place. */
export function readStoreName(dataDir: string, brand: Brand): string {
  try {
    const stored: unknown = JSON.parse(readFileSync(pathIn(dataDir), 'utf8'));
    if (isRecord(stored) && isNamed(stored.storeName)) return stored.storeName;
  } catch {
    // The file is missing or damaged.
  }
  return brand.tillProductName;
}

function pathIn(dataDir: string): string {
  return join(dataDir, 'store.json');
}

function isNamed(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== '';
}
