/*
 * Serves the screens for a shop's outlets: listing and creating them, issuing join codes, finding
 * sales of other tills and setting prices per outlet. Handlers check the input first and then ask
 * the cloud through a client made for the request. The two overview screens go through whenOnline
 * and still open when the cloud is out, whereas the other cloud calls turn its errors into a
 * failed request. Staff changes are made in the local engine, followed by a nudge.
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
import type { SessionDescription } from '@kavru/checkout-engine/staff/sessions';
import { isFilledText, isRecord, type JsonRecord } from '@kavru/domain/json-values';
import { isPlainAmount } from '@kavru/domain/money';
import { badField, edited, isPresent, opt, str, textOf } from '../http/fields.ts';
import { HttpError } from '../http/http-error.ts';
import type { RouteModule } from '../http/route-context.ts';
import { loadPrinterSettings } from '../printing/printer-settings.ts';
import { cloudFail, requestClient } from './cloud-failure.ts';

const MAX_OUTLET_NAME = 120;
const MIN_SEARCH_LENGTH = 4;
const MAX_PRICE_CHANGES = 500;

/** The shop's other tills and outlets. Nearly all of it lives in the cloud, which is asked during the request. */
export const outletRoutes: RouteModule = (route, { engine, config, cloudUrl, nudge }) => {
  const { tenantId, outletId, registerId, deviceId } = config;

  route('GET', '/api/multi', 'manager', async () => ({
    outletId,
    registerId,
    deviceId,
    outletKind: engine.getOutletKind(tenantId),
    state: engine.multiTillState(tenantId),
    ...(await whenOnline(cloudUrl, { outlets: [] }, async (cloud) => {
      // Only the outlets are taken over, so nothing else in the cloud's answer reaches the screen.
      const { outlets } = await listOutlets(cloud, config);
      return { outlets };
    })),
  }));

  route('POST', '/api/multi/outlets', 'manager', async ({ session, body }) => {
    // The route lets managers in, so the narrower rule for owners has to be checked here, before
    // the input is looked at.
    assertOwner(session);
    // A name that is not text becomes empty and gets the same refusal as a missing one. The length
    // is measured after trimming.
    const name = typeof body.name === 'string' ? body.name.trim() : '';
    if (name === '' || name.length > MAX_OUTLET_NAME) {
      throw badField(`name is required (≤ ${MAX_OUTLET_NAME} characters)`);
    }
    const { kind } = body;
    // Leaving out the kind is allowed, and it is passed on as undefined.
    if (kind !== undefined && kind !== 'store' && kind !== 'warehouse') {
      throw badField("kind must be 'store' or 'warehouse'");
    }
    return createOutlet(requestClient(cloudUrl), config, { name, kind }).catch(cloudFail);
  });

  route('POST', '/api/multi/join-codes', 'manager', async ({ session, body }) => {
    assertOwner(session);
    // Without an outlet in the request, the code is for the outlet of this till. The receipt
    // header is read from the printer settings at the time of the call.
    const request = {
      totpCode: str(textOf(body.totpCode).trim(), 'totpCode'),
      outletId: isFilledText(body.outletId) ? body.outletId : outletId,
      receiptHeader: loadPrinterSettings(config.dbPath).header,
      staffId: session.staffId,
    };
    return issueJoinCode(engine, requestClient(cloudUrl), config, request).catch(cloudFail);
  });

  route('GET', '/api/multi/remote-sales', 'auth', async ({ query }) => {
    const text = query.get('q')?.trim() ?? '';
    // Counted after trimming, so "  123 " has three characters and is refused without asking the
    // cloud.
    if (text.length < MIN_SEARCH_LENGTH) {
      throw badField(`type at least ${MIN_SEARCH_LENGTH} characters of the ticket number`);
    }
    return lookupRemoteSales(requestClient(cloudUrl), config, text).catch(cloudFail);
  });

  route('GET', '/api/outlet-prices', 'manager', async ({ session }) => {
    assertOwner(session);
    // Read from the till itself, outside whenOnline, so the products and their base prices are
    // there even when outlets and overrides come back empty.
    const products = pricedProducts(engine, tenantId);
    const answer = await whenOnline(cloudUrl, { outlets: [], overrides: [] }, async (cloud) => {
      const { outlets, overrides } = await listOutletOverrides(cloud, config);
      return { outlets, overrides };
    });
    return { ...answer, currentOutletId: outletId, products };
  });

  route('POST', '/api/outlet-prices', 'manager', async ({ session, body }) => {
    assertOwner(session);
    // An empty display name also falls back to the fixed word, which is why this uses || and not
    // ??.
    const request = { changes: readChanges(body.changes), changedBy: session.displayName || 'propriétaire' };
    const answer = await saveOutletOverrides(engine, requestClient(cloudUrl), config, request).catch(
      priceChangeFail,
    );
    return { changed: answer.changed, overrides: answer.overrides };
  });

  route('POST', '/api/staff/:staffId', 'manager', ({ actor, params: { staffId }, body }) => {
    engine.updateStaff({ ...actor, staffId, ...readStaffChange(body) });
    // The shop's other tills should know before the next round.
    nudge();
    // Read back after the update, so the answer shows the account as it is now stored.
    return engine.listStaff(tenantId).find((account) => account.staffId === staffId);
  });
};

function assertOwner({ role }: SessionDescription): void {
  if (role !== 'owner') throw new HttpError(403, 'permission_denied', 'owner only');
}

/** A view that also opens without the cloud, with what the till knows itself. */
async function whenOnline(
  cloudUrl: string,
  offline: JsonRecord,
  ask: (cloud: CloudClient) => Promise<JsonRecord>,
): Promise<JsonRecord> {
  // A till without a cloud address is simply offline, and no call is tried.
  if (!cloudUrl) return { online: false, ...offline };
  try {
    return { online: true, ...(await ask(requestClient(cloudUrl))) };
  } catch (error) {
    // Only a cloud that cannot be reached or fails itself, with 500 or above, counts as being out.
    // A refusal such as 403 goes to cloudFail, so that it is not mistaken for a lost connection.
    const isOut =
      error instanceof CloudCallError && (error.status === UNREACHABLE_STATUS || error.status >= 500);
    return isOut ? { online: false, ...offline } : cloudFail(error);
  }
}

function pricedProducts(engine: CheckoutEngine, tenantId: string): object[] {
  // Indexed by id so that each product finds its rate with one lookup. A product whose category is
  // not in the list gets null, not zero.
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
 * Checks the whole list before anything is sent: the first bad entry throws, so a list is never
 * saved in part because of a mistake found here.
 */
function readChanges(value: unknown): OutletPriceChange[] {
  if (!Array.isArray(value) || value.length < 1 || value.length > MAX_PRICE_CHANGES) {
    throw badField(`changes must be a list of 1 to ${MAX_PRICE_CHANGES} changes`);
  }
  return value.map((entry: unknown) => {
    // An entry that is not an object is treated as an empty one, so it is refused for its missing
    // ids and does not break the destructuring.
    const { outletId, productId, unitPrice, listed } = isRecord(entry) ? entry : {};
    if (!isFilledText(outletId) || !isFilledText(productId)) {
      throw badField('each change needs outletId and productId');
    }
    // A missing price is allowed and travels as null; only a price that is given must be a plain
    // amount.
    const price = opt(unitPrice) ?? null;
    if (price !== null && !isPlainAmount(price)) {
      throw badField('unitPrice must be a decimal string with at most 2 decimals');
    }
    // Only an explicit false takes the product off the list; leaving the field out means listed.
    return { outletId, productId, unitPrice: price, listed: listed !== false };
  });
}

/**
 * Gives two of the cloud's answers a meaning that fits prices and hands all others to cloudFail.
 * It never returns, so the caller's answer keeps the type of a successful save.
 */
function priceChangeFail(error: unknown): never {
  if (error instanceof CloudCallError && error.status === 404) {
    throw new HttpError(404, 'outlet_product_not_found', 'the cloud does not know this outlet or product');
  }
  if (error instanceof CloudCallError && error.status === 400) {
    // The cloud's 400 reaches the screen as 422, with the cloud's own message.
    throw new HttpError(422, 'invalid_value', error.message);
  }
  cloudFail(error);
}

/** What the request does not speak of, or speaks of in another form, stays as it is. */
function readStaffChange({ role, active, outletIds, roleId }: JsonRecord) {
  // For outletIds, null and undefined differ: null is passed on as a value, while undefined means
  // no change. A list such as [3] becomes ['3'].
  return {
    role: isPresent(role) ? String(role) : undefined,
    active: typeof active === 'boolean' ? active : undefined,
    outletIds: Array.isArray(outletIds) ? outletIds.map(String) : outletIds === null ? null : undefined,
    roleId: edited(roleId),
  };
}
