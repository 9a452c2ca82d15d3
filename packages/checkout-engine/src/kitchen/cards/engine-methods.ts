import { reads, writes } from '../../contexts.ts';
import { kdsAcknowledge, kdsMarkReady, kdsMarkSeen, kdsRecall, purgeKdsEvents } from './card-actions.ts';
import { kdsFeed } from './kitchen-feed.ts';

export const kitchenCardMethods = {
  kdsFeed: reads(kdsFeed),
  kdsMarkSeen: writes(kdsMarkSeen),
  kdsAcknowledge: writes(kdsAcknowledge),
  kdsMarkReady: writes(kdsMarkReady),
  kdsRecall: writes(kdsRecall),
  purgeKdsEvents: reads(purgeKdsEvents),
};
