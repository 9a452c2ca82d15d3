import { customerDisplayApi } from '../../api/calls/customer-display-api.ts';
import { type DisplayContext, type DisplayState, IDLE } from '../../api/records/customer-display.ts';
import { onAnnounced } from '../../base/window-events.ts';
import type { DisplayPublisher } from './display-channel.ts';

type Publication = [DisplayState, DisplayContext];

/** A tablet shows the end of a ticket, and the till refuses what is longer than 64 kB. */
const LINES_SENT = 60;

/** Sends the till what its tablets show: one request at a time, then only the newest state. No failure disturbs a sale. */
export function createDisplayStatePublisher(
  api: Pick<typeof customerDisplayApi, 'enabled' | 'publish'> = customerDisplayApi,
): DisplayPublisher {
  let on = false;
  let closed = false;
  let sending = false;
  let latest: Publication | null = null;
  let waiting: Publication | null = null;

  async function send(publication: Publication): Promise<void> {
    waiting = publication;
    if (sending) return;
    sending = true;
    while (waiting && on) {
      const next = waiting;
      waiting = null;
      await api.publish(...next).catch(() => {});
    }
    sending = false;
  }

  async function askWhetherOn(): Promise<void> {
    const answer = await api.enabled().catch(() => null);
    if (!answer || closed) return;
    on = answer.enabled;
    if (latest) await send(latest);
  }

  /** A window that is closing cannot wait for its turn. */
  function clearAtOnce(): void {
    waiting = null;
    if (on && latest) api.publish(IDLE, latest[1], true).catch(() => {});
  }

  void askWhetherOn();
  window.addEventListener('pagehide', clearAtOnce);
  const stopListening = onAnnounced('kavru:customer-display-settings', askWhetherOn);
  return {
    publish(state, context) {
      if (closed) return;
      latest = ['lines' in state ? { ...state, lines: state.lines.slice(-LINES_SENT) } : state, context];
      void send(latest);
    },
    close() {
      closed = true;
      stopListening();
      window.removeEventListener('pagehide', clearAtOnce);
      // It takes the place of whatever waits, so that the last customer's ticket cannot arrive after it.
      if (latest) void send([IDLE, latest[1]]);
    },
  };
}
