import type { Buyer, BuyerRequest } from '@kavru/checkout-engine/documents/buyer';
import {
  SALES_DOCUMENT_KINDS,
  type SalesDocument,
  type SalesDocumentKind,
} from '@kavru/checkout-engine/documents/document-record';
import type { DocumentSettings } from '@kavru/checkout-engine/documents/document-settings';
import { isTextList, membersOf } from '@kavru/domain/json-values';
import { type Sent, unread } from '../http/declared-fields.ts';
import {
  badField,
  filledOrNull,
  onUnlessFalse,
  optionalText,
  requiredText,
  textAsSent,
  textOf,
} from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { parseBasketDiscount, parseLines } from '../sales/basket-lines.ts';
import { sellerOf } from './seller.ts';

const EVERY_ISSUE = { documentId: filledOrNull, buyer: buyerOf, note: filledOrNull };

/** Invoices, quotes and delivery notes. The engine asks for the right to void one and to change their settings. */
export const documentRoutes = (till: Till) => {
  const { engine } = till;
  const { tenantId } = till.config;
  const withSeller = (document: SalesDocument) => ({ document, seller: sellerOf(till) });

  return [
    route('GET /api/document-settings', 'auth', () => ({
      settings: engine.getDocumentSettings(tenantId),
      seller: sellerOf(till),
    })),

    route(
      'PUT /api/document-settings',
      'auth',
      { body: unread<Partial<DocumentSettings>>() },
      ({ actor, body }) => ({
        settings: engine.setDocumentSettings({ ...actor, settings: body }),
        seller: sellerOf(till),
      }),
    ),

    route('GET /api/documents', 'auth', { query: { kind: kindOf, q: optionalText } }, ({ query }) => ({
      documents: engine.listSalesDocuments(tenantId, { kind: query.kind, search: query.q }),
    })),

    route('GET /api/documents/:documentId', 'auth', ({ params }) =>
      withSeller(engine.getSalesDocument(tenantId, params.documentId)),
    ),

    route('GET /api/sales/:saleId/documents', 'auth', ({ params }) => ({
      documents: engine.salesDocumentsForSale(tenantId, params.saleId),
    })),

    route(
      'POST /api/documents/invoices',
      'auth',
      { body: { saleIds: saleIdsOf, customerId: filledOrNull, ...EVERY_ISSUE } },
      ({ actor, body }) => withSeller(engine.issueInvoice({ ...actor, ...body })),
    ),

    route(
      'POST /api/documents/quotes',
      'auth',
      {
        body: {
          lines: parseLines,
          basketDiscount: parseBasketDiscount,
          customerId: filledOrNull,
          validUntil: filledOrNull,
          ...EVERY_ISSUE,
        },
      },
      ({ actor, body }) => withSeller(engine.issueQuote({ ...actor, ...body })),
    ),

    route(
      'POST /api/documents/delivery-notes',
      'auth',
      { body: { saleId: saleIdOf, showPrices: onUnlessFalse, ...EVERY_ISSUE } },
      ({ actor, body }) => withSeller(engine.issueDeliveryNote({ ...actor, ...body })),
    ),

    route('POST /api/documents/:documentId/convert', 'auth', ({ actor, params }) =>
      engine.convertQuote({ ...actor, ...params }),
    ),

    route(
      'POST /api/documents/:documentId/void',
      'auth',
      { body: { reason: textOf } },
      ({ actor, params, body }) => withSeller(engine.voidSalesDocument({ ...actor, ...params, ...body })),
    ),
  ];
};

function saleIdOf(value: Sent<string>, name: string): string {
  return requiredText(filledOrNull(value), name);
}

function saleIdsOf(value: Sent<readonly string[]>): string[] {
  if (isTextList(value)) return value;
  throw badField('saleIds must be a list of sale ids');
}

function kindOf(value: Sent<SalesDocumentKind | undefined>): SalesDocumentKind | undefined {
  const kind = SALES_DOCUMENT_KINDS.find((known) => known === value);
  if (kind === undefined && value !== undefined) {
    throw badField(`kind must be one of ${SALES_DOCUMENT_KINDS.join(', ')}`);
  }
  return kind;
}

type TypedBuyer = { [Name in keyof Buyer]?: Buyer[Name] | null };

function buyerOf(value: Sent<TypedBuyer | null | undefined>): BuyerRequest {
  const buyer = membersOf(value);
  return { ...buyer, name: textAsSent(buyer.name) };
}
