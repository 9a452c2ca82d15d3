import type { KdsScreen } from '@kavru/checkout-engine/kitchen/screens/screen-record';
import { KDS_AGE_LATE_MIN, KDS_AGE_WARN_MIN } from '@kavru/domain/cafe-report/kitchen-timing';
import { DEFAULT_COUNTRY } from '@kavru/domain/country-packs';
import { STATION_LABEL_MAX } from '@kavru/domain/input-limits';
import { isTextList, type JsonRecord } from '@kavru/domain/json-values';
import { DEFAULT_TIME_ZONE, utcOffsetMinutes } from '@kavru/domain/time/local-time';
import type { Caller, Hub } from '../listener/hub.ts';
import { invalidValue, notFound } from '../listener/refusals.ts';
import { publicScreen } from './public-screen.ts';
import type { MatchedRoute, RouteName } from './route-table.ts';
import { issueMoveTicket } from './screen-moves.ts';

/** Of a device that was admitted, whether it came sealed or with a token. */
export interface ScreenRequest {
  screen: KdsScreen;
  route: MatchedRoute;
  body: JsonRecord;
}

type Handler = (hub: Hub, request: ScreenRequest & Caller) => unknown;

const HANDLERS: Partial<Record<RouteName, Handler>> = {
  me,
  unpair,
  feed,
  seen,
  ack: (hub, request) => hub.engine.kdsAcknowledge({ ...writeOf(hub, request), ticketId: param(request, 0) }),
  ready: (hub, request) => hub.engine.kdsMarkReady(cardActionOf(hub, request)),
  recall: (hub, request) => hub.engine.kdsRecall(cardActionOf(hub, request)),
  board: ({ engine }, { screen, now }) => engine.kdsReadyBoard({ tenantId: screen.tenantId, now }),
  customer,
  customerImage,
  moveTicket: (hub, { screen, body }) => issueMoveTicket(hub, screen.screenId, body.to),
};

export function isScreenRoute({ name }: MatchedRoute): boolean {
  return name in HANDLERS;
}

export function answerScreen(hub: Hub, caller: Caller, request: ScreenRequest): unknown {
  return HANDLERS[request.route.name]!(hub, { ...request, ...caller });
}

function me(hub: Hub, { screen }: ScreenRequest) {
  const { tenantId, kind, stations } = screen;
  const { code, languages, defaultLanguage } = hub.engine.getCountryPack(tenantId);
  const { ackTimeoutS, readyDisplayMin } = hub.engine.getKdsSetting(tenantId);
  return {
    screen: publicScreen(screen),
    storeName: hub.storeName,
    ...(code !== DEFAULT_COUNTRY && { languages, defaultLanguage }),
    settings: { ackTimeoutS, readyDisplayMin, ageWarnMin: KDS_AGE_WARN_MIN, ageLateMin: KDS_AGE_LATE_MIN },
    ...(kind === 'kitchen' && screenStationLabels(hub, stations)),
  };
}

function unpair(hub: Hub, { screen: { screenId }, now }: ScreenRequest & Caller) {
  hub.engine.selfRevokeKdsScreen({ ...hub.device, screenId, now });
  hub.presence.forget(screenId);
  hub.sessions.dropScreen(screenId);
  return { ok: true };
}

function feed(hub: Hub, { screen, route: { query }, now }: ScreenRequest & Caller) {
  const { screenId, tenantId, stations } = screen;
  const { feed, servedTicketIds } = hub.engine.kdsFeed({
    screen: { screenId, tenantId },
    since: cursorOf(query.get('since')),
    epoch: query.get('epoch'),
    feedEpoch: hub.feedEpoch,
    now,
  });
  if (query.get('visible') === '1') hub.presence.recordVisibleFeed(screen);
  hub.watchdog.noteServed(servedTicketIds);
  return {
    ...feed,
    // The epoch differs once the screen's stations were edited.
    ...(feed.feedEpoch !== hub.feedEpoch && { stations }),
    ...screenStationLabels(hub, stations),
    tillTime: kdsTillTime(hub, now),
  };
}

/** What is no number gets the screen all its cards anew. */
function cursorOf(since: string | null): number | undefined {
  if (since === null) return undefined;
  return /^-?\d{1,15}$/.test(since) ? Number(since) : Number.NaN;
}

function seen(hub: Hub, request: ScreenRequest & Caller) {
  const { ticketIds } = request.body;
  if (!isTextList(ticketIds)) throw invalidValue();
  const answer = hub.engine.kdsMarkSeen({ ...writeOf(hub, request), ticketIds });
  hub.watchdog.noteSeen(ticketIds);
  return answer;
}

function customer({ customerDisplay }: Hub, { route }: ScreenRequest) {
  const { enabled, rev, state, context } = customerDisplay.snapshot();
  if (!enabled) return { off: true };
  return route.query.get('rev') === String(rev) ? { rev, unchanged: true } : { rev, state, context };
}

function customerImage({ customerDisplay }: Hub, request: ScreenRequest) {
  const image = customerDisplay.snapshot().enabled && customerDisplay.image(param(request, 0));
  if (!image) throw notFound();
  return image;
}

function writeOf({ device }: Hub, { screen: { screenId, tenantId }, ip, now }: ScreenRequest & Caller) {
  return {
    screen: { screenId, tenantId },
    deviceId: device.deviceId,
    deviceEpoch: device.deviceEpoch,
    ip,
    now,
  };
}

function cardActionOf(hub: Hub, request: ScreenRequest & Caller) {
  const [orderId, station] = [param(request, 0), param(request, 1)];
  if (!request.screen.stations.includes(station)) throw notFound();
  return { ...writeOf(hub, request), orderId, station, guard: request.body.guard };
}

function param({ route }: ScreenRequest, index: number): string {
  try {
    return decodeURIComponent(route.params[index]!);
  } catch {
    throw notFound();
  }
}

/** A screen can do without them: it gets its cards all the same. */
function screenStationLabels(hub: Hub, stations: readonly string[]) {
  const pick = (labels: Record<string, string> | null): [string, string][] =>
    Object.entries(labels ?? {})
      .map(([station, label]): [string, string] => [station, label.trim()])
      .filter(
        ([station, label]) => stations.includes(station) && label && [...label].length <= STATION_LABEL_MAX,
      );
  try {
    const { fr, ar } = hub.stationLabels();
    const arabic = pick(ar);
    return {
      stationLabels: Object.fromEntries(pick(fr)),
      ...(arabic.length > 0 && { stationLabelsAr: Object.fromEntries(arabic) }),
    };
  } catch {
    return { stationLabels: {} };
  }
}

/** A tablet's own zone is often wrong, and its rules out of date. */
function kdsTillTime({ engine, device }: Hub, now: number) {
  const timeIn = (timeZone: string) => ({ timeZone, utcOffsetMinutes: utcOffsetMinutes(timeZone, now) });
  try {
    return timeIn(engine.getLocaleSettings(device.tenantId).timeZone || DEFAULT_TIME_ZONE);
  } catch {
    return timeIn(DEFAULT_TIME_ZONE);
  }
}

/** What a tablet gets for each of its requests. */
export interface ScreenAnswers {
  me: ReturnType<typeof me>;
  feed: ReturnType<typeof feed>;
  seen: ReturnType<typeof seen>;
  card: ReturnType<Hub['engine']['kdsAcknowledge']>;
  board: ReturnType<Hub['engine']['kdsReadyBoard']>;
  customer: ReturnType<typeof customer>;
  customerImage: ReturnType<typeof customerImage>;
}
