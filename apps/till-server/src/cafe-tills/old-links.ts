import type { OldLink } from '@kavru/checkout-engine/cafe-tills/old-links';
import { thisTill } from '../devices/this-till.ts';
import { hasLetGo } from './hub-calls.ts';
import { announcedElsewhere } from './hub-upkeep.ts';
import type { LinkedTill } from './linked-till.ts';

// A till that left while its hub was away tells it later, and hears then whose the orders are that were on their way.

/** Tells every such hub that can be reached, and gives up those that do not come back. */
export async function endOldLinks(till: LinkedTill): Promise<void> {
  const { engine, config } = till;
  if (!engine.getCafeSetting(config.tenantId).enabled) return;
  engine.giveUpOldCafeLinks();
  await Promise.all(engine.oldCafeLinks(config.tenantId).map((link) => findAndEnd(till, link)));
}

async function findAndEnd(till: LinkedTill, link: OldLink): Promise<void> {
  if (await endOldLink(till, link)) return;
  for (const { host, port } of await announcedElsewhere(till, link, link.hubCertFp)) {
    if (await endOldLink(till, { ...link, hubHost: host, hubPort: port })) return;
  }
}

/** False when the hub has not let this till go: it is away, or has too much to do. */
export async function endOldLink(till: LinkedTill, link: OldLink): Promise<boolean> {
  const answer = await till.calls.unpair(link);
  if (!answer || !hasLetGo(answer)) return false;
  const { screenId } = link;
  till.engine.hearUnpairingAnswer({ ...thisTill(till), screenId, ownOrders: answer.json.ownOrders });
  return true;
}
