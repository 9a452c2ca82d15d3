import type { KdsScreen } from '@kavru/checkout-engine/kitchen/screens/screen-record';
import { lanLocalName } from '@kavru/domain/shop-network/addresses';
import type { Till } from '../http/route-context.ts';
import { screensOfStation } from './watchdog/presence.ts';

// The shop network as the people at the till see it: on the management pages, beside the print jobs, in diagnostics.

type NetworkOfTill = Pick<Till, 'engine' | 'config' | 'shopNetwork'>;

const KDS_CONFLICT_SHOWN_MS = 24 * 3_600_000;

export function screenView({ engine, shopNetwork }: NetworkOfTill, screen: KdsScreen) {
  const { screenId, kind, stations, label, status, till } = screen;
  const { lastSeenAt, lastIp, conflictAt, verifyNumber, pairIp, pendingExpiresAt, pairedAt, confirmedAt } =
    screen;
  return {
    screenId,
    kind,
    stations,
    label,
    status,
    online: shopNetwork.screenOnline(screenId),
    lastSeenAt,
    lastIp,
    conflictAt,
    verifyNumber,
    pairIp,
    pendingExpiresAt,
    pairedAt,
    confirmedAt,
    ...(till && {
      till: { prefix: till.prefix, name: till.name },
      openOrders: openOrderRefs(engine, screen),
    }),
    secure: screen.transport !== undefined && !screen.upgradePending,
  };
}

/** What would stay with that till alone if it were unpaired. One that joined anew is only there by its last entry. */
function openOrderRefs(engine: NetworkOfTill['engine'], { tenantId, screenId, till }: KdsScreen): string[] {
  const { screens } = engine.listKdsScreens(tenantId);
  const last = screens.findLast((other) => other.till?.deviceId === till?.deviceId);
  return till?.deviceId && last?.screenId === screenId
    ? engine.openOrdersOfTill(tenantId, till.deviceId).map(({ orderRef }) => orderRef)
    : [];
}

export function securityView({ engine, config, shopNetwork }: NetworkOfTill) {
  const hubId = engine.lanIdentity(config.tenantId).fingerprint;
  const { advertised, networkProfile } = shopNetwork;
  return {
    hubId,
    localName: lanLocalName(hubId),
    advertised,
    networkProfile,
    ...engine.getKdsSecurity(config.tenantId),
  };
}

/** The stations at this very moment. */
export function stationsView({ engine, config: { tenantId }, shopNetwork }: NetworkOfTill) {
  const active = engine.listKdsScreens(tenantId).screens.filter(({ status }) => status === 'active');
  return engine.listKdsStationRoutes(tenantId).map(({ station }) => ({
    station,
    route: engine.effectiveKitchenRoute(tenantId, station),
    screens: screensOfStation(station, active).length,
    online: shopNetwork.listening && shopNetwork.presence.isOnline(station, active),
  }));
}

/** What the watchdog found at its last pass, and the credentials that were lately used from two places. */
export function kitchenScreensView({ engine, config, shopNetwork }: NetworkOfTill) {
  const { stations, failing } = shopNetwork.watchdog.report();
  return {
    stations: stations.map(({ fallbacks10m, unackedFallbacks10m, ...station }) => ({
      ...station,
      fallbackCount10m: fallbacks10m,
      unackedFallbackCount10m: unackedFallbacks10m,
    })),
    conflicts: engine
      .listKdsScreens(config.tenantId)
      .screens.flatMap(({ screenId, label, conflictAt }) =>
        conflictAt && Date.now() - Date.parse(conflictAt) <= KDS_CONFLICT_SHOWN_MS
          ? { screenId, label, conflictAt }
          : [],
      ),
    watchdogFailing: failing,
    clockBehind: engine.getCafeLink(config.tenantId)?.lastError === 'clock_behind',
  };
}
