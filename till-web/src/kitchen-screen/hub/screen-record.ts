import { isTextList, membersOf } from '@kavru/domain/json-values';

const STORAGE_KEY = 'kavru.kds';
const KINDS = ['kitchen', 'ready_display', 'customer_display'] as const;

/** What the till has made of this tablet. */
export interface ScreenFacts {
  screenId: string;
  kind: (typeof KINDS)[number];
  stations: string[];
  label: string;
}

/** The key of a sealed channel, and the id of the hub at its other end. */
export interface ChannelCredential {
  key: string;
  hub: string;
}

export interface KdsScreenRecord extends ScreenFacts, Partial<ChannelCredential> {
  status: 'pending' | 'active';
  /** Shown until a manager has confirmed the screen. */
  verifyNumber: number | null;
  /** All that a screen from before the sealed channel has, until it is upgraded. */
  token?: string;
}

export function screenFactsOf(value: unknown): ScreenFacts | null {
  const { screenId, kind: named, stations, label } = membersOf(value);
  const kind = KINDS.find((known) => known === named);
  if (typeof screenId !== 'string' || !kind || !isTextList(stations) || typeof label !== 'string')
    return null;
  return { screenId, kind, stations, label };
}

export function readScreenRecord(): KdsScreenRecord | null {
  try {
    const stored = membersOf(JSON.parse(localStorage.getItem(STORAGE_KEY) ?? 'null'));
    const facts = screenFactsOf(stored);
    const { status, verifyNumber, key, hub, token } = stored;
    const credential = {
      ...(typeof key === 'string' && typeof hub === 'string' && { key, hub }),
      ...(typeof token === 'string' && { token }),
    };
    if (!facts || (status !== 'pending' && status !== 'active') || Object.keys(credential).length === 0)
      return null;
    return {
      ...facts,
      status,
      verifyNumber: typeof verifyNumber === 'number' ? verifyNumber : null,
      ...credential,
    };
  } catch {
    return null;
  }
}

/** Null forgets the pairing. */
export function writeScreenRecord(record: KdsScreenRecord | null): void {
  try {
    if (record) localStorage.setItem(STORAGE_KEY, JSON.stringify(record));
    else localStorage.removeItem(STORAGE_KEY);
  } catch {
    // Without storage the screen works until the page is loaded again.
  }
}
