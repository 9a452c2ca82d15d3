import type { ProductUnit } from '@kavru/checkout-engine/catalogue/product-record';
import { isTextList } from '@kavru/domain/json-values';
import type { Sent } from '../http/declared-fields.ts';
import {
  badField,
  edited,
  isSet,
  numberOf,
  onUnlessFalse,
  optionalText,
  requiredText,
  textOrNull,
} from '../http/fields.ts';
import { HttpError } from '../http/http-error.ts';
import { RawResponse } from '../http/raw-response.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';

/** Of the older fields, a missing one is cleared; of those from `categoryName` on, it stays as it is. */
const PRODUCT = {
  sku: requiredText,
  nameFr: requiredText,
  nameAr: textOrNull,
  unit: unitOf,
  unitPrice: requiredText,
  taxCategoryName: requiredText,
  barcode: textOrNull,
  costBasis: textOrNull,
  cartonSize: cartonSizeOf,
  reorderThreshold: textOrNull,
  active: onUnlessFalse,
  categoryName: edited,
  extraBarcodes: extraBarcodesOf,
  scaleCode: edited,
  brand: edited,
  unitLabel: edited,
  serialTracking: edited,
  warrantyMonths: warrantyOf,
  image: imageOf,
};

export const productRoutes = ({ engine, config }: Till) => [
  route('POST /api/products', 'auth', { body: PRODUCT }, ({ actor, body }) =>
    engine.setProduct({ ...actor, ...body }),
  ),

  // Archived ones too: saving under a SKU changes whichever product has it.
  route('GET /api/products', 'auth', { query: { sku: requiredText } }, ({ query }) => {
    const productId = engine.findProductIdBySku(config.tenantId, query.sku);
    return { product: productId === null ? null : engine.getProduct(productId, config.tenantId) };
  }),

  route('GET /api/products/:productId/image', 'auth', { query: { v: optionalText } }, ({ params, query }) => {
    const image = engine.getProductImage(config.tenantId, params.productId);
    if (!image) throw new HttpError(404, 'no_image', 'this product has no image on this till');
    // An address that names the picture's hash never shows another picture.
    const isNamed = query.v === image.hash;
    return new RawResponse(image.bytes, {
      'content-type': image.contentType,
      'cache-control': isNamed ? 'private, max-age=31536000, immutable' : 'private, no-cache',
      etag: `"${image.hash}"`,
      'x-content-type-options': 'nosniff',
      'content-security-policy': "default-src 'none'",
    });
  }),
];

/** The engine knows which units there are. */
function unitOf(unit: Sent<ProductUnit>): ProductUnit {
  return requiredText(unit, 'unit') as ProductUnit;
}

function cartonSizeOf(size: Sent<number | string | null | undefined>): number | null {
  return isSet(size) ? numberOf(size) : null;
}

function warrantyOf(months: Sent<number | string | null | undefined>): number | null | undefined {
  return months === undefined ? undefined : numberOf(months);
}

function extraBarcodesOf(extraBarcodes: Sent<readonly string[] | undefined>): string[] | undefined {
  if (extraBarcodes === undefined || isTextList(extraBarcodes)) return extraBarcodes;
  throw badField('extraBarcodes must be a list of strings');
}

/** Only null removes the picture: an empty text is a picture that got lost on the way. */
function imageOf(image: Sent<string | null | undefined>): string | null | undefined {
  return image === undefined || image === null ? image : requiredText(image, 'image');
}
