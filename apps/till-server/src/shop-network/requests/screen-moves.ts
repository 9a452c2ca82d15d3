import type { JsonRecord } from '@kavru/domain/json-values';
import { b64 } from '@kavru/domain/shop-network/base64url';
import { channel, DUMMY_KEY } from '../channel-ciphers.ts';
import { admit, assertAtOneAddress, authFailure, type Bearer } from '../listener/admission.ts';
import type { Caller, Hub } from '../listener/hub.ts';
import { invalidValue } from '../listener/refusals.ts';
import { agreeWith, assertVersion, bytesField, keyField, screenIdField } from './key-exchange.ts';
import { publicScreen } from './public-screen.ts';
import type { MatchedRoute } from './route-table.ts';

// The two ways in which a tablet that is paired already gets a new channel key.

/** For a tablet that has only a token. The token serves until the first handshake, in case this answer is lost. */
export function upgradeScreen(
  hub: Hub,
  caller: Caller,
  { screen, token, route, body }: Bearer & { route: MatchedRoute; body: JsonRecord },
) {
  const { screenId } = screen;
  assertVersion(body);
  const eT = keyField(body.e);
  admit(hub, caller, screen, route);

  const { dh, eH } = agreeWith(eT);
  const meeting = { hub: hub.hubId, screenId, eT, eH };
  const channelKey = channel.upgradeKey(dh, token.split('.')[2] ?? '', meeting);
  hub.engine.secureKdsScreen({ ...hub.device, ...caller, screenId, transport: 'sealed', channelKey });
  hub.sessions.dropScreen(screenId);
  return { e: eH, mac: b64(channel.upgradeAnswer(channelKey, meeting)) };
}

/** A browser keeps a pairing for one address only. The ticket takes it to another; without `to`, these are listed. */
export function issueMoveTicket(hub: Hub, screenId: string, to: unknown) {
  const addrs = hub.addresses();
  if (to === undefined) return { addrs };
  if (typeof to !== 'string' || !addrs.includes(to)) throw invalidValue();
  return { ticket: b64(hub.sessions.issueTicket(screenId, to)), to };
}

/** Redeems a ticket, through the address for which it was issued. */
export function moveScreen(hub: Hub, caller: Caller, body: JsonRecord, host: string) {
  assertVersion(body);
  const opening = { hub: hub.hubId, screenId: screenIdField(body.s), eT: keyField(body.e) };
  const { screenId } = opening;
  const mac = bytesField(body.mac);

  const issued = hub.sessions.ticketOf(screenId);
  const { ticket, dest } = issued ?? { ticket: DUMMY_KEY, dest: '-' };
  const proven = channel.macEqual(mac, channel.moveProof(ticket, opening, dest));
  const reachedAt = host.includes(':') ? host.toLowerCase() : `${host.toLowerCase()}:80`;
  if (!proven || !issued || dest !== reachedAt) throw authFailure(hub, caller.ip);
  assertAtOneAddress(hub, screenId, caller.ip);
  hub.sessions.spendTicket(screenId);

  const { dh, eH } = agreeWith(opening.eT);
  const meeting = { ...opening, eH };
  const channelKey = channel.moveScreenKey(dh, ticket, meeting);
  const screen = hub.engine.rekeyKdsScreen({ ...hub.device, ...caller, screenId, channelKey });
  hub.sessions.dropScreen(screenId);
  const envelope = channel.moveEnvelope(channel.moveAnswerKey(dh, ticket, meeting), meeting);
  return { e: eH, c: b64(envelope.seal(JSON.stringify(publicScreen(screen)))) };
}
