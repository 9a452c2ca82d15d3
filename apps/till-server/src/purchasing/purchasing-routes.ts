import { SUPPLIER_PAYMENT_METHODS } from '@kavru/checkout-engine/purchasing/supplier-payments';
import { asText } from '@kavru/domain/json-values';
import type { Sent } from '../http/declared-fields.ts';
import { numberOr, oneOf, optional, optionalText, requiredText, textOrNull } from '../http/fields.ts';
import { longAnswer } from '../http/long-answer.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { parseImeiOverride, parseSerials } from '../serials/serial-fields.ts';
import { linesOf } from './line-fields.ts';

const ORDER = {
  lines: linesOf({ productId: requiredText, quantity: requiredText, unitCostExpected: textOrNull }),
  poId: requiredText,
  supplierId: requiredText,
  expectedDate: textOrNull,
  note: textOrNull,
};

const RECEIPT = {
  lines: linesOf({
    poLineId: textOrNull,
    productId: textOrNull,
    quantity: requiredText,
    unitCost: textOrNull,
    overReason: textOrNull,
    lotNumber: textOrNull,
    expiryDate: textOrNull,
    serials: optional(parseSerials),
  }),
  receiptId: requiredText,
  supplierId: textOrNull,
  poId: textOrNull,
  note: textOrNull,
  imeiOverride: parseImeiOverride,
};

const INVOICE = {
  invoiceId: requiredText,
  supplierId: requiredText,
  supplierReference: requiredText,
  invoiceDate: requiredText,
  totalExclTax: requiredText,
  dueDate: textOrNull,
  taxTotal: optional(requiredText),
  receiptIds: (value: Sent<readonly string[] | undefined>) => (Array.isArray(value) ? value.map(asText) : []),
  tolerance: optionalText,
  note: textOrNull,
};

const PAYMENT = {
  method: oneOf(...SUPPLIER_PAYMENT_METHODS),
  paymentId: requiredText,
  supplierId: requiredText,
  amount: requiredText,
  direction: (value: Sent<'payment' | 'refund' | undefined>) =>
    value === 'refund' ? ('refund' as const) : ('payment' as const),
  reference: textOrNull,
  invoiceId: textOrNull,
  note: textOrNull,
};

const RETURN = {
  lines: linesOf({
    productId: requiredText,
    quantity: requiredText,
    unitCost: textOrNull,
    serials: optional(parseSerials),
  }),
  returnId: requiredText,
  supplierId: requiredText,
  receiptId: textOrNull,
  reason: requiredText,
};

/** The engine asks for the permission of each document. */
export const purchasingRoutes = ({ engine, config, businessDate }: Till) => {
  const { tenantId, outletId, registerId } = config;

  return [
    route('GET /api/suppliers', 'auth', () => engine.listSuppliers(tenantId)),

    route(
      'POST /api/suppliers',
      'auth',
      { body: { displayName: requiredText, phone: optionalText } },
      ({ actor, body }) => engine.createSupplier({ ...actor, ...body }),
    ),

    route('GET /api/suppliers/:supplierId/statement', 'auth', ({ params: { supplierId } }) => {
      const today = businessDate();
      const account = {
        statement: engine.supplierStatement(tenantId, supplierId, today),
        invoices: engine.listSupplierInvoices(tenantId, supplierId, today),
      };
      return longAnswer(account, 'receipts', engine.listSupplierReceipts(tenantId, supplierId));
    }),

    route(
      'GET /api/purchasing/overview',
      'auth',
      { query: { limit: numberOr(Infinity) } },
      async ({ query }) => {
        const balances = new Map(
          engine.supplierBalances(tenantId).map((one) => [one.supplierId, one.balance]),
        );
        return {
          suppliers: engine
            .listSuppliers(tenantId)
            .map((supplier) => ({ ...supplier, balance: balances.get(supplier.supplierId) ?? '0.00' })),
          purchaseOrders: await engine.listPurchaseOrders(tenantId, query),
          orderCount: engine.countPurchaseOrders(tenantId),
        };
      },
    ),

    route('GET /api/purchase-orders/:poId', 'auth', ({ params }) =>
      engine.getPurchaseOrder(tenantId, params.poId),
    ),

    route('POST /api/purchase-orders', 'auth', { body: ORDER }, ({ actor, body }) =>
      engine.createPurchaseOrder({ ...actor, ...body }),
    ),

    route('POST /api/purchase-orders/:poId/send', 'auth', ({ actor, params }) =>
      engine.sendPurchaseOrder({ ...actor, ...params }),
    ),

    route(
      'POST /api/purchase-orders/:poId/close',
      'auth',
      { body: { reason: textOrNull } },
      ({ actor, params, body }) => engine.closePurchaseOrder({ ...actor, ...params, ...body }),
    ),

    route('POST /api/supplier-receipts', 'auth', { body: RECEIPT }, ({ actor, body }) =>
      engine.receiveSupplierGoods({ ...actor, ...body, outletId }),
    ),

    route('POST /api/supplier-invoices', 'auth', { body: INVOICE }, ({ actor, body }) =>
      engine.recordSupplierInvoice({
        ...actor,
        ...body,
        taxTotal: body.taxTotal ?? '0.00',
        today: businessDate(),
      }),
    ),

    route('POST /api/supplier-payments', 'auth', { body: PAYMENT }, ({ actor, body }) =>
      engine.recordSupplierPayment({ ...actor, ...body, registerId }),
    ),

    route('POST /api/supplier-returns', 'auth', { body: RETURN }, ({ actor, body }) =>
      engine.returnToSupplier({ ...actor, ...body, outletId }),
    ),
  ];
};
