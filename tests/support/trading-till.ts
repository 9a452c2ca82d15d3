import { CloudClient } from '@kavru/checkout-cli/cloud-client';
import { saveDeviceCredential } from '@kavru/checkout-cli/device-credential';
import { syncMultiTill } from '@kavru/checkout-cli/multi-till/pass';
import { pushPendingOutbox } from '@kavru/checkout-cli/outbox-push';
import { newId } from '@kavru/domain/ids-and-hashes';
import { purchasingRoutes } from '@kavru/till-server/purchasing/purchasing-routes';
import { transferRoutes } from '@kavru/till-server/transfers/transfer-routes';
import { addProduct } from './catalogue.ts';
import type { ScriptedCloud } from './cloud/scripted-cloud.ts';
import { openSellingShop } from './selling-shop.ts';
import { openTill } from './till.ts';

export type TradingTill = Awaited<ReturnType<typeof openTradingTill>>;

/**
 * A running till of an outlet of its own, with one supplier and no stock. It knows `oil` and `rice`, `milk` by lot
 * and `phone` by serial number. The owner makes the requests.
 */
export async function openTradingTill(cloud: ScriptedCloud, currency = 'MAD') {
  const shop = openSellingShop({ oil: '20', rice: '15' }, currency);
  addProduct(shop, 'milk', { unitPrice: '7', track_lots: 1 });
  addProduct(shop, 'phone', { unitPrice: '900', serial_tracking: 'serial' });
  const { engine, config, tenantId } = shop;
  const { deviceId, outletId } = config;
  saveDeviceCredential(shop.path, { deviceId, secret: cloud.secretOf(deviceId) });
  const client = new CloudClient(cloud.url);
  const till = await openTill(shop, [purchasingRoutes, transferRoutes], { cloudUrl: cloud.url });

  const resultOf = async (route: string, body?: object) => {
    const answer = await till.call(shop.owner, route, body);
    if (answer.status !== 200) throw new Error(`${route} was refused: ${JSON.stringify(answer.body)}`);
    return answer.body;
  };
  const post = (path: string, body: object = {}) => resultOf(`POST ${path}`, body);
  const { supplierId } = await post('/api/suppliers', { displayName: 'Atlas' });

  return {
    ...shop,
    till,
    outletId,
    supplierId: String(supplierId),
    post,
    get: (path: string) => resultOf(`GET ${path}`),
    /** Status and code, such as "409 transfer_state". */
    async refused(path: string, body: object = {}) {
      const answer = await till.call(shop.owner, `POST ${path}`, body);
      return `${answer.status} ${answer.body.error}`;
    },
    /** A delivery without an order. */
    buy: (...lines: object[]) => post('/api/supplier-receipts', { receiptId: newId(), supplierId, lines }),
    /** What is on hand, and its average cost. */
    stock: (productId: string) => [
      engine.getStockOnHand(tenantId, outletId, productId),
      engine.averageCost(tenantId, productId),
    ],
    lots: () => engine.listLots({ tenantId, outletId, productId: 'milk', today: '2026-01-15' }),
    /** One round with the cloud. */
    async sync() {
      await pushPendingOutbox(engine, client, config);
      return syncMultiTill(engine, client, config);
    },
  };
}
