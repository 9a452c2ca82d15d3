import { findHub } from './find-till.ts';
import { createKdsApiClient, type Me } from './hub/hub-client.ts';
import type { MoveTicket } from './hub/key-exchanges.ts';
import { type KdsScreenRecord, readScreenRecord, writeScreenRecord } from './hub/screen-record.ts';
import { applyServerLanguages } from './language/screen-language.ts';
import type { ScreenText } from './language/texts-en.ts';
import { showScreenBrand } from './screen-brand.ts';
import { parseMoveLink, parsePairLink } from './screen-links.ts';
import { watched } from './watched.ts';

const REDISCOVERY_TICK_MS = 5000;
const REDISCOVERY_SILENCE_MS = 15_000;
const REDISCOVERY_MIN_GAP_MS = 30_000;

interface ScreenState {
  /** The storage holds only a copy: a browser that refuses it works until the page is loaded again. */
  record: KdsScreenRecord | null;
  /** From the confirmation of the pairing. */
  me: Me | null;
  /** Why the screen has to pair. */
  notice: ScreenText | null;
  /** The code form was asked for. A pairing that the tablet has stays until the new one has succeeded. */
  offered: { code: string } | null;
  moving: boolean;
  searching: boolean;
}

export type ScreenLife = ReturnType<typeof createScreenLife>;

/** What a tablet is to its till, from its pairing over every change of address until it is revoked. */
export function createScreenLife() {
  const state = watched<ScreenState>({
    record: readScreenRecord(),
    me: null,
    notice: null,
    offered: null,
    moving: false,
    searching: false,
  });
  const change = (changes: Partial<ScreenState>) => state.set({ ...state.get(), ...changes });
  let searchedAt = Number.NEGATIVE_INFINITY;

  function keep(record: KdsScreenRecord | null, more: Partial<ScreenState> = {}): void {
    writeScreenRecord(record);
    change({ record, me: null, notice: null, ...more });
  }

  const api = createKdsApiClient({
    screen: () => state.get().record,
    onLanguages: applyServerLanguages,
    onSecured(credential) {
      const { record, me } = state.get();
      if (!record) return;
      const { token: _spent, ...rest } = record;
      keep({ ...rest, ...credential }, { me });
    },
    onUnpaired() {
      if (state.get().record?.status !== 'active') return;
      keep(null, { notice: 'Écran non associé ou révoqué — associez-le de nouveau depuis la caisse' });
    },
  });

  function followLink(): void {
    const { hash, pathname, search } = window.location;
    if (!hash) return;
    history.replaceState(null, '', pathname + search);
    const [move, pairing] = [parseMoveLink(hash), parsePairLink(hash)];
    if (move) void arrive(move);
    if (!pairing) return;
    showScreenBrand(pairing.brand);
    change({ offered: { code: pairing.code } });
  }

  /** At the till's new address the screen is active at once: it has shown its key at the old one. */
  async function arrive(ticket: MoveTicket): Promise<void> {
    change({ moving: true });
    const moved = await api.redeemMove(ticket, `${location.hostname}:${location.port || '80'}`);
    if (!moved) {
      return change({
        moving: false,
        notice:
          "L'écran n'a pas pu rejoindre la caisse à sa nouvelle adresse — associez-le de nouveau depuis la caisse",
      });
    }
    const { screen, key, hub, brand } = moved;
    showScreenBrand(brand);
    keep({ ...screen, key, hub, status: 'active', verifyNumber: null }, { moving: false });
  }

  async function searchWhenSilent(): Promise<void> {
    const { record, searching, offered } = state.get();
    if (searching || offered || record?.status !== 'active' || !record.key || !record.hub) return;
    if (api.silentForMs() < REDISCOVERY_SILENCE_MS) return;
    if (performance.now() - searchedAt < REDISCOVERY_MIN_GAP_MS) return;
    searchedAt = performance.now();
    change({ searching: true });
    const { screenId, key, hub } = record;
    const found = await findHub({ screenId, key, hub, host: location.hostname, port: location.port || '80' });
    change({ searching: false });
    if (!found || state.get().record?.key !== key) return;
    // The move gives the screen a new key. With the old one this address would believe itself paired for ever.
    writeScreenRecord(null);
    location.replace(found.url);
  }

  return {
    api,
    state,
    /** Until the returned function is called. */
    start(): () => void {
      followLink();
      window.addEventListener('hashchange', followLink);
      const timer = setInterval(searchWhenSilent, REDISCOVERY_TICK_MS);
      return () => {
        window.removeEventListener('hashchange', followLink);
        clearInterval(timer);
      };
    },
    offerPairing: () => change({ offered: { code: '' } }),
    withdrawOffer: () => change({ offered: null }),
    awaitConfirmation: (record: KdsScreenRecord) => keep(record, { offered: null }),
    confirmed: (record: KdsScreenRecord, me: Me) => keep(record, { me }),
    unpaired: (notice: ScreenText | null = null) => keep(null, { notice }),
  };
}
