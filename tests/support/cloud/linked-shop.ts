import { CloudClient } from '@kavru/checkout-cli/cloud-client';
import { saveDeviceCredential } from '@kavru/checkout-cli/device-credential';
import { openTestShop, type TestShop } from '../shop.ts';
import { type ScriptedCloud, startScriptedCloud } from './scripted-cloud.ts';

/** A shop whose till the cloud knows, with the till's own client. */
export interface LinkedShop extends TestShop {
  cloud: ScriptedCloud;
  client: CloudClient;
}

/** Makes the cloud know a shop that is open already, or a new one. */
export async function openLinkedShop(shop: TestShop = openTestShop()): Promise<LinkedShop> {
  const cloud = await startScriptedCloud();
  const { deviceId } = shop.device;
  saveDeviceCredential(shop.path, { deviceId, secret: cloud.secretOf(deviceId) });
  return { ...shop, cloud, client: new CloudClient(cloud.url) };
}
