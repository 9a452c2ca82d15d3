/** What people see of the product: names, colours, links. A brand never changes behaviour. */
export interface Brand {
  readonly id: BrandId;
  readonly productName: string;
  /** Also the name of a store that has none yet. */
  readonly tillProductName: string;
  readonly domains: {
    readonly landing: string;
    readonly app: string;
    readonly admin: string;
    readonly download: string;
    readonly help: string;
  };
  readonly support: { readonly email: string };
  readonly colours: { readonly primary: string; readonly accent: string };
  readonly desktop: {
    readonly appId: string;
    readonly publisherName: string;
    readonly artifactPrefix: string;
    readonly feedUrl: string;
    readonly bucket: string;
  };
}

export type BrandId = 'kavru' | 'dunmo';

/** A brand was asked for that does not exist. The till does not start under a guessed one. */
export class BrandConfigError extends Error {
  override readonly name = 'BrandConfigError';
}

export const DEFAULT_BRAND_ID: BrandId = 'kavru';

/**
 * Both brands. The addresses stand under the reserved domain `.example` until whoever deploys a brand puts its
 * own here.
 */
export const BRANDS: Readonly<Record<BrandId, Brand>> = deepFreeze({
  kavru: {
    id: 'kavru',
    productName: 'Kavru',
    tillProductName: 'Kavru Caisse',
    domains: {
      landing: 'https://www.kavru.example',
      app: 'https://app.kavru.example',
      admin: 'https://admin.kavru.example',
      download: 'https://download.kavru.example',
      help: 'https://help.kavru.example',
    },
    support: { email: 'support@kavru.example' },
    colours: { primary: '#0a60d8', accent: '#0b4fb0' },
    desktop: {
      appId: 'example.kavru.caisse',
      publisherName: 'Kavru',
      artifactPrefix: 'Kavru-Caisse',
      feedUrl: 'https://download.kavru.example/desktop',
      bucket: 'kavru-downloads',
    },
  },
  dunmo: {
    id: 'dunmo',
    productName: 'Dunmo',
    tillProductName: 'Dunmo Caisse',
    domains: {
      landing: 'https://www.dunmo.example',
      app: 'https://app.dunmo.example',
      admin: 'https://admin.dunmo.example',
      download: 'https://download.dunmo.example',
      help: 'https://help.dunmo.example',
    },
    support: { email: 'support@dunmo.example' },
    colours: { primary: '#f04e00', accent: '#c94100' },
    desktop: {
      appId: 'example.dunmo.caisse',
      publisherName: 'Dunmo',
      artifactPrefix: 'Dunmo-Caisse',
      feedUrl: 'https://download.dunmo.example/desktop',
      bucket: 'dunmo-downloads',
    },
  },
});

export function isBrandId(v: unknown): v is BrandId {
  return typeof v === 'string' && Object.hasOwn(BRANDS, v);
}

/** The brand that a process is configured for. A value that is set but unknown never falls back to the default. */
export function brandFromEnv(env: Readonly<Record<string, string | undefined>>): Brand {
  const given = env.KAVRU_BRAND ?? '';
  const id = given.trim().toLowerCase();
  if (id === '') return BRANDS[DEFAULT_BRAND_ID];
  if (!isBrandId(id)) {
    const known = Object.keys(BRANDS).join(', ');
    throw new BrandConfigError(
      `KAVRU_BRAND=${JSON.stringify(given)} is not a known brand (expected one of: ${known})`,
    );
  }
  return BRANDS[id];
}

function deepFreeze<T extends object>(record: T): T {
  for (const member of Object.values(record)) {
    if (typeof member === 'object' && member !== null) deepFreeze(member);
  }
  return Object.freeze(record);
}
