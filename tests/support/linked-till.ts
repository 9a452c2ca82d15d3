/*
 * Joins a test shop to a scripted cloud started for it, so that a test can let the till's own
 * client talk to that cloud. The cloud's secret for the device is saved beside the shop's database
 * before the client is handed out. A shop that is open already can be linked, or a new one opened
 * and linked in one call.
 */
import { CloudClient } from '@kavru/checkout-cli/cloud-client';
import { saveDeviceCredential } from '@kavru/checkout-cli/device-credential';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import { type ScriptedCloud, startScriptedCloud } from './scripted-cloud.ts';
import { openTestShop, type TestShop } from './shop.ts';

/** A till that the cloud knows, with its own client. */
export interface LinkedTill {
  cloud: ScriptedCloud;
  client: CloudClient;
  config: DeviceConfig;
}

export async function linkToCloud(shop: TestShop): Promise<LinkedTill> {
  const cloud = await startScriptedCloud();
  const { deviceId } = shop.device;
  saveDeviceCredential(shop.path, { deviceId, secret: cloud.secretOf(deviceId) });
  return { cloud, client: new CloudClient(cloud.url), config: configOf(shop) };
}

export async function openLinkedShop(): Promise<TestShop & LinkedTill> {
  const shop = openTestShop();
  return { ...shop, ...(await linkToCloud(shop)) };
}

/** The configuration of the shop's first till. */
export function configOf({ device, owner, path }: TestShop): DeviceConfig {
  const { tenantId, legalEntityId, outletId, registerId, deviceId, deviceEpoch } = device;
  // Only the identities and the path come from the shop: sync time and session are null even if
  // the shop has synchronised or signed someone in.
  return {
    tenantId,
    legalEntityId,
    outletId,
    registerId,
    deviceId,
    deviceEpoch,
    staffId: owner.staffId,
    taxCategoryId: '',
    dbPath: path,
    lastSyncAt: null,
    activeSessionId: null,
    activeSessionExpiresAt: null,
  };
}
