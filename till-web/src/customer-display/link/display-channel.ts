import type {
  DisplayContext,
  DisplayListener,
  DisplaySource,
  DisplayState,
} from '../../api/records/customer-display.ts';

const CHANNEL_NAME = 'kavru.customer-display.v1';

type Message =
  { kind: 'hello' } | { kind: 'state'; state: DisplayState; context: DisplayContext; at: number };

/** One road from the selling screen to displays. */
export interface DisplayPublisher {
  publish: DisplayListener;
  close(): void;
}

function openDisplayChannel(onMessage: (message: Message | null) => void) {
  try {
    const channel = new BroadcastChannel(CHANNEL_NAME);
    channel.onmessage = ({ data }) => onMessage(data);
    return { post: (message: Message) => channel.postMessage(message), close: () => channel.close() };
  } catch {
    return null;
  }
}

/** Tells the other windows of this browser, and hands each state on to the `tablets`. */
export function createCustomerDisplayLink(tablets?: DisplayPublisher): DisplayPublisher {
  let last: Message | undefined;
  const channel = openDisplayChannel((message) => {
    if (message?.kind === 'hello' && last) channel?.post(last);
  });
  return {
    publish(state, context) {
      last = { kind: 'state', state, context, at: Date.now() };
      channel?.post(last);
      tablets?.publish(state, context);
    },
    close() {
      channel?.close();
      tablets?.close();
    },
  };
}

/** A window that opens in the middle of a sale says hello, and is told the ticket at once. */
export const subscribeCustomerDisplay: DisplaySource = (listener) => {
  const channel = openDisplayChannel((message) => {
    if (message?.kind === 'state') listener(message.state, message.context);
  });
  channel?.post({ kind: 'hello' });
  return () => channel?.close();
};
