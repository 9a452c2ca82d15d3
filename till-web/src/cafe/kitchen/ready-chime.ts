import { useEffect } from 'react';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import { playTone, prepareTones } from './till-sounds.ts';

const READY_POLL_MS = 6000;

/** One tone when orders become ready, wherever that was said. Those that were ready before make none. */
export function useReadyChime(): void {
  useEffect(() => {
    let known: ReadonlySet<string> | undefined;
    let gone = false;
    async function listen(): Promise<void> {
      const orders = await cafeApi.readyOrders().catch(() => null);
      if (gone || !orders) return;
      const ready = orders.map(({ orderId }) => orderId);
      if (ready.some((orderId) => known?.has(orderId) === false)) playTone('ready');
      known = new Set(ready);
    }
    prepareTones();
    void listen();
    const timer = setInterval(listen, READY_POLL_MS);
    return () => {
      gone = true;
      clearInterval(timer);
    };
  }, []);
}
