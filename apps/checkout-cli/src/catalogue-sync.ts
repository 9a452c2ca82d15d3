import type { AppliedCatalogue } from '@kavru/checkout-engine/catalogue/cloud/cloud-catalogue';
import type { CatalogueProposal } from '@kavru/checkout-engine/catalogue/cloud/cloud-proposals';
import type { TaxCategory } from '@kavru/checkout-engine/catalogue/tax-categories';
import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import { messageOf } from '@kavru/domain/error-text';
import { isRecord, type JsonRecord, recordsIn } from '@kavru/domain/json-values';
import { ProductImageError } from '@kavru/domain/product-image';
import { listIn, wholeNumberIn } from './answer-fields.ts';
import type { CloudClient } from './cloud-client.ts';
import { CatalogueHttpError, UNREACHABLE_STATUS } from './cloud-errors.ts';
import { type DeviceCredential, deviceAuthorization, loadDeviceCredential } from './device-credential.ts';
import { forgetUnanswered, ownEarlierChange, propose } from './unanswered-proposals.ts';

const PUSH_BATCH = 200;
const MAX_PUSH_ROUNDS = 20;
const MAX_PULL_PAGES = 50;
const MAX_IMAGE_DOWNLOADS = 100;

/** How often each missing picture was asked for in vain, since the start of the process. */
const triesInVain = new Map<string, number>();

export interface CatalogueSyncResult {
  /** Everything was exchanged. The counts also hold what went well before a failure. */
  ok: boolean;
  /** Changes of this till that were sent. */
  proposed: number;
  accepted: number;
  /** Changes that lost against a newer one. */
  conflicts: number;
  rejected: number;
  /** Products written on this till, those that took a lost change's place included. */
  applied: number;
  outletApplied: number;
  scheduledApplied: number;
  promotionsApplied: number;
  customerGroupsApplied: number;
  /** Products that this till could not place. */
  skipped: number;
  /** Changes that the cloud holds back until it has their picture. */
  imagesPending: number;
  imagesDownloaded: number;
  /** How far the cloud's catalogue is applied here. */
  version: number;
  error?: string;
}

/** One exchange of the catalogue. */
interface Exchange {
  engine: CheckoutEngine;
  cloud: CloudClient;
  config: DeviceConfig;
  authorization: string;
  result: CatalogueSyncResult;
  uploadedImages: Set<string>;
  /** False once the cloud has said that it keeps no pictures. */
  withImages: boolean;
}

/**
 * Proposes the changes of this till to the cloud, then takes over what was decided there, then fetches missing
 * pictures. Never throws: what was not exchanged is left for the next time.
 */
export async function syncCatalogue(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
): Promise<CatalogueSyncResult> {
  const result: CatalogueSyncResult = {
    ok: false,
    proposed: 0,
    accepted: 0,
    conflicts: 0,
    rejected: 0,
    applied: 0,
    outletApplied: 0,
    scheduledApplied: 0,
    promotionsApplied: 0,
    customerGroupsApplied: 0,
    skipped: 0,
    imagesPending: 0,
    imagesDownloaded: 0,
    version: engine.getCatalogueSyncState().appliedVersion,
  };
  let credential: DeviceCredential | null;
  try {
    credential = loadDeviceCredential(config.dbPath);
  } catch {
    return { ...result, error: 'credential_unavailable' };
  }
  if (!credential) return { ...result, error: 'no_credential' };

  const authorization = deviceAuthorization(credential);
  const exchange: Exchange = {
    engine,
    cloud,
    config,
    authorization,
    result,
    uploadedImages: new Set(),
    withImages: true,
  };
  try {
    await proposeChanges(exchange);
    await pullChanges(exchange);
    await fetchMissingImages(exchange);
    result.ok = true;
  } catch (error) {
    result.version = engine.getCatalogueSyncState().appliedVersion;
    result.error = error instanceof CatalogueHttpError ? error.code : messageOf(error);
  }
  return result;
}

// This till's changes

async function proposeChanges(exchange: Exchange): Promise<void> {
  const { engine, cloud, config, authorization, result } = exchange;
  for (let round = 0; round < MAX_PUSH_ROUNDS; round += 1) {
    const { proposals, taxCategories } = engine.listCatalogueProposals(config.tenantId, PUSH_BATCH);
    // The first request goes out in any case: the cloud has to know the tax categories that products name.
    if (proposals.length === 0 && round > 0) return;
    for (const { product } of proposals) await uploadImage(exchange, product.imageHash);

    const offered = exchange.withImages ? proposals : proposals.map(withoutImage);
    const body = { proposals: offered.map(proposalBody), taxCategories: taxCategories.map(taxCategoryBody) };
    const changes = offered.map(({ productId: id, rev, product: state }) => ({ id, rev, state }));
    const answer = await propose(engine, changes, () => cloud.pushCatalogue(body, authorization));
    result.proposed += proposals.length;
    const rulings = recordsIn(answer.results);
    const caughtUp = applyRulings(exchange, proposals, rulings);
    forgetUnanswered(engine, changes);

    const allPending = rulings.length > 0 && rulings.every((ruling) => ruling.status === 'pending');
    if ((proposals.length < PUSH_BATCH && !caughtUp) || allPending) return;
  }
}

type Offered = Omit<CatalogueProposal, 'product'> & { product: Partial<CatalogueProposal['product']> };

function withoutImage({ product: { imageHash: _, ...product }, ...proposal }: CatalogueProposal): Offered {
  return { ...proposal, product };
}

function proposalBody({ productId, baseVersion, product }: Offered): object {
  return { productId, baseVersion, product };
}

function taxCategoryBody({ name, ratePercent, inclusive, effectiveFrom }: TaxCategory): object {
  return { name, ratePercent, inclusive, effectiveFrom };
}

/** The cloud needs the picture before it accepts a product that shows it. */
async function uploadImage(exchange: Exchange, hash: string | null): Promise<void> {
  const { engine, cloud, config, authorization, uploadedImages } = exchange;
  if (hash === null || !exchange.withImages || uploadedImages.has(hash)) return;
  const image = engine.getImageBlob(config.tenantId, hash);
  if (!image) return;
  try {
    await cloud.uploadProductImage(image.bytes, authorization);
    uploadedImages.add(hash);
  } catch (error) {
    if (!(error instanceof CatalogueHttpError) || error.status === UNREACHABLE_STATUS) throw error;
    if (keepsNoImages(error)) exchange.withImages = false;
    // Otherwise the change still names its picture, and the cloud holds it back until it has it.
  }
}

function keepsNoImages(error: CatalogueHttpError): boolean {
  return error.code === 'images_not_configured';
}

/**
 * Every ruling counts for the revision that was sent: a product changed since then is proposed again. True when one
 * can be proposed again at once.
 */
function applyRulings(
  { engine, config, result }: Exchange,
  proposals: readonly CatalogueProposal[],
  rulings: readonly JsonRecord[],
): boolean {
  const sent = new Map(proposals.map((proposal) => [proposal.productId, proposal.rev]));
  const overrides = new Map<string, number>();
  const winners: unknown[] = [];
  let caughtUp = false;
  for (const { productId, status, version, reason, current } of rulings) {
    const rev = typeof productId === 'string' ? sent.get(productId) : undefined;
    if (typeof productId !== 'string' || rev === undefined) continue;
    const newer = status === 'conflict' && reason === 'stale_version' && isRecord(current) ? current : null;
    const ownRev = newer && ownEarlierChange(engine, productId, newer);
    if (status === 'pending') {
      result.imagesPending += 1;
    } else if (status === 'applied' || status === 'unchanged') {
      result.accepted += 1;
      engine.acknowledgeCatalogueProposal(productId, rev, numberOrNull(version));
    } else if (newer && ownRev) {
      // The ruling on that change got lost, and nobody else has changed the product since.
      engine.acknowledgeCatalogueProposal(productId, ownRev, numberOrNull(newer.version));
      caughtUp = true;
    } else if (newer) {
      result.conflicts += 1;
      winners.push(newer);
      overrides.set(productId, rev);
    } else {
      result[status === 'conflict' ? 'conflicts' : 'rejected'] += 1;
      engine.acknowledgeCatalogueProposal(productId, rev, null);
    }
  }
  if (winners.length === 0) return caughtUp;

  const { tenantId, deviceId } = config;
  const outcome = engine.applyCloudCatalogue({ tenantId, deviceId, products: winners, overrides });
  countProducts(result, outcome);
  for (const { productId } of outcome.skipped) {
    // The cloud's state has no place here, so the change stays; proposing it for ever would not help.
    const rev = overrides.get(productId);
    if (rev !== undefined) engine.acknowledgeCatalogueProposal(productId, rev, null);
  }
  return caughtUp;
}

function numberOrNull(value: unknown): number | null {
  return typeof value === 'number' ? value : null;
}

function countProducts(
  result: CatalogueSyncResult,
  { applied, overridden, skipped }: AppliedCatalogue,
): void {
  result.applied += applied.length + overridden.length;
  result.skipped += skipped.length;
}

// The cloud's decisions

async function pullChanges({ engine, cloud, config, authorization, result }: Exchange): Promise<void> {
  const { tenantId, deviceId } = config;
  for (let page = 0; page < MAX_PULL_PAGES; page += 1) {
    const answer = await cloud.pullCatalogue(engine.getCatalogueSyncState().appliedVersion, authorization);
    const outcome = engine.applyCloudCatalogue({
      tenantId,
      deviceId,
      products: listIn(answer, 'products'),
      version: wholeNumberIn(answer, 'version'),
      outletOverrides: listIn(answer, 'outletOverrides', []),
      scheduledPrices: listIn(answer, 'scheduledPrices', []),
      promotions: listIn(answer, 'promotions', []),
      customerGroups: listIn(answer, 'customerGroups', []),
    });
    countProducts(result, outcome);
    result.outletApplied += outcome.outletApplied ?? 0;
    result.scheduledApplied += outcome.scheduledApplied ?? 0;
    result.promotionsApplied += outcome.promotionsApplied ?? 0;
    result.customerGroupsApplied += outcome.customerGroupsApplied ?? 0;
    result.version = engine.getCatalogueSyncState().appliedVersion;
    if (answer.more !== true) return;
  }
}

async function fetchMissingImages(exchange: Exchange): Promise<void> {
  const { engine, cloud, config, authorization, result } = exchange;
  if (!exchange.withImages) return;
  const triesFor = (hash: string): number => triesInVain.get(hash) ?? 0;
  // Pictures that the cloud never has would otherwise keep those behind them from being fetched.
  const byTurn = engine
    .listMissingProductImages(config.tenantId)
    .toSorted((a, b) => triesFor(a) - triesFor(b));
  for (const hash of byTurn.slice(0, MAX_IMAGE_DOWNLOADS)) {
    triesInVain.set(hash, triesFor(hash) + 1);
    try {
      const bytes = await cloud.downloadProductImage(hash, authorization);
      if (!bytes) continue;
      engine.storeProductImage(config.tenantId, hash, bytes);
      triesInVain.delete(hash);
      result.imagesDownloaded += 1;
    } catch (error) {
      if (error instanceof CatalogueHttpError) {
        if (error.status === UNREACHABLE_STATUS || keepsNoImages(error)) return;
      } else if (!isUnusableImage(error)) {
        throw error;
      }
    }
  }
}

/** The bytes are no picture, or not the one that was asked for. */
function isUnusableImage(error: unknown): boolean {
  return error instanceof ProductImageError || error instanceof RangeError;
}
