import { type CafeShop, openCafeShop } from '../cafe-shop.ts';

const overTheWire = <Value>(value: Value): Value => JSON.parse(JSON.stringify(value));

/** Pairs a till with a hub whose screens are on, without any network. The link is pending until its first round. */
export function linkTill(hub: CafeShop, till: CafeShop, hubPort = 4318): string {
  const { code } = hub.engine.issueKdsPairingCode({
    ...hub.atTill,
    kind: 'till',
    stations: [],
    label: 'Caisse',
  });
  const identity = { ...till.config, storeName: 'Terrasse' };
  const { screenId, token, macKey } = hub.engine.pairKdsScreen({ ...hub.atTill, code, till: identity });
  hub.engine.confirmKdsScreen({ ...hub.atTill, screenId, addresses: [] });
  till.engine.saveCafeLink({
    ...till.atTill,
    hubHost: '127.0.0.1',
    hubPort,
    hubToken: token,
    hubMacKey: macKey!,
    screenId,
    hubDeviceId: hub.device.deviceId,
    hubName: 'Comptoir',
    verifyNumber: 42,
    hubCertFp: null,
  });
  return screenId;
}

/** A hub and two secondaries, each with its own data. Nothing travels between them unless the test says so. */
export function openCafeTills() {
  const hub = openCafeShop();
  const [terrace, bar] = [openCafeShop({}, hub), openCafeShop({}, hub)];
  hub.engine.setKdsSetting({ ...hub.atTill, enabled: true });

  /** The first half of a round: the hub has answered, and the till takes the answer in by `apply`. */
  const ask = (till: CafeShop, now = Date.now(), tillNow = now) => {
    const request = till.engine.cafeSyncRequest({ ...till.config, now: tillNow })!;
    const { body, pushCursor } = overTheWire(request);
    const { screenId } = till.engine.getCafeLink(till.tenantId)!;
    const answer = overTheWire(
      hub.engine.cafeHubSync({ ...hub.atTill, screenId, body, hubName: 'Comptoir', now }),
    );
    const apply = (response: unknown = answer) =>
      till.engine.cafeSyncApply({ ...till.atTill, response, pushCursor, now: tillNow });
    return { body, answer, apply };
  };
  const round = (till: CafeShop, now?: number, tillNow?: number) => ask(till, now, tillNow).apply();
  /** Enough rounds for anything to get anywhere. */
  const settle = (now?: number): void => {
    for (let times = 0; times < 4; times += 1) for (const till of [terrace, bar]) round(till, now);
  };
  const requestOrder = (till: CafeShop, orderId: string) => {
    const revision = till.detail(orderId).order.currentRevision;
    return till.engine.requestCafeHandover({ ...till.atTill, orderId, revision, fresh: true })!;
  };

  for (const till of [terrace, bar]) linkTill(hub, till);
  settle();
  return { hub, terrace, bar, all: [hub, terrace, bar], ask, round, settle, requestOrder };
}

/** All orders that a till would tell another of, by their id: equal on two tills that agree. */
export function ordersAt({ engine, tenantId, device }: CafeShop) {
  const { orders } = engine.buildCafeReplicaBatch({ tenantId, myDeviceId: device.deviceId, since: 0 });
  return Object.fromEntries(orders.map((replica) => [replica.order.orderId, replica]));
}
