import { useRef } from 'react';
import { isRefusal } from '../api/request.ts';
import { recordedBeforeChanges } from './use-booking.ts';

/**
 * For what is added without an id by which the till would know it again: a customer, a member, a store. After a lost
 * answer the list is asked, and when it has one more of that name, nothing is sent a second time.
 */
export function useAddOnce(
  listNames: () => Promise<readonly string[]>,
): (name: string, typed: unknown, post: () => Promise<unknown>) => Promise<void> {
  const unanswered = useRef<{ name: string; typed: string; namesakes: number } | null>(null);

  return async (name, typed, post) => {
    const names = await listNames();
    const namesakes = (wanted: string) => names.filter((one) => one === wanted).length;
    const sent = JSON.stringify([name, typed]);
    const lost = unanswered.current;
    if (lost && namesakes(lost.name) > lost.namesakes) {
      if (lost.typed !== sent) throw recordedBeforeChanges();
      return;
    }
    unanswered.current = { name, typed: sent, namesakes: namesakes(name) };
    await post().catch((error: unknown) => {
      if (isRefusal(error)) unanswered.current = lost;
      throw error;
    });
  };
}
