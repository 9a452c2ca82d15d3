import { createServer, request as forward } from 'node:http';
import { CloudClient } from '@kavru/checkout-cli/cloud-client';
import { deviceAuthorization, saveDeviceCredential } from '@kavru/checkout-cli/device-credential';
import { ensureCreditAllowance } from '@kavru/checkout-cli/multi-till/credit-share';
import { deviceProofSigner } from '@kavru/checkout-cli/multi-till/device-access';
import { syncMultiTill } from '@kavru/checkout-cli/multi-till/pass';
import { ensureLoyaltyAllowance } from '@kavru/checkout-cli/multi-till/points-share';
import { pushPendingOutbox } from '@kavru/checkout-cli/outbox-push';
import { LoyaltyPointsInsufficientError } from '@kavru/checkout-engine/loyalty/errors';
import { CreditCeilingExceededError } from '@kavru/checkout-engine/sales/errors';
import { CreditAllowanceInsufficientError } from '@kavru/checkout-engine/shared-tills/credit-share';
import {
  base32Decode,
  generateTotpSecret,
  hotp,
  STEP_SECONDS,
} from '@kavru/checkout-engine/staff/one-time-codes';
import { listen } from '@kavru/till-server/http/listen';
import { expect, it, onTestFinished } from 'vitest';
import { startDevelopmentCloud } from '../../engine/dev/cloud/development-cloud.ts';
import { of } from '../support/catalogue.ts';
import { type Dice, dice } from '../support/dice.ts';
import { cash, credit, openSellingShop, points, type SellingShop } from '../support/selling-shop.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

// Two tills lend one customer money and take their points, while every fifth request or answer gets lost between them
// and the cloud. Each till knows only its own sales.

const CEILING = 500;
const POINTS_FOR_ONE = 10;

it.each([1, 2, 3, 6])(
  'two tills never lend or spend more than there is, and lose none of it (%i)',
  async (seed) => {
    const chance = dice(seed);
    const line = await openLine(chance);
    const tills = await openTwoTills(line.cloud, line.activationCode);
    const { customerId } = tills[0].engine.createCustomer({ ...tills[0].owner, displayName: 'Awa' });
    tills[0].engine.setCreditCeiling({ ...tills[0].owner, customerId, ceiling: `${CEILING}.00` });
    const meet = async (idleMs: number) => {
      for (const till of tills) await exchange(till, line.cloud, idleMs);
    };
    await meet(0);
    await meet(0);

    const awa = { owes: 0, earned: 0, spent: 0 };
    const sell = (till: SellingShop, amount: number, tender = cash(`${amount}.00`)) => {
      const awas = tender.method === 'credit' ? { customerId } : { loyaltyCustomerId: customerId };
      return till.sell([of('rice', `${amount}`)], [tender], awas);
    };
    const actions = [
      async (till: SellingShop) => {
        const amount = chance.whole(10, 130);
        await ensureCreditAllowance(till.engine, line.cloud, till.config, customerId, `${amount}.00`);
        if (isSold(() => sell(till, amount, credit(`${amount}.00`)))) awa.owes += amount;
      },
      async (till: SellingShop) => {
        const amount = chance.whole(1, 6);
        const needed = amount * POINTS_FOR_ONE;
        await ensureLoyaltyAllowance(till.engine, line.cloud, till.config, customerId, needed);
        if (isSold(() => sell(till, amount, points(`${amount}.00`)))) awa.spent += needed;
      },
      async (till: SellingShop) => {
        const amount = chance.whole(20, 100);
        sell(till, amount);
        awa.earned += amount;
      },
      (till: SellingShop) => exchange(till, line.cloud, chance.chance(50) ? 0 : undefined),
    ];
    line.lossPercent = 20;
    for (let step = 0; step < 80; step += 1) {
      await chance.oneOf(actions)(chance.oneOf(tills));
      expect(awa.owes).toBeLessThanOrEqual(CEILING);
      expect(awa.spent).toBeLessThanOrEqual(awa.earned);
    }

    line.lossPercent = 0;
    for (let round = 0; round < 3; round += 1) await meet(0);
    const [here, there] = tills;
    const rest = `${CEILING - awa.owes}.00`;
    const lent = await ensureCreditAllowance(here.engine, line.cloud, here.config, customerId, rest);
    expect(lent).toEqual({ ok: true, remaining: rest });
    const held = await ensureLoyaltyAllowance(there.engine, line.cloud, there.config, customerId, 0);
    expect(held.available).toBe(awa.earned - awa.spent);
  },
);

const REFUSALS = [
  CreditCeilingExceededError,
  CreditAllowanceInsufficientError,
  LoyaltyPointsInsufficientError,
];

/** False when the till refused, having no more for the customer. */
function isSold(sell: () => unknown): boolean {
  try {
    sell();
    return true;
  } catch (error) {
    if (REFUSALS.some((refusal) => error instanceof refusal)) return false;
    throw error;
  }
}

/** One round of the till's sync. */
async function exchange(till: SellingShop, cloud: CloudClient, idleMs?: number): Promise<void> {
  await pushPendingOutbox(till.engine, cloud, till.config);
  await syncMultiTill(till.engine, cloud, till.config, {
    creditAllowanceIdleMs: idleMs,
    loyaltyAllowanceIdleMs: idleMs,
  });
}

/** The cloud at the end of a bad line. */
async function openLine(chance: Dice) {
  const { url, activationCode, close } = await startDevelopmentCloud(temporaryFolder(), 0);
  const line = { lossPercent: 0, activationCode };
  const server = createServer((request, response) => {
    const isLost = chance.chance(line.lossPercent);
    if (isLost && chance.chance(50)) {
      request.socket.destroy();
      return;
    }
    const { method, headers } = request;
    const onward = forward(url + request.url, { method, headers }, (answer) => {
      if (isLost) {
        answer.resume().once('end', () => request.socket.destroy());
        return;
      }
      response.writeHead(answer.statusCode ?? 500, answer.headers);
      answer.pipe(response);
    });
    request.pipe(onward);
  });
  const port = await listen(server, 0);
  onTestFinished(async () => {
    server.close();
    server.closeAllConnections();
    await close();
  });
  return Object.assign(line, { cloud: new CloudClient(`http://127.0.0.1:${port}`) });
}

async function openTwoTills(cloud: CloudClient, code: string): Promise<[SellingShop, SellingShop]> {
  const first = openSellingShop({ rice: '1.00' });
  const second = openSellingShop({ rice: '1.00' }, 'MAD', first);
  const idsOf = ({ engine, device: { deviceId, registerId, deviceEpoch } }: SellingShop) => {
    const { publicKey: proofPublicKey } = engine.cloudDeviceKey(deviceId);
    engine.markCloudDeviceKeyRegistered(deviceId);
    return { deviceId, registerId, deviceEpoch, proofPublicKey };
  };
  const { outletId, legalEntityId, deviceId } = first.device;
  const { deviceSecret: secret } = await cloud.activateDevice({
    code,
    outletId,
    legalEntityId,
    ...idsOf(first),
  });
  saveDeviceCredential(first.path, { deviceId, secret });

  const asFirst = (path: string, body: object) =>
    cloud.deviceCall(
      'POST',
      path,
      deviceAuthorization({ deviceId, secret }),
      body,
      {},
      deviceProofSigner(first.engine, first.config),
    );
  const totpSecret = generateTotpSecret();
  const staff = { role: 'owner', active: true, outletIds: null, totpSecret };
  await asFirst('/v1/staff/changes', { proposals: [{ staffId: 'owner', baseVersion: 0, staff }] });
  const totpCode = hotp(base32Decode(totpSecret), Math.floor(Date.now() / 1000 / STEP_SECONDS));
  const invitation = { outletId, staffId: 'owner', totpCode, bootstrap: { locale: {} } };
  const { code: joinCode } = await asFirst('/v1/devices/join-codes', invitation);
  const joined = await cloud.joinTenant({ code: String(joinCode), ...idsOf(second) });
  saveDeviceCredential(second.path, {
    deviceId: second.device.deviceId,
    secret: String(joined.deviceSecret),
  });

  for (const { engine, owner } of [first, second]) {
    engine.setLoyaltyProgram({ ...owner, enabled: true, pointsPerMad: '1' });
    const anyAmount = { minPoints: 0, maxPerSale: null, approvalAbove: null };
    engine.setLoyaltyRedemption({ ...owner, enabled: true, pointsPerMad: `${POINTS_FOR_ONE}`, ...anyAmount });
  }
  return [first, second];
}
