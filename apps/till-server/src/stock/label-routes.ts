import { partsOf } from '@kavru/checkout-engine/slices';
import type { ShelfLabel } from '@kavru/checkout-engine/stock/shelf-labels';
import { newId } from '@kavru/domain/ids-and-hashes';
import { asText } from '@kavru/domain/json-values';
import type { Sent } from '../http/declared-fields.ts';
import { badField, numberOf, textIfSet } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { type LabelPrintOptions, labelCopies, labelsToEscPos } from '../printing/documents/label-layout.ts';
import { queuePrintInParts } from '../printing/queue/print-requests.ts';
import { loadPrinterSettings } from '../printing/settings/printer-settings.ts';

const MAX_PRODUCTS = 300;

/**
 * A printer has a few seconds to take a job, and takes only what its buffer holds. A job that it cannot take whole is
 * sent again from its first label, time after time. So many labels are a few kilobytes.
 */
const LABELS_PER_JOB = 50;

type LabelKind = LabelPrintOptions['kind'];

const LABELS_TO_PRINT = {
  productIds: productIdsOf,
  kind: (value: Sent<LabelKind | undefined>): LabelKind => (value === 'barcode' ? 'barcode' : 'shelf'),
  copies: copiesOf,
  jobId: textIfSet,
};

/** Labels for the shelf and for the goods: as data for a sheet that the browser prints, or on the receipt printer. */
export const labelRoutes = (till: Till) => {
  const { engine, config } = till;
  const { tenantId } = config;

  return [
    route('POST /api/labels/preview', 'auth', { body: { productIds: productIdsOf } }, ({ body }) => ({
      labels: engine.labelData(tenantId, body.productIds),
    })),

    route('POST /api/labels/print', 'auth', { body: LABELS_TO_PRINT }, ({ body, session }) => {
      const { productIds, kind, copies, jobId } = body;
      const labels = engine
        .labelData(tenantId, productIds)
        .flatMap((label) => Array<ShelfLabel>(copies).fill(label));
      const { paperWidth } = loadPrinterSettings(config.dbPath);
      const { currency } = engine.getLocaleSettings(tenantId);
      return queuePrintInParts(
        till,
        { jobId, kind: 'labels', documentId: newId(), wantOriginal: false, staffId: session.staffId },
        [...partsOf(labels, LABELS_PER_JOB)].map((part) =>
          labelsToEscPos(part, { kind, paperWidth, currency }),
        ),
      );
    }),
  ];
};

function productIdsOf(value: Sent<readonly string[]>): string[] {
  if (Array.isArray(value) && value.length >= 1 && value.length <= MAX_PRODUCTS) return value.map(asText);
  throw badField(`productIds must list 1 to ${MAX_PRODUCTS} products`);
}

function copiesOf(value: Sent<number | undefined>): number {
  const copies = numberOf(value) ?? 1;
  return labelCopies(Number.isFinite(copies) ? copies : 1);
}
