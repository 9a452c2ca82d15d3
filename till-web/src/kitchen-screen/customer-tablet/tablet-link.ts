import {
  type DisplayContext,
  type DisplayListener,
  type DisplayState,
  IDLE,
} from '../../api/records/customer-display.ts';
import type { KdsApiClient } from '../hub/hub-client.ts';
import { pollHub } from '../hub/hub-poll.ts';
import { watched } from '../watched.ts';

const CUSTOMER_POLL_MS = 1000;
const CUSTOMER_OFFLINE_MS = 10_000;
const PICTURE_URL = /^\/api\/products\/([A-Za-z0-9-]{1,64})\/image(?:\?|$)/;

export type TabletStatus = 'ok' | 'off' | 'offline';

/** How a customer's tablet hears what to show. */
export function createTabletLink(api: Pick<KdsApiClient, 'customer' | 'customerImage'>) {
  const status = watched<TabletStatus>('ok');
  const pictures = new Map<string, Promise<string | null>>();

  return {
    status,
    /** Polls for as long as somebody listens. */
    source(deliver: DisplayListener): () => void {
      let rev: number | null = null;
      let context: DisplayContext = {};
      let delivered = '';
      let heardAt = performance.now();
      return pollHub(() => api.customer(rev), {
        pauseMs: CUSTOMER_POLL_MS,
        onAnswer(answer) {
          heardAt = performance.now();
          status.set(answer.off ? 'off' : 'ok');
          rev = answer.rev ?? null;
          if (answer.unchanged || JSON.stringify(answer) === delivered) return;
          delivered = JSON.stringify(answer);
          // The till hands on what its selling screen wrote.
          if (!answer.off) context = (answer.context as DisplayContext | null) ?? {};
          deliver((answer.state as DisplayState | null | undefined) ?? IDLE, context);
        },
        onFailure() {
          // A till that has restarted counts from 0 again, and may reach this revision with another state.
          rev = null;
          if (performance.now() - heardAt > CUSTOMER_OFFLINE_MS) status.set('offline');
        },
      });
    },
    /** A picture crosses the sealed channel once. One that failed is not asked for again. */
    resolveImage(url: string): Promise<string | null> {
      const productId = PICTURE_URL.exec(url)?.[1];
      if (!productId) return Promise.resolve(null);
      const picture =
        pictures.get(url) ??
        api.customerImage(productId).then(
          ({ contentType, base64 }) => `data:${contentType};base64,${base64}`,
          () => null,
        );
      pictures.set(url, picture);
      return picture;
    },
  };
}
