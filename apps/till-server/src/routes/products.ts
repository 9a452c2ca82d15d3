import type { SetProduct } from '@kavru/checkout-engine/catalogue/product-editor';
import type { ProductUnit } from '@kavru/checkout-engine/catalogue/product-record';
import type { StaffRequest } from '@kavru/checkout-engine/context-types';
import { isTextList, type JsonRecord } from '@kavru/domain/json-values';
import { badField, edited, isSet, numberOf, opt, str } from '../http/fields.ts';
import { HttpError } from '../http/http-error.ts';
import { RawResponse } from '../http/raw-response.ts';
import type { RouteModule } from '../http/route-context.ts';

export const productRoutes: RouteModule = (route, { engine, config }) => {
  route('POST', '/api/products', 'auth', ({ actor, body }) =>
    engine.setProduct({ ...actor, ...parseProduct(body) }),
  );

  route('GET', '/api/products/:productId/image', 'auth', ({ params, query }) => {
    const image = engine.getProductImage(config.tenantId, params.productId);
    if (!image) throw new HttpError(404, 'no_image', 'this product has no image on this till');
    // An address that names the picture's hash never shows another picture.
    const isNamed = query.get('v') === image.hash;
    return new RawResponse(image.bytes, {
      'content-type': image.contentType,
      'cache-control': isNamed ? 'private, max-age=31536000, immutable' : 'private, no-cache',
      etag: `"${image.hash}"`,
      'x-content-type-options': 'nosniff',
      'content-security-policy': "default-src 'none'",
    });
  });
};

/** Of the older fields, a missing one is cleared; of those from `categoryName` on, it stays as it is. */
function parseProduct(body: JsonRecord): Omit<SetProduct, keyof StaffRequest> {
  return {
    sku: str(body.sku, 'sku'),
    nameFr: str(body.nameFr, 'nameFr'),
    nameAr: opt(body.nameAr) ?? null,
    unit: str(body.unit, 'unit') as ProductUnit,
    unitPrice: str(body.unitPrice, 'unitPrice'),
    taxCategoryName: str(body.taxCategoryName, 'taxCategoryName'),
    barcode: opt(body.barcode) ?? null,
    costBasis: opt(body.costBasis) ?? null,
    cartonSize: isSet(body.cartonSize) ? numberOf(body.cartonSize) : null,
    reorderThreshold: opt(body.reorderThreshold) ?? null,
    active: body.active !== false,
    categoryName: edited(body.categoryName),
    extraBarcodes: extraBarcodesOf(body),
    scaleCode: edited(body.scaleCode),
    brand: edited(body.brand),
    unitLabel: edited(body.unitLabel),
    serialTracking: edited(body.serialTracking),
    warrantyMonths: body.warrantyMonths === undefined ? undefined : numberOf(body.warrantyMonths),
    image: imageOf(body),
  };
}

function extraBarcodesOf({ extraBarcodes }: JsonRecord): string[] | undefined {
  if (extraBarcodes === undefined || isTextList(extraBarcodes)) return extraBarcodes;
  throw badField('extraBarcodes must be a list of strings');
}

/** Only null removes the picture: an empty text is a picture that got lost on the way. */
function imageOf({ image }: JsonRecord): string | null | undefined {
  return image === undefined || image === null ? image : str(image, 'image');
}
