import type { EngineContext } from '../context-types.ts';
import { reads, writes } from '../contexts.ts';
import { purgeCafeReplicas } from '../order-book/replica-purge.ts';
import { answerHandovers } from './handover-answers.ts';
import { handoverState, requestCafeHandover } from './handovers.ts';
import { cafeHubSync } from './hub-exchange.ts';
import {
  assertThisTill,
  cafeLinkRemover,
  moveCafeLink,
  pinCafeLinkHub,
  recordCafeLinkSync,
  removeCafeLink,
  saveCafeLink,
  type ThisTill,
} from './hub-link-record.ts';
import { buildReplicaBatch } from './replica-batches.ts';
import { cafeSyncApply, cafeSyncRequest, hasChangesForHub } from './secondary-exchange.ts';
import { ordersReleasedUnheard } from './unheard-releases.ts';

/** A step of the exchange on its own. Inside a round, the device is looked at once for all of them. */
function asThisTill<Params, Result>(step: (ctx: EngineContext, p: Params) => Result) {
  return writes((ctx, p: Params & ThisTill) => {
    assertThisTill(ctx.db, p);
    return step(ctx, p);
  });
}

export const cafeTillMethods = {
  saveCafeLink: writes(saveCafeLink),
  pinCafeLinkHub: reads(pinCafeLinkHub),
  moveCafeLink: writes(moveCafeLink),
  recordCafeLinkSync: reads(recordCafeLinkSync),
  cafeLinkRemover: writes(cafeLinkRemover),
  removeCafeLink: writes(removeCafeLink),

  hasChangesForHub: reads(hasChangesForHub),
  cafeSyncRequest: reads(cafeSyncRequest),
  cafeHubSync: writes(cafeHubSync),
  cafeSyncApply: writes(cafeSyncApply),

  buildCafeReplicaBatch: reads(buildReplicaBatch),
  purgeCafeReplicas: reads(purgeCafeReplicas),

  requestCafeHandover: writes(requestCafeHandover),
  cafeHandoverState: reads(handoverState),
  ordersReleasedUnheard: reads(ordersReleasedUnheard),
  answerCafeHandovers: asThisTill(answerHandovers),
};
