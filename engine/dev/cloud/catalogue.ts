import { isDeepStrictEqual } from 'node:util';
import type { Db } from '@kavru/checkout-engine/store/db';
import { sha256Hex } from '@kavru/domain/ids-and-hashes';
import { asText, isFilledText, type JsonRecord, recordsIn } from '@kavru/domain/json-values';
import { isPlainAmount } from '@kavru/domain/money';
import { Refusal, type Routes, recordIn, textIn } from './calls.ts';
import { type Kept, shelf } from './memory.ts';
import { getOutlet, listOutlets } from './outlets.ts';

// Products, their photos, and what an outlet does otherwise than the shop.

/** Products and overrides share a shelf because a till reads both with one cursor. */
interface Entry {
  productId: string;
  /** Only an override has one. */
  outletId?: string;
  state: JsonRecord;
  updatedBy: string;
  updatedAt: string;
  /** Of a product that was put into the feed again without a change. Otherwise its place there is its version. */
  version?: number;
}

const PRODUCTS = 'products';
const OVERRIDES = 'overrides';

const catalogue = shelf<Entry>('catalogue');
/** By till, the tax categories that it last said it has. */
const taxNames = shelf<{ names: string[] }>('tax-names');
const photos = shelf<{ base64: string }>('photos');

const versionOf = ({ version, seq }: Kept<Entry>) => version ?? seq;

function told({ state, seq, version = seq, ...entry }: Kept<Entry>): JsonRecord {
  return { ...state, ...entry, version };
}

/** Of two changes made on one version, the first to arrive holds. */
function rule(db: Db, proposal: JsonRecord, updatedBy: string): object {
  const productId = textIn(proposal, 'productId');
  const held = catalogue.get(db, productId, PRODUCTS);
  // What a proposal leaves out stays as it is.
  const state = { ...held?.state, ...recordIn(proposal, 'product') };
  if (held && isDeepStrictEqual(held.state, state))
    return { productId, status: 'unchanged', version: versionOf(held) };
  if (held && versionOf(held) !== proposal.baseVersion) {
    return {
      productId,
      status: 'conflict',
      reason: 'stale_version',
      version: versionOf(held),
      current: told(held),
    };
  }
  if (isFilledText(state.imageHash) && !photos.get(db, state.imageHash))
    return { productId, status: 'pending' };
  const entry = { productId, state, updatedBy, updatedAt: new Date().toISOString() };
  return { productId, status: 'applied', version: catalogue.put(db, productId, entry, PRODUCTS).seq };
}

/** A till skips a product whose tax category it lacks. Once it has one of that name, it is offered the product again. */
function hearTaxCategories(db: Db, deviceId: string, categories: JsonRecord[]): void {
  const names = categories.map((category) => textIn(category, 'name').toLowerCase());
  const before = taxNames.get(db, deviceId)?.names ?? names;
  taxNames.put(db, deviceId, { names });
  const added = names.filter((name) => !before.includes(name));
  if (added.length === 0) return;
  for (const held of catalogue.list(db, PRODUCTS)) {
    if (!added.includes(asText(held.state.taxCategoryName).toLowerCase())) continue;
    catalogue.put(db, held.productId, { ...held, version: versionOf(held) }, PRODUCTS);
  }
}

/** Gives nothing when the outlet already does so. */
function override(db: Db, change: JsonRecord, updatedBy: string): Kept<Entry>[] {
  const { outletId } = getOutlet(db, textIn(change, 'outletId'));
  const productId = textIn(change, 'productId');
  if (!catalogue.get(db, productId, PRODUCTS)) throw new Refusal(404, 'product_not_found');
  const state = { unitPrice: change.unitPrice ?? null, listed: change.listed !== false };
  if (state.unitPrice !== null && !isPlainAmount(state.unitPrice)) throw new Refusal(400, 'bad_request');

  const id = `${outletId} ${productId}`;
  const before = catalogue.get(db, id, OVERRIDES)?.state ?? { unitPrice: null, listed: true };
  if (isDeepStrictEqual(before, state)) return [];
  const entry = { productId, outletId, state, updatedBy, updatedAt: new Date().toISOString() };
  return [catalogue.put(db, id, entry, OVERRIDES)];
}

export const catalogueRoutes: Routes = {
  'POST /v1/catalogue/changes': ({ db, till, body }) => {
    const { name } = getOutlet(db, till.outletId);
    hearTaxCategories(db, till.deviceId, recordsIn(body.taxCategories));
    return { results: recordsIn(body.proposals).map((proposal) => rule(db, proposal, name)) };
  },

  'GET /v1/catalogue/changes': ({ db, till, query }) => {
    const { records, cursor, more } = catalogue.page(db, query.get('since'));
    return {
      products: records.filter(({ outletId }) => outletId === undefined).map(told),
      outletOverrides: records.filter(({ outletId }) => outletId === till.outletId).map(told),
      version: cursor,
      more,
    };
  },

  'PUT /v1/catalogue/images': ({ db, body }) => {
    const base64 = textIn(body, 'data');
    const hash = sha256Hex(Buffer.from(base64, 'base64'));
    photos.put(db, hash, { base64 });
    return { hash };
  },

  'GET /v1/catalogue/images/:id': ({ db, id }) => {
    const photo = photos.get(db, id);
    if (!photo) throw new Refusal(404, 'not_found');
    return Buffer.from(photo.base64, 'base64');
  },

  'GET /v1/catalogue/outlet-overrides': ({ db }) => ({
    outlets: listOutlets(db),
    overrides: catalogue.list(db, OVERRIDES).map(told),
  }),

  'POST /v1/catalogue/outlet-overrides': ({ db, body }) => {
    const changed = recordsIn(body.changes).flatMap((change) =>
      override(db, change, textIn(body, 'changedBy')),
    );
    return { changed: changed.length, overrides: changed.map(told) };
  },
};
