import { maskPhone } from '@kavru/checkout-engine/kitchen/counter/hand-over';

/** A way to a customer's phone. A send that fails throws. */
export interface NotifyTransport {
  name: string;
  send(message: { notificationId: string; to: string; body: string }): Promise<void>;
}

/** For trying the road out: it reaches nobody. */
const logTransport: NotifyTransport = {
  name: 'log',
  async send({ notificationId, to, body }) {
    console.log(`[notify:log] ${notificationId} to ${maskPhone(to)}: ${body}`);
  },
};

const TRANSPORTS: readonly NotifyTransport[] = [logTransport];

/** Without one, the till takes no phone numbers. */
export function notifyTransportFromEnv(environment: NodeJS.ProcessEnv = process.env): NotifyTransport | null {
  const wanted = environment.KAVRU_NOTIFY_TRANSPORT?.trim().toLowerCase();
  return TRANSPORTS.find(({ name }) => name === wanted) ?? null;
}
