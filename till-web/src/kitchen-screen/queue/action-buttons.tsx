import type { KitchenCard } from '../hub/hub-client.ts';
import { kdsTranslate } from '../language/screen-language.ts';
import { ScreenButton } from '../parts/screen-button.tsx';
import { cardActions } from './card-actions.ts';
import { OFFLINE_BAR_ID } from './queue-bars.tsx';
import type { Queue } from './use-queue.ts';

const BUTTONS = {
  ack: { text: 'Reçu', look: 'light' },
  ready: { text: 'Prêt', look: 'go' },
  dismiss: { text: 'Vu', look: 'danger' },
  recall: { text: 'Rappeler', look: 'light' },
} as const;

export function ActionButtons({ card, queue: { offline, actions } }: { card: KitchenCard; queue: Queue }) {
  return cardActions(card).map((action) => (
    <ScreenButton
      key={action.kind}
      large
      look={BUTTONS[action.kind].look}
      className="flex-1 whitespace-nowrap"
      unavailable={offline || actions.isBusy(card)}
      aria-describedby={offline ? OFFLINE_BAR_ID : undefined}
      onClick={(tap) => void actions.run(card, action, tap)}
    >
      {kdsTranslate(BUTTONS[action.kind].text)}
    </ScreenButton>
  ));
}
