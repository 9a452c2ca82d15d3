import type { JsonRecord } from '@kavru/domain/json-values';
import { membersOf } from '@kavru/domain/json-values';
import { b64, decodeBase64Url } from '@kavru/domain/shop-network/base64url';
import { parseSentJson } from '../../http/request-body.ts';
import { channel } from '../channel-ciphers.ts';
import { admit, authFailure } from '../listener/admission.ts';
import type { Caller, Hub } from '../listener/hub.ts';
import { ApiFail, apiError, invalidValue, notFound } from '../listener/refusals.ts';
import { KDS_BODY_MAX } from '../listener/request-body.ts';
import { matchRoute } from './route-table.ts';
import { answerScreen, isScreenRoute } from './screen-requests.ts';

const INNER_PATH_MAX = 2048;

/** Status, body, and the seconds to wait after too many requests. */
interface InnerAnswer {
  s: number;
  b: unknown;
  r?: number;
}

/** Opens one request of a session and seals its answer. Nothing in here waits, so no counter can open twice. */
export function answerSealed(hub: Hub, caller: Caller, { sid, n, c }: JsonRecord) {
  const unopened = () => authFailure(hub, caller.ip, new ApiFail(401, 'session_unknown'));
  const session = hub.sessions.get(sid);
  const sealed = decodeBase64Url(c);
  if (!session || !sealed || !hub.sessions.fresh(session, n)) throw unopened();
  const request = channel.requestEnvelope(session, n).open(sealed);
  if (request === null) throw unopened();
  hub.sessions.commit(session, n);

  const answer = innerAnswer(hub, caller, session.screenId, request);
  return { n, c: b64(channel.answerEnvelope(session, n).seal(JSON.stringify(answer))) };
}

/** A refusal travels sealed too: that is how the tablet knows that it is the till's. */
function innerAnswer(hub: Hub, caller: Caller, screenId: string, request: string): InnerAnswer {
  try {
    return { s: 200, b: answerInnerRequest(hub, caller, screenId, request) };
  } catch (error) {
    const report = (failure: unknown): void => hub.log(`kds POST /kds/api/s from ${caller.ip}`, failure);
    const { status, body, headers } = apiError(error, report);
    const retryAfter = headers['retry-after'];
    return { s: status, b: body, ...(retryAfter && { r: Number(retryAfter) }) };
  }
}

function answerInnerRequest(hub: Hub, caller: Caller, screenId: string, request: string): unknown {
  const { m, p, b } = parseInnerRequest(request);
  if ((m !== 'GET' && m !== 'POST') || typeof p !== 'string' || p.length > INNER_PATH_MAX)
    throw invalidValue();
  const route = matchRoute(m, p);
  if (!route || !isScreenRoute(route)) throw notFound();

  const screen = hub.engine.kdsChannelOf({
    tenantId: hub.device.tenantId,
    screenId,
    now: caller.now,
  })?.screen;
  if (!screen) {
    hub.sessions.dropScreen(screenId);
    throw new ApiFail(401, 'screen_unauthorized');
  }
  const body = m === 'POST' ? (b ?? {}) : {};
  if (Buffer.byteLength(JSON.stringify(body)) > KDS_BODY_MAX) throw new ApiFail(413, 'payload_too_large');
  admit(hub, caller, screen, route);
  return answerScreen(hub, caller, { screen, route, body: membersOf(body) });
}

function parseInnerRequest(text: string): JsonRecord {
  try {
    return membersOf(parseSentJson(text));
  } catch {
    throw invalidValue();
  }
}
