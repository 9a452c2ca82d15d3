import {
  offUnlessTrue,
  oneOf,
  onUnlessFalse,
  optionalText,
  requiredText,
  wholeNumber,
} from '../http/fields.ts';
import { HttpError } from '../http/http-error.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';

const BARCODE_PROFILE = {
  valueKind: oneOf('price', 'weight'),
  profileId: optionalText,
  name: requiredText,
  prefix: requiredText,
  itemStart: wholeNumber,
  itemLength: wholeNumber,
  valueStart: wholeNumber,
  valueLength: wholeNumber,
  valueDecimals: wholeNumber,
  priceCheckDigit: offUnlessTrue,
  active: onUnlessFalse,
};

/** What a scanned code stands for, and how the labels of the shop's scales are read. */
export const codeRoutes = ({ engine, config: { tenantId, outletId } }: Till) => [
  route('GET /api/scan', 'auth', { query: { code: requiredText } }, ({ query: { code } }) => {
    const found = engine.resolveScan(tenantId, code);
    if (found) return found;
    const unit = engine.findSerialInStock({ tenantId, outletId, code });
    if (unit) return { kind: 'serial' as const, product: unit.product, serial: unit.serial };
    throw new HttpError(404, 'unknown_code', 'no product or label profile matches this code');
  }),

  route('GET /api/barcode-profiles', 'auth', () => engine.listBarcodeProfiles(tenantId)),

  route('POST /api/barcode-profiles', 'auth', { body: BARCODE_PROFILE }, ({ actor, body }) =>
    engine.setBarcodeProfile({ ...actor, profile: body }),
  ),
];
