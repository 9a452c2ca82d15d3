import type { EngineContext } from '../context-types.ts';
import { withContext, withDb } from '../contexts.ts';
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
import { giveUpOldLinks, hearUnpairingAnswer, oldCafeLinks } from './old-links.ts';
import { buildReplicaBatch } from './replica-batches.ts';
import { cafeSyncApply, cafeSyncRequest, hasChangesForHub } from './secondary-exchange.ts';
import { ordersReleasedUnheard } from './unheard-releases.ts';

/** A step of the exchange on its own. Inside a round, the device is looked at once for all of them. */
function asThisTill<Params, Result>(step: (ctx: EngineContext, p: Params) => Result) {
  return withContext((ctx, p: Params & ThisTill) => {
    assertThisTill(ctx.db, p);
    return step(ctx, p);
  });
}

export const cafeTillMethods = {
  saveCafeLink: withContext(saveCafeLink),
  pinCafeLinkHub: withDb(pinCafeLinkHub),
  moveCafeLink: withContext(moveCafeLink),
  recordCafeLinkSync: withDb(recordCafeLinkSync),
  cafeLinkRemover: withContext(cafeLinkRemover),
  removeCafeLink: withContext(removeCafeLink),
  oldCafeLinks: withDb(oldCafeLinks),
  giveUpOldCafeLinks: withDb(giveUpOldLinks),
  hearUnpairingAnswer: asThisTill(hearUnpairingAnswer),

  hasChangesForHub: withDb(hasChangesForHub),
  cafeSyncRequest: withDb(cafeSyncRequest),
  cafeHubSync: withContext(cafeHubSync),
  cafeSyncApply: withContext(cafeSyncApply),

  buildCafeReplicaBatch: withDb(buildReplicaBatch),
  purgeCafeReplicas: withDb(purgeCafeReplicas),

  requestCafeHandover: withContext(requestCafeHandover),
  cafeHandoverState: withDb(handoverState),
  ordersReleasedUnheard: withDb(ordersReleasedUnheard),
  answerCafeHandovers: asThisTill(answerHandovers),
};
