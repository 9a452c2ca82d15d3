import { useEffect, useEffectEvent, useState } from 'react';
import { orderNumberText } from '../../kitchen-ticket/kitchen-labels.ts';
import type { Chime } from '../../sounds/chime-player.ts';
import { useEverySecond } from '../../ui/use-every-second.ts';
import { connectionState } from '../feed/connection.ts';
import { hubTimeAt } from '../feed/till-clock.ts';
import type { KdsApiClient } from '../hub/hub-client.ts';
import { pollHub } from '../hub/hub-poll.ts';

const BOARD_POLL_MS = 3000;
const BOARD_NEW_MS = 30_000;

type Board = Awaited<ReturnType<KdsApiClient['board']>>;

/** One chime of each kind, however many orders there are. The first answer is no news. */
export function chimesBetween(before: Board | null, after: Board): Chime[] {
  if (!before) return [];
  const heard = { before: soundsOf(before), after: soundsOf(after) };
  return (['ready', 'handed'] as const).filter((chime) =>
    heard.after[chime].some((entry) => !heard.before[chime].includes(entry)),
  );
}

function soundsOf({ orders, handedOver }: Board) {
  return {
    ready: orders.map(orderNumberText),
    handed: handedOver.map((order) => `${orderNumberText(order)}@${order.handedOverAt}`),
  };
}

/** The numbers that customers are waiting for, the newest first. They stay while the till is away. */
export function useReadyOrders(api: KdsApiClient, play: (chime: Chime) => void) {
  const [{ board, heardAt }, setHeard] = useState({
    board: null as Board | null,
    heardAt: performance.now(),
  });
  const onAnswer = useEffectEvent((answer: Board) => {
    setHeard({ board: answer, heardAt: performance.now() });
    for (const chime of chimesBetween(board, answer)) play(chime);
  });
  useEffect(
    () => pollHub(api.board, { pauseMs: BOARD_POLL_MS, onAnswer: (answer) => onAnswer(answer) }),
    [api],
  );

  const now = useEverySecond();
  const tillNow = hubTimeAt({ serverNow: board?.serverNow ?? 0, anchor: heardAt }, now);
  return {
    orders: (board?.orders ?? []).map((order, place) => ({
      key: `${orderNumberText(order)}@${order.readyAt}`,
      number: orderNumberText(order),
      isNew: place === 0 && tillNow - Date.parse(order.readyAt) < BOARD_NEW_MS,
    })),
    offline: connectionState(now - heardAt) === 'offline',
  };
}
