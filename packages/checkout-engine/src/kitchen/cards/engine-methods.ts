import { withContext, withDb } from '../../contexts.ts';
import { kdsAcknowledge, kdsMarkReady, kdsMarkSeen, kdsRecall, purgeKdsEvents } from './card-actions.ts';
import { kdsFeed } from './kitchen-feed.ts';

export const kitchenCardMethods = {
  kdsFeed: withDb(kdsFeed),
  kdsMarkSeen: withContext(kdsMarkSeen),
  kdsAcknowledge: withContext(kdsAcknowledge),
  kdsMarkReady: withContext(kdsMarkReady),
  kdsRecall: withContext(kdsRecall),
  purgeKdsEvents: withDb(purgeKdsEvents),
};
