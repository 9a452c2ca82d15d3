import { asText, membersOf, stringOrNull } from '@kavru/domain/json-values';
import { getCafeLink } from '../../cafe/hub-link.ts';
import { menuEditor } from '../../cafe-menu/menu-lock.ts';
import { listCafeStations, NO_STATION } from '../../cafe-menu/stations.ts';
import { ownCategoryId } from '../../catalogue/categories.ts';
import type { EngineContext, TillRequest } from '../../context-types.ts';
import { deviceAtEpoch } from '../../devices/identity.ts';
import { cutText } from '../../input-rules.ts';
import type { Db } from '../../store/db.ts';
import { withTransaction } from '../../store/transaction.ts';
import { storeStationInTx, takeOffScreens } from '../station-editor.ts';
import { refuseFile, type VerifiedFile, verifiedFile } from './menu-file.ts';
import { validateMenu } from './menu-file-rules.ts';
import { menuKeyFingerprint, ownMenuKeyFingerprint } from './menu-keys.ts';
import { type EntryChanges, foreignIdsIn, type IncomingMenu, planMenu, writeMenuInTx } from './menu-rows.ts';
import { planStations, type StationChanges } from './station-plan.ts';

export interface ImportCafeMenu extends TillRequest {
  /** The file's text, or the same parsed. */
  file: unknown;
  /** Without it, only a preview. */
  apply?: boolean | undefined;
  deviceDefaultStation?: string | null | undefined;
}

interface FileOrigin {
  fingerprint: string;
  /** The key is this till's own, or its hub's. */
  keyKnown: boolean;
  /** This till has a hub, and the key is not known to be the hub's. */
  notHubKey: boolean;
  exporter: { prefix: string | null; storeName: string | null };
  exportedAt: string;
}

type Counts = Record<'added' | 'updated' | 'archived', number>;

export interface MenuImportSummary extends FileOrigin {
  groups: Counts;
  options: Counts;
  combos: Counts & { skipped: number };
  /** `skipped` holds the ids that this till does not know. */
  products: { updated: number; cleared: number; skipped: string[] };
  categories: { set: number; skipped: string[] };
  stations?: StationChanges;
}

/** Puts a file's menu in the place of the till's, whole or not at all; or tells what that would change. */
export function importCafeMenu(ctx: EngineContext, params: ImportCafeMenu): MenuImportSummary {
  const { db } = ctx;
  const { tenantId, deviceId } = params;
  deviceAtEpoch(db, deviceId, tenantId, params.deviceEpoch);
  const author = menuEditor(ctx, params, 'import the café menu');
  const file = verifiedFile(params.file, tenantId);
  if (params.apply !== true) return planImport(db, params, file).summary;

  return withTransaction(db, () => {
    const { stationWrites, plan, summary } = planImport(db, params, file);
    const now = new Date().toISOString();
    for (const station of stationWrites) {
      storeStationInTx(ctx, { ...author, now }, station);
      if (station.archived) takeOffScreens(db, tenantId, station.stationId);
    }
    writeMenuInTx(db, tenantId, plan, now);
    ctx.audit({
      ...author,
      action: 'cafe.menu_imported',
      subjectType: 'cafe_menu',
      subjectId: tenantId,
      detail: auditDetail(summary),
    });
    return summary;
  });
}

const PRODUCT_IDS = 'SELECT product_id FROM product WHERE tenant_id = ?';

function planImport(db: Db, { tenantId, deviceDefaultStation }: ImportCafeMenu, file: VerifiedFile) {
  const stations = file.menu.stations && planStations(db, tenantId, file.menu.stations, deviceDefaultStation);
  const active = (stations?.after ?? listCafeStations(db, tenantId)).filter(({ archived }) => !archived);
  const routing = [...active.map(({ stationId }) => stationId), NO_STATION];
  const productIds = new Set(
    db.all<{ product_id: string }>(PRODUCT_IDS, tenantId).map((row) => row.product_id),
  );
  const menu = validateMenu(db, { tenantId, productIds, routing }, file.menu);
  refuseForeignIds(db, tenantId, menu);

  const products = menu.products.filter(({ productId }) => productIds.has(productId));
  const skippedCategories: string[] = [];
  const categoryStations = menu.categoryStations.flatMap((entry) => {
    const categoryId = ownCategoryId(db, tenantId, entry);
    if (categoryId !== null) return { categoryId, station: entry.station };
    skippedCategories.push(entry.categoryId);
    return [];
  });
  const plan = planMenu(db, tenantId, { ...menu, products, categoryStations });
  const summary: MenuImportSummary = {
    ...originOf(db, tenantId, file),
    groups: countsOf(plan.groups),
    options: countsOf(plan.options),
    combos: { ...countsOf(plan.combos), skipped: file.menu.combos.length - menu.combos.length },
    products: {
      updated: products.length,
      cleared: plan.clearedProductIds.length,
      skipped: menu.products.map(({ productId }) => productId).filter((id) => !productIds.has(id)),
    },
    categories: { set: categoryStations.length, skipped: skippedCategories },
    ...(stations && { stations: stations.summary }),
  };
  return { stationWrites: stations?.writes ?? [], plan, summary };
}

function refuseForeignIds(db: Db, tenantId: string, menu: IncomingMenu): void {
  const isForeign = foreignIdsIn(db, tenantId);
  for (const { groupId, options } of menu.groups) {
    if (isForeign.group(groupId)) refuseFile('invalid', `group id ${groupId}`);
    const option = options.find(({ optionId }) => isForeign.option(optionId, groupId));
    if (option) refuseFile('invalid', `option id ${option.optionId} belongs to another group`);
  }
  const combo = menu.combos.find(({ comboId }) => isForeign.combo(comboId));
  if (combo) refuseFile('invalid', `formule id ${combo.comboId}`);
}

function countsOf({ added, updated, dropped }: EntryChanges): Counts {
  return { added, updated, archived: dropped.length };
}

const MAX_STORE_NAME = 60;

function originOf(db: Db, tenantId: string, file: VerifiedFile): FileOrigin {
  const fingerprint = menuKeyFingerprint(file.publicKey);
  const link = getCafeLink(db, tenantId);
  const hasHub = link?.status === 'active';
  const fromHub = hasHub && link.hubState?.menuKey === fingerprint;
  const { prefix, storeName } = membersOf(file.exporter);
  return {
    fingerprint,
    keyKnown: fromHub || fingerprint === ownMenuKeyFingerprint(db, tenantId),
    notHubKey: hasHub && !fromHub,
    exporter: {
      prefix: stringOrNull(prefix),
      storeName: typeof storeName === 'string' ? cutText(storeName, MAX_STORE_NAME) : null,
    },
    exportedAt: asText(file.exportedAt ?? ''),
  };
}

function auditDetail({
  keyKnown: _known,
  notHubKey: _notHub,
  products,
  categories,
  ...rest
}: MenuImportSummary) {
  return {
    ...rest,
    products: { ...products, skipped: products.skipped.length },
    categories: { ...categories, skipped: categories.skipped.length },
  };
}
