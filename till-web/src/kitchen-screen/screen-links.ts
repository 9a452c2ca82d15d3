import { decodeBase64Url } from '@kavru/domain/shop-network/base64url';
import { KEY_BYTES } from '@kavru/domain/shop-network/channel-labels';
import type { MoveTicket } from './hub/key-exchanges.ts';
import { typedPairingCode } from './pairing/pairing-code.ts';

// What may stand behind the "#" of a tablet's address.

const MOVE_LINK = /^#move=([\w-]{1,64})\.([\w-]{43})$/;

export function parseMoveLink(fragment: string): MoveTicket | null {
  const [, screenId, ticket] = MOVE_LINK.exec(fragment) ?? [];
  return screenId && ticket && decodeBase64Url(ticket, KEY_BYTES) ? { screenId, ticket } : null;
}

export function moveLink(destination: string, { screenId, ticket }: MoveTicket): string {
  return `http://${destination}/kds/#move=${encodeURIComponent(screenId)}.${ticket}`;
}

/** What the QR code at the till holds. */
export function parsePairLink(fragment: string): { code: string; brand: string | null } | null {
  if (!fragment.startsWith('#pair=')) return null;
  const fields = new URLSearchParams(fragment.slice(1));
  const code = typedPairingCode(fields.get('pair') ?? '');
  return code ? { code, brand: fields.get('brand') } : null;
}
