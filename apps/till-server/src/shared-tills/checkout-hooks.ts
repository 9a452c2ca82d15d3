import type { CloudClient } from '@kavru/checkout-cli/cloud-client';
import { ensureCreditAllowance } from '@kavru/checkout-cli/multi-till/credit-share';
import { type RemoteReturn, reserveCrossTillReturn } from '@kavru/checkout-cli/multi-till/cross-till-return';
import { ensureLoyaltyAllowance, releaseLoyaltyAllowance } from '@kavru/checkout-cli/multi-till/points-share';
import { HttpError } from '../http/http-error.ts';
import type { Till } from '../http/route-context.ts';
import { cloudFail, isUnreachable, requestClient } from '../sync/cloud-failure.ts';
import type { SharedTillHooks } from './shared-till-hooks.ts';

type AskingTill = Pick<Till, 'engine' | 'config' | 'cloudUrl'>;

/** What the till asks the cloud around a sale or a return, as long as other tills share the same customers. */
export function sharedTillHooks(till: AskingTill): SharedTillHooks {
  const { engine, config, cloudUrl } = till;
  const { tenantId } = config;

  /** Null for a till that is alone, or that has no cloud to ask. */
  const sharingCloud = (): CloudClient | null =>
    cloudUrl && engine.multiTillState(tenantId).deviceCount >= 2 ? requestClient(cloudUrl) : null;

  return {
    beforeReturn: (request) => reserveRemoteReturn(till, request),

    beforeCreditSale: (customerId, creditAmount) =>
      orNull(async () => {
        const cloud = sharingCloud();
        const answer =
          cloud && (await ensureCreditAllowance(engine, cloud, config, customerId, creditAmount));
        return answer?.error ?? null;
      }),

    async beforeLoyaltySpend(customerId, points) {
      await orNull(async () => {
        const cloud = points > 0 ? sharingCloud() : null;
        if (cloud) await ensureLoyaltyAllowance(engine, cloud, config, customerId, points);
      });
    },

    loyaltyAvailable: (customerId) =>
      orNull(async () => {
        const cloud = sharingCloud();
        const answer = cloud && (await ensureLoyaltyAllowance(engine, cloud, config, customerId, 0));
        return answer?.available ?? null;
      }),

    releaseLoyaltyShare(customerId) {
      void orNull(async () => {
        const cloud = sharingCloud();
        if (!cloud || engine.loyaltyAllowance(tenantId, customerId).remaining <= 0) return;
        await releaseLoyaltyAllowance(engine, cloud, config, customerId);
      });
    },
  };
}

/** Without the cloud a sale goes on with what the till has: the engine judges that. */
async function orNull<Result>(ask: () => Promise<Result>): Promise<Result | null> {
  try {
    return await ask();
  } catch {
    return null;
  }
}

async function reserveRemoteReturn(
  { engine, config, cloudUrl }: AskingTill,
  request: RemoteReturn,
): Promise<void> {
  const { tenantId } = config;
  if (engine.isLocalSale(tenantId, request.originalSaleId)) return;
  if (engine.getReturnByReturnId(tenantId, request.returnId)) return;
  if (!cloudUrl) {
    throw needsCloud('this sale was made on another till: returning it needs the cloud');
  }
  try {
    await reserveCrossTillReturn(engine, requestClient(cloudUrl), config, request);
  } catch (error) {
    if (isUnreachable(error)) {
      throw needsCloud(
        'this sale was made on another till and the cloud is unreachable: return it on that till, or retry once online',
      );
    }
    cloudFail(error);
  }
}

function needsCloud(message: string): HttpError {
  return new HttpError(409, 'cross_till_return_requires_cloud', message);
}
