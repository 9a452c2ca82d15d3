import { newId } from '@kavru/domain/ids-and-hashes';
import { asText } from '@kavru/domain/json-values';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { permittedAuthor } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { upsertRecord } from '../store/insert-record.ts';
import { withTransaction } from '../store/transaction.ts';
import { getProduct, type Product } from './product-record.ts';

// Variants of one article: the same shirt in three sizes and two colours is a family of six products.

export class FamilyNotFoundError extends Error {}
/** Two variants would be the same, or variants would lose a value. */
export class VariantConflictError extends Error {}

interface Variant {
  productId: string;
  sku: string;
  nameFr: string;
  /** The base price. */
  unitPrice: string;
  active: boolean;
  /** Value by attribute name. */
  attributes: Record<string, string>;
}

export interface Family {
  familyId: string;
  nameFr: string;
  nameAr: string | null;
  attributeNames: string[];
  variants: Variant[];
}

interface FamilyRow {
  familyId: string;
  nameFr: string;
  nameAr: string | null;
  attributeNames: string;
}

const FAMILIES = `SELECT family_id AS familyId, name_fr AS nameFr, name_ar AS nameAr,
  attribute_names AS attributeNames FROM product_family`;

const FAMILIES_OF_TENANT = `${FAMILIES} WHERE tenant_id = ? ORDER BY name_fr`;
const FAMILY_BY_ID = `${FAMILIES} WHERE family_id = ? AND tenant_id = ?`;

interface VariantRow {
  productId: string;
  sku: string;
  nameFr: string;
  unitPrice: string;
  active: number;
  attributes: string | null;
}

const VARIANTS = `SELECT product_id AS productId, sku, name_fr AS nameFr, unit_price AS unitPrice, active,
  variant_attrs AS attributes FROM product WHERE family_id = ? ORDER BY name_fr`;

function toFamily(db: Db, row: FamilyRow): Family {
  const variants = db.all<VariantRow>(VARIANTS, row.familyId).map((variant) => ({
    ...variant,
    active: variant.active === 1,
    attributes: JSON.parse(variant.attributes ?? '{}') as Record<string, string>,
  }));
  return { ...row, attributeNames: JSON.parse(row.attributeNames) as string[], variants };
}

export function listFamilies(db: Db, tenantId: string): Family[] {
  return db.all<FamilyRow>(FAMILIES_OF_TENANT, tenantId).map((row) => toFamily(db, row));
}

function familyOf(db: Db, tenantId: string, familyId: string): Family {
  const row = db.get<FamilyRow>(FAMILY_BY_ID, familyId, tenantId);
  if (!row) throw new FamilyNotFoundError(`unknown family ${familyId}`);
  return toFamily(db, row);
}

// Editing a family

export interface SaveFamily extends StaffRequest {
  /** Null makes a new family. */
  familyId: string | null;
  nameFr: string;
  nameAr?: string | null | undefined;
  attributeNames: readonly string[];
}

const MAX_ATTRIBUTES = 3;

export function saveFamily(ctx: EngineContext, params: SaveFamily): Family {
  const { tenantId } = params;
  const author = permittedAuthor(ctx, params, 'catalogue.edit', 'manage product families');
  const nameFr = params.nameFr.trim();
  if (nameFr === '') throw new RangeError('family name required');
  const attributeNames = distinctNames(params.attributeNames);
  if (params.familyId !== null) {
    assertNoValueLost(familyOf(ctx.db, tenantId, params.familyId), attributeNames);
  }
  const familyId = params.familyId ?? newId();

  return withTransaction(ctx.db, () => {
    const row = {
      familyId,
      tenantId,
      nameFr,
      nameAr: params.nameAr?.trim() || null,
      attributeNames: JSON.stringify(attributeNames),
      createdAt: new Date().toISOString(),
    };
    upsertRecord(ctx.db, 'product_family', 'familyId', row, ['createdAt']);
    ctx.audit({
      ...author,
      action: params.familyId === null ? 'catalogue.family_created' : 'catalogue.family_updated',
      subjectType: 'product_family',
      subjectId: familyId,
      detail: { nameFr, attributeNames },
    });
    return familyOf(ctx.db, tenantId, familyId);
  });
}

function distinctNames(given: readonly string[]): string[] {
  const names = [...new Set(given.map((name) => name.trim()))].filter((name) => name !== '');
  if (names.length < 1 || names.length > MAX_ATTRIBUTES) {
    throw new RangeError(`a family needs 1 to ${MAX_ATTRIBUTES} variant attributes`);
  }
  return names;
}

/** A new attribute is welcome: the variants simply have no value for it yet. */
function assertNoValueLost(family: Family, attributeNames: readonly string[]): void {
  const removed = family.attributeNames.filter((name) => !attributeNames.includes(name));
  if (family.variants.length === 0 || removed.length === 0) return;
  throw new VariantConflictError(
    `attribute(s) ${removed.join(', ')} are used by variants and cannot be removed`,
  );
}

// Products in and out of a family

export interface AssignVariant extends StaffRequest {
  productId: string;
  /** Null takes the product out of its family. */
  familyId: string | null;
  attributes?: Readonly<Record<string, string>> | null | undefined;
}

const SET_VARIANT = 'UPDATE product SET family_id = ?, variant_attrs = ? WHERE product_id = ?';

export function assignVariant(ctx: EngineContext, params: AssignVariant): Product {
  const { tenantId, productId, familyId } = params;
  const author = permittedAuthor(ctx, params, 'catalogue.edit', 'manage product variants');
  getProduct(ctx.db, productId, tenantId);
  const attributes = familyId === null ? null : attributesIn(familyOf(ctx.db, tenantId, familyId), params);

  return withTransaction(ctx.db, () => {
    ctx.db.run(SET_VARIANT, familyId, attributes && JSON.stringify(attributes), productId);
    const subject = { ...author, subjectType: 'product', subjectId: productId };
    if (attributes === null) ctx.audit({ ...subject, action: 'catalogue.variant_detached' });
    else ctx.audit({ ...subject, action: 'catalogue.variant_assigned', detail: { familyId, attributes } });
    return getProduct(ctx.db, productId, tenantId);
  });
}

/** The product's value for each attribute of the family, in the family's order. No other variant has the same. */
function attributesIn(family: Family, { productId, attributes }: AssignVariant): Record<string, string> {
  const given = new Map(Object.entries(attributes ?? {}));
  const values = family.attributeNames.map((name): [string, string] => {
    const value = asText(given.get(name) ?? '').trim();
    if (value === '') throw new RangeError(`a value for "${name}" is required`);
    return [name, value];
  });
  const assigned = Object.fromEntries(values);

  const key = variantKey(family, assigned);
  if (
    family.variants.some(
      (other) => other.productId !== productId && variantKey(family, other.attributes) === key,
    )
  ) {
    const described = values.map(([name, value]) => `${name} ${value}`).join(', ');
    throw new VariantConflictError(`another variant of this family already has ${described}`);
  }
  return assigned;
}

/** "Rouge" and "rouge" are one colour. */
function variantKey(family: Family, attributes: Record<string, string>): string {
  const values = new Map(Object.entries(attributes));
  return JSON.stringify(
    family.attributeNames.map((name) => (values.get(name) ?? '').toLocaleLowerCase('fr')),
  );
}
