/*
 * Runs syncCatalogue between a till's real engine and a scripted cloud, in the order of the
 * exchange: the till's changes go out, the cloud's catalogue comes in, missing pictures follow.
 * Tests edit products, script the cloud's answers and then compare the counts with what the engine
 * holds and what the cloud was asked. Each test gets a new shop, but the count of vain picture
 * requests belongs to the imported module and outlives a single test.
 */
import { writeFileSync } from 'node:fs';
import { sha256Hex } from '@kavru/domain/ids-and-hashes';
import type { JsonRecord } from '@kavru/domain/json-values';
import { addTax, editProduct } from '@kavru/tests/support/catalogue';
import { type LinkedShop, openLinkedShop } from '@kavru/tests/support/cloud/linked-shop';
import { refusal } from '@kavru/tests/support/cloud/scripted-cloud';
import { openTestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { syncCatalogue } from './catalogue-sync.ts';
import { credentialPathFor } from './device-credential.ts';

const PROPOSE = 'POST /v1/catalogue/changes';
const PULL = 'GET /v1/catalogue/changes';
const UPLOAD = 'PUT /v1/catalogue/images';
const DOWNLOAD = 'GET /v1/catalogue/images/:hash';
/**
 * Has to equal the tax that beforeEach adds, since a test compares the sent categories with it
 * field by field. cloudState names it too, because a product whose tax the till lacks cannot be
 * placed.
 */
const VAT = { name: 'vat20', ratePercent: '20', inclusive: true, effectiveFrom: '2026-01-01' };

let shop: LinkedShop;
beforeEach(async () => {
  shop = await openLinkedShop();
  addTax(shop, 'vat20', '20', true);
});

const sync = () => syncCatalogue(shop.engine, shop.client, shop.config);
const edit = (sku: string, unitPrice = '10.00', more: object = {}) =>
  editProduct(shop, sku, { unitPrice, ...more });
const priceOf = (productId: string) => shop.engine.getProduct(productId, shop.tenantId).unitPrice;
/**
 * The limit of 500 lies above the 450 edits of the largest test, so no waiting change is cut off.
 */
const waiting = () => shop.engine.listCatalogueProposals(shop.tenantId, 500).proposals;
const proposalsOf = (body: JsonRecord) => body.proposals as JsonRecord[];
/**
 * One number for each request, so the list shows the portions as well as the total.
 */
const proposed = () => shop.cloud.requestsTo(PROPOSE).map(({ body }) => proposalsOf(body).length);
/** What the cloud says about a product. */
const cloudState = (productId: string, version: number, more: object = {}) => ({
  productId,
  version,
  sku: 'THE',
  nameFr: 'Thé',
  unit: 'piece',
  unitPrice: '12.00',
  taxCategoryName: VAT.name,
  ...more,
});

describe('what was changed at the till', () => {
  it('goes to the cloud in portions, once, and with the taxes that it names', async () => {
    for (let product = 0; product < 450; product += 1) edit(`P${product}`);
    expect(await sync()).toMatchObject({ ok: true, proposed: 450, accepted: 450, version: 0 });
    // The third portion of 50 is below the 200 of a full one, which ends the loop without another
    // empty request.
    expect(proposed()).toEqual([200, 200, 50]);
    expect(waiting()).toEqual([]);
    await sync();
    // Index 3 is the first request of the second sync. It goes out without proposals, because the
    // cloud still has to learn the tax categories.
    expect(shop.cloud.requestsTo(PROPOSE)[3]?.body).toEqual({ proposals: [], taxCategories: [VAT] });
  });

  it('is not lost when it is changed again while the cloud rules on it', async () => {
    const tea = edit('THE');
    const coffee = edit('CAFE');
    const milk = edit('LAIT');
    // These edits happen after the till has listed its proposals and before it reads the rulings,
    // so the rulings on coffee and milk concern revisions that are no longer the latest.
    shop.cloud.answer(PROPOSE, () => {
      edit('CAFE', '11.00');
      edit('LAIT', '7.00');
      return {
        body: {
          results: [
            { productId: tea, status: 'conflict', reason: 'stale_version', current: cloudState(tea, 4) },
            {
              productId: coffee,
              status: 'conflict',
              reason: 'stale_version',
              current: cloudState(coffee, 4, { sku: 'CAFE' }),
            },
            { productId: milk, status: 'applied', version: 2 },
            { productId: 'unknown', status: 'applied', version: 9 },
          ],
        },
      };
    });
    // Tea takes the cloud's 12.00 and is the one product applied. Coffee counts as a conflict but
    // keeps its newer 11.00. Milk's sent revision is accepted while 7.00 goes on waiting. The
    // ruling on the unknown product is passed over, since nothing was sent for it.
    expect(await sync()).toMatchObject({ ok: true, conflicts: 2, accepted: 1, applied: 1 });
    expect([tea, coffee, milk].map(priceOf)).toEqual(['12.00', '11.00', '7.00']);
    expect(
      waiting()
        .map((proposal) => proposal.productId)
        .sort(),
    ).toEqual([coffee, milk].sort());
  });

  it('is not taken for somebody else’s when the ruling on it got lost and it was changed again', async () => {
    const tea = edit('THE', '11.00');
    let held: JsonRecord | undefined;
    let version = 1;
    shop.cloud.answer(PROPOSE, ({ body }) => {
      const results = proposalsOf(body).map(({ productId, baseVersion, product }) => {
        // The first proposal is taken whatever its base. After that, one that does not build on
        // the current version gets the held state back as a conflict.
        if (held && baseVersion !== version) {
          const current = { ...held, productId, version };
          return { productId, status: 'conflict', reason: 'stale_version', version, current };
        }
        held = product as JsonRecord;
        version += 1;
        return { productId, status: 'applied', version };
      });
      return { body: { results } };
    });
    // The cloud takes 11.00 in as version 2, but the till never hears of it and goes on with its
    // old base version.
    shop.cloud.next(PROPOSE, { lost: 'answer' });
    expect(await sync()).toMatchObject({ ok: false, error: 'unreachable' });
    edit('THE', '13.00');
    // The conflict shows the till its own 11.00, so it acknowledges that revision with version 2
    // and proposes 13.00 again in the same sync. Without that recognition 13.00 would lose against
    // the till's own earlier price.
    expect(await sync()).toMatchObject({ ok: true, conflicts: 0 });
    expect([priceOf(tea), held?.unitPrice, waiting()]).toEqual(['13.00', '13.00', []]);
  });

  it('is not proposed for ever when the cloud refuses it or this till cannot take the answer', async () => {
    const refused = edit('A');
    const clashing = edit('B');
    const lost = edit('C');
    shop.cloud.answer(PROPOSE, () => ({
      body: {
        results: [
          { productId: refused, status: 'invalid' },
          { productId: clashing, status: 'conflict', reason: 'sku_taken' },
          {
            productId: lost,
            status: 'conflict',
            reason: 'stale_version',
            current: cloudState(lost, 3, { taxCategoryName: 'TVA 7 %' }),
          },
        ],
      },
    }));
    // A is rejected. B and C are the two conflicts, and C is also skipped because the till has no
    // tax called "TVA 7 %". All three are acknowledged, or they would come back at each sync.
    expect(await sync()).toMatchObject({ rejected: 1, conflicts: 2, skipped: 1, applied: 0 });
    expect(waiting()).toEqual([]);
  });

  it('waits while the cloud holds it back', async () => {
    for (let product = 0; product < 201; product += 1) edit(`P${product}`);
    shop.cloud.answer(PROPOSE, ({ body }) => ({
      body: { results: proposalsOf(body).map(({ productId }) => ({ productId, status: 'pending' })) },
    }));
    // A full portion normally leads to another request. Here all 200 rulings are pending, so the
    // loop stops at once: the same 200 would only be listed again. The 201st change has not been
    // offered yet.
    expect(await sync()).toMatchObject({ ok: true, proposed: 200, imagesPending: 200 });
    expect(waiting()).toHaveLength(201);
  });
});

describe('pictures', () => {
  const bytes = Buffer.from('ffd8ffe0', 'hex');
  const hash = sha256Hex(bytes);
  const photo = { image: bytes.toString('base64') };

  it('go before the product that shows them, each once', async () => {
    edit('A', '1.00', photo);
    edit('B', '1.00', photo);
    shop.cloud.answer(UPLOAD, () => ({}));
    await sync();
    // Both products show the same picture, so a second upload would stand in the place of the
    // proposal here.
    const [upload, proposal] = shop.cloud.requests;
    expect(upload).toMatchObject({ route: UPLOAD, body: { data: photo.image } });
    expect(proposalsOf(proposal!.body)).toMatchObject([
      { product: { imageHash: hash } },
      { product: { imageHash: hash } },
    ]);
  });

  it('are left out for a cloud that keeps none, and end the exchange without one', async () => {
    edit('A', '1.00', photo);
    shop.cloud.next(UPLOAD, { lost: 'request' });
    // A cloud out of reach ends the exchange before anything is proposed, so the change stays
    // whole for the next sync.
    expect(await sync()).toMatchObject({ ok: false, error: 'unreachable', proposed: 0 });
    expect(await sync()).toMatchObject({ ok: true, accepted: 1 });
    // The first proposal the cloud gets is that of the second sync. By then it has refused the
    // upload because it keeps no pictures, and the product goes without its hash.
    const [sent] = proposalsOf(shop.cloud.requestsTo(PROPOSE)[0]!.body);
    expect(sent?.product).not.toHaveProperty('imageHash');
  });

  it('are fetched when products name them, whatever is wrong with some', async () => {
    // In turn: a good picture, bytes that match their hash but are no picture, a picture under a
    // wrong hash, one the cloud does not have (404), and one it fails to deliver (500).
    const files = new Map([
      [hash, bytes],
      [sha256Hex('no picture'), Buffer.from('no picture')],
      ['0'.repeat(64), bytes],
      ['1'.repeat(64), null],
      ['2'.repeat(64), undefined],
    ]);
    const products = [...files.keys()].map((imageHash, index) =>
      cloudState(`p${index}`, 1, { sku: `P${index}`, imageHash }),
    );
    shop.cloud.next(PULL, { body: { products, version: 1 } });
    shop.cloud.answer(DOWNLOAD, ({ url }) => {
      const file = files.get(url.split('/').at(-1) ?? '');
      if (file === undefined) return refusal(500, 'broken');
      return file ? { body: file } : refusal(404, 'not_found');
    });
    expect(await sync()).toMatchObject({ ok: true, applied: 5, imagesDownloaded: 1, version: 1 });
    // Five requests show that no failure kept the remaining pictures from being asked for.
    expect(shop.cloud.requests.filter(({ url }) => url.includes('/images/'))).toHaveLength(5);
    expect(shop.engine.getImageBlob(shop.tenantId, hash)?.bytes).toEqual(bytes);
  });

  it('come although the cloud never has a hundred others', async () => {
    // Replacing the first digit keeps the length of a hash. A hundred is just what one sync
    // downloads at most, so these can use up a whole round.
    const hashes = Array.from({ length: 100 }, (_, number) => `0${sha256Hex(`lost ${number}`).slice(1)}`);
    const products = [...hashes, hash].map((imageHash, index) =>
      cloudState(`p${index}`, 1, { sku: `P${index}`, imageHash }),
    );
    shop.cloud.next(PULL, { body: { products, version: 1 } });
    shop.cloud.answer(DOWNLOAD, ({ url }) =>
      url.endsWith(hash) ? { body: bytes } : refusal(404, 'not_found'),
    );
    expect(await sync()).toMatchObject({ ok: true, imagesDownloaded: 0 });
    // The hundred lost pictures now have one vain try each and the real one has none, so it moves
    // to the front. Without that order it would never get its turn.
    expect(await sync()).toMatchObject({ ok: true, imagesDownloaded: 1 });
  });
});

describe('the cloud’s catalogue', () => {
  it('comes page by page and goes on where it stopped', async () => {
    shop.cloud.answer(PULL, ({ query }) => {
      const version = Number(query.get('since')) + 1;
      return { body: { products: [cloudState('p', version)], version, more: version < 60 } };
    });
    // One sync reads at most 50 pages. The next asks from version 50 and stops at 60, where the
    // cloud says there is no more.
    expect(await sync()).toMatchObject({ ok: true, applied: 50, version: 50 });
    expect(await sync()).toMatchObject({ ok: true, applied: 10, version: 60 });
  });

  it('keeps its place when a page cannot be applied', async () => {
    shop.cloud.next(
      PULL,
      { body: { products: [cloudState('p', 1)], version: 1, more: true } },
      { body: { products: [cloudState('q', 2, { sku: 'Q' }), { productId: 'r' }], version: 2 } },
    );
    const result = await sync();
    // The second page fails as a whole: its good product Q is not kept either, and the version
    // stays at 1, so the same page is asked for again next time.
    expect(result).toMatchObject({ ok: false, applied: 1, version: 1 });
    expect(result.error).toContain('malformed');
    expect(shop.engine.listProducts(shop.tenantId)).toHaveLength(1);
  });
});

it('asks nothing without a credential, and says what is missing', async () => {
  const till = openTestShop();
  // The till has no credential file, but the client leads to a running cloud, so the empty request
  // list at the end proves that the till stopped by itself.
  const syncTill = () => syncCatalogue(till.engine, shop.client, till.config);
  expect(await syncTill()).toMatchObject({ ok: false, error: 'no_credential' });
  writeFileSync(credentialPathFor(till.path), 'no JSON');
  expect(await syncTill()).toMatchObject({ ok: false, error: 'credential_unavailable' });
  expect(shop.cloud.requests).toEqual([]);
});
