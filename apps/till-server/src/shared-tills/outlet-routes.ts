/*
 * Serves the views and changes that concern more than one outlet: the list of tills, new outlets,
 * join codes, the search for remote sales and prices per outlet. Request fields are checked, after
 * the owner check where there is one, before the cloud is called. The two views go through
 * `whenOnline` and open with local data during an outage; the other routes fail with an error
 * mapped by `cloudFail` or `priceChangeFail`. The one thing remembered between requests is the
 * name of an outlet whose creation got no answer.
 */
import type { CloudClient } from '@kavru/checkout-cli/cloud-client';
import { CloudCallError, UNREACHABLE_STATUS } from '@kavru/checkout-cli/cloud-errors';
import {
  createOutlet,
  issueJoinCode,
  listOutletOverrides,
  listOutlets,
  lookupRemoteSales,
  type OutletPriceChange,
  saveOutletOverrides,
} from '@kavru/checkout-cli/multi-till/outlets';
import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { OutletKind } from '@kavru/checkout-engine/locale/outlet-kind';
import { REMOTE_SEARCH_MIN } from '@kavru/domain/input-limits';
import { isFilledText, type JsonRecord, membersOf, recordsIn } from '@kavru/domain/json-values';
import { isPlainAmount } from '@kavru/domain/money';
import type { Sent } from '../http/declared-fields.ts';
import { badField, optionalText, requiredText, textAsSent, textOf } from '../http/fields.ts';
import { HttpError } from '../http/http-error.ts';
import { route } from '../http/route.ts';
import type { RouteContext, Till } from '../http/route-context.ts';
import { loadPrinterSettings } from '../printing/settings/printer-settings.ts';
import { cloudFail, isUnreachable, requestClient } from '../sync/cloud-failure.ts';
import {
  type CloudOutlet,
  type JoinCode,
  type OutletOverride,
  type OutletWithTills,
  passedOn,
  type RemoteSale,
} from './cloud-answers.ts';

const MAX_OUTLET_NAME = 120;
const MAX_PRICE_CHANGES = 500;

/** The shop's other tills and outlets. Nearly all of it lives in the cloud, which is asked during the request. */
export const outletRoutes = ({ engine, config, cloudUrl, nudge }: Till) => {
  const { tenantId, outletId, registerId, deviceId } = config;
  // Null while no creation is in doubt. It is one name held in memory, so a later name replaces it
  // and a restart forgets it.
  let unansweredName: string | null = null;

  /** The cloud takes no request ids. After an answer that never came it is asked first whether it has the outlet. */
  async function addOutlet(outlet: { name: string; kind?: OutletKind | undefined }): Promise<JsonRecord> {
    const cloud = requestClient(cloudUrl);
    if (unansweredName === outlet.name) {
      const { outlets } = await listOutlets(cloud, config);
      // The match is by exact name, and the outlet found is returned as if it had just been
      // created.
      const added = recordsIn(outlets).find(({ name }) => name === outlet.name);
      if (added) return added;
    }
    // Set before the call, so that a repeat which arrives while the call is still under way also
    // looks at the list first.
    unansweredName = outlet.name;
    const added = await createOutlet(cloud, config, outlet).catch((error: unknown) => {
      // A refusal by the cloud settles the matter and clears the name. Only an unreachable cloud
      // leaves it set: "Souk" without an answer stays, and the next "Souk" starts with the list.
      if (!isUnreachable(error)) unansweredName = null;
      throw error;
    });
    unansweredName = null;
    return added;
  }

  return [
    route('GET /api/multi', 'manager', async () => ({
      outletId,
      registerId,
      deviceId,
      outletKind: engine.getOutletKind(tenantId),
      state: engine.multiTillState(tenantId),
      ...(await whenOnline(cloudUrl, { outlets: [] }, async (cloud) => {
        const { outlets } = await listOutlets(cloud, config);
        // A till has just joined: until its next round this one would lend as if it were alone.
        if (countTills(outlets) > engine.multiTillState(tenantId).deviceCount) nudge();
        return { outlets: passedOn<OutletWithTills[]>(outlets) };
      })),
    })),

    route(
      'POST /api/multi/outlets',
      'manager',
      { first: ownerOnly, body: { name: outletNameOf, kind: outletKindOf } },
      ({ body }) => addOutlet(body).then(passedOn<CloudOutlet>, cloudFail),
    ),

    route(
      'POST /api/multi/join-codes',
      'manager',
      { first: ownerOnly, body: { totpCode: trimmedCodeOf, outletId: textAsSent } },
      async ({ session, body }) => {
        // With `||` an empty `outletId` falls back to this till's outlet, just like one left out.
        const request = {
          totpCode: body.totpCode,
          outletId: body.outletId || outletId,
          receiptHeader: loadPrinterSettings(config.dbPath).header,
          staffId: session.staffId,
        };
        // A refusal is thrown here, so the nudge below follows only a code that was really issued.
        const issued = await issueJoinCode(engine, requestClient(cloudUrl), config, request).catch(cloudFail);
        // The new till starts with the catalogue that the cloud has by then.
        nudge();
        return passedOn<JoinCode>(issued);
      },
    ),

    route('GET /api/multi/remote-sales', 'auth', { query: { q: ticketSearchOf } }, ({ query }) =>
      lookupRemoteSales(requestClient(cloudUrl), config, query.q).then(
        passedOn<{ sales: RemoteSale[] }>,
        cloudFail,
      ),
    ),

    route('GET /api/outlet-prices', 'manager', { first: ownerOnly }, async () => {
      // Read outside `whenOnline`, so the products are part of the answer whether or not the cloud
      // replies.
      const products = pricedProducts(engine, tenantId);
      const answer = await whenOnline(cloudUrl, { outlets: [], overrides: [] }, async (cloud) => {
        const { outlets, overrides } = await listOutletOverrides(cloud, config);
        return {
          outlets: passedOn<CloudOutlet[]>(outlets),
          overrides: passedOn<OutletOverride[]>(overrides),
        };
      });
      return { ...answer, currentOutletId: outletId, products };
    }),

    route(
      'POST /api/outlet-prices',
      'manager',
      { first: ownerOnly, body: { changes: readChanges } },
      async ({ session, body }) => {
        // An empty display name is replaced, so that the change does not go out without a name.
        const request = { ...body, changedBy: session.displayName || 'propriétaire' };
        const answer = await saveOutletOverrides(engine, requestClient(cloudUrl), config, request).catch(
          priceChangeFail,
        );
        return {
          changed: passedOn<number>(answer.changed),
          overrides: passedOn<OutletOverride[]>(answer.overrides),
        };
      },
    ),
  ];
};

/**
 * Counts across all outlets the registers that are not revoked. Two outlets with one register
 * each, one of them revoked, give 1; a register without the `revoked` field counts as in use.
 */
function countTills(outlets: unknown): number {
  const tills = recordsIn(outlets).flatMap(({ registers }) => recordsIn(registers));
  return tills.filter(({ revoked }) => !revoked).length;
}

/**
 * Narrows a route that is open to managers further. Passed as `first`, it refuses before the body
 * is read.
 */
function ownerOnly({ session }: RouteContext): void {
  if (session.role !== 'owner') throw new HttpError(403, 'permission_denied', 'owner only');
}

function outletNameOf(value: Sent<string>): string {
  // Trimming comes before both checks, so blanks alone are refused and blanks around a name of 120
  // characters do no harm.
  const name = textAsSent(value)?.trim() ?? '';
  if (name !== '' && name.length <= MAX_OUTLET_NAME) return name;
  throw badField(`name is required (≤ ${MAX_OUTLET_NAME} characters)`);
}

function outletKindOf(kind: Sent<OutletKind | undefined>): OutletKind | undefined {
  // A kind may be left out, and then stays undefined. Null is not taken for that and is refused.
  if (kind === undefined || kind === 'store' || kind === 'warehouse') return kind;
  throw badField("kind must be 'store' or 'warehouse'");
}

function trimmedCodeOf(value: Sent<string>, name: string): string {
  // Trimmed first, so that a code of blanks counts as missing.
  return requiredText(textOf(value).trim(), name);
}

function ticketSearchOf(value: Sent<string>): string {
  // Measured after trimming, so blanks cannot bring a short search up to the minimum.
  const text = textOf(value).trim();
  if (text.length >= REMOTE_SEARCH_MIN) return text;
  throw badField(`type at least ${REMOTE_SEARCH_MIN} characters of the ticket number`);
}

/** A view that also opens without the cloud, with what the till knows itself. */
async function whenOnline<View>(
  cloudUrl: string,
  offline: NoInfer<View>,
  ask: (cloud: CloudClient) => Promise<View>,
): Promise<View & { online: boolean }> {
  // Without an address no client is made and no call is tried.
  if (!cloudUrl) return { online: false, ...offline };
  try {
    return { online: true, ...(await ask(requestClient(cloudUrl))) };
  } catch (error) {
    // Only a missing answer or a status from 500 up counts as an outage. A refusal such as that of
    // an unknown till goes to `cloudFail`, because an offline view would hide it.
    const isOut =
      error instanceof CloudCallError && (error.status === UNREACHABLE_STATUS || error.status >= 500);
    return isOut ? { online: false, ...offline } : cloudFail(error);
  }
}

function pricedProducts(engine: CheckoutEngine, tenantId: string) {
  // Indexed once for the lookup per product below; a product whose category is not in the list
  // gets null as its rate.
  const taxRates = new Map(
    engine.listTaxCategories(tenantId).map((category) => [category.taxCategoryId, category.ratePercent]),
  );
  return engine.listProducts(tenantId).map((product) => ({
    productId: product.productId,
    sku: product.sku,
    nameFr: product.nameFr,
    nameAr: product.nameAr,
    unit: product.unit,
    basePrice: product.basePrice,
    taxRatePercent: taxRates.get(product.taxCategoryId) ?? null,
  }));
}

/**
 * All or nothing: one bad entry throws, so no part of the list is sent on. An empty list is
 * refused as well.
 */
function readChanges(value: Sent<readonly OutletPriceChange[]>): OutletPriceChange[] {
  if (!Array.isArray(value) || value.length < 1 || value.length > MAX_PRICE_CHANGES) {
    throw badField(`changes must be a list of 1 to ${MAX_PRICE_CHANGES} changes`);
  }
  return value.map((entry: unknown) => {
    const { outletId, productId, unitPrice, listed } = membersOf(entry);
    if (!isFilledText(outletId) || !isFilledText(productId)) {
      throw badField('each change needs outletId and productId');
    }
    // A price that is empty or left out becomes null and skips the amount check.
    const price = optionalText(unitPrice) ?? null;
    if (price !== null && !isPlainAmount(price)) {
      throw badField('unitPrice must be a decimal string with at most 2 decimals');
    }
    // Only a literal false takes the product off the list; a missing value or any other counts as
    // listed.
    return { outletId, productId, unitPrice: price, listed: listed !== false };
  });
}

/**
 * Gives two statuses a meaning of their own for price changes and leaves the rest to `cloudFail`.
 * It never returns, so after the `catch` the answer is certain to be there.
 */
function priceChangeFail(error: unknown): never {
  if (error instanceof CloudCallError && error.status === 404) {
    throw new HttpError(404, 'outlet_product_not_found', 'the cloud does not know this outlet or product');
  }
  if (error instanceof CloudCallError && error.status === 400) {
    throw new HttpError(422, 'invalid_value', error.message);
  }
  cloudFail(error);
}
