import { reads, writes } from '../../contexts.ts';
import { kdsAcknowledge, kdsMarkReady, kdsMarkSeen, kdsRecall, purgeKdsEvents } from './card-actions.ts';
import { kdsFeed, markKdsServed } from './kitchen-feed.ts';

export const kitchenCardMethods = {
  kdsFeed: reads(kdsFeed),
  markKdsServed: reads(markKdsServed),
  kdsMarkSeen: writes(kdsMarkSeen),
  kdsAcknowledge: writes(kdsAcknowledge),
  kdsMarkReady: writes(kdsMarkReady),
  kdsRecall: writes(kdsRecall),
  purgeKdsEvents: reads(purgeKdsEvents),
};
