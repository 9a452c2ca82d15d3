import { tillApi } from '../../api/calls/till-api.ts';
import type { Product } from '../../api/records/catalogue.ts';
import type { ParkedBasket, SaleLineRequest } from '../../api/records/sales.ts';
import { type BasketLine, newLine } from '../../basket/basket.ts';
import { translate } from '../../language/translate.ts';
import type { ShowToast } from '../../ui/toasts.tsx';
import type { FieldsFromInput } from '../cafe/cafe-controller.ts';
import type { ParkedBasketsInputs } from './use-parked-baskets.ts';
import type { TicketCustomer } from './use-ticket.ts';

/** Puts a basket that was set aside on the ticket again, as far as its articles are still sold. */
export async function resumeParkedBasket(
  { draftId }: Pick<ParkedBasket, 'draftId'>,
  { ticket, cafe, catalogue, isSellable, resetTicket }: ParkedBasketsInputs,
  toast: ShowToast,
): Promise<void> {
  if (cafe.adding) {
    toast(translate("Videz ou mettez en attente le ticket en cours avant d'en reprendre un autre."), 'bad');
    return;
  }
  // Without the catalogue every line would look like an article that is no longer sold.
  const { products } = catalogue ?? (await tillApi.catalogue());
  const fieldsFromInput = await cafe.parkedLineReader();
  const draft = await tillApi.resumeDraft(draftId);
  const sellable = new Map(products.filter(isSellable).map((product) => [product.productId, product]));
  const lines = draft.lines.flatMap((request) => {
    const product = sellable.get(request.productId);
    if (!product) return [];
    const { course } = request;
    const served = draft.table && typeof course === 'number' && { course };
    return { ...lineOfRequest(request, product, fieldsFromInput), ...served };
  });
  // A sent order that was emptied gives way: the kitchen would cook this basket in its place.
  if (cafe.editing) resetTicket();
  const onTable = cafe.table !== null && !cafe.editing;
  // A dish that was touched while they were on their way stays.
  ticket.setBasket((touched) => [...lines, ...touched]);
  ticket.setBasketDiscount(draft.basketDiscount);
  ticket.setCustomer(null);
  ticket.setDraftId(draft.draftId);
  if (draft.orderMode) cafe.setMode(draft.orderMode);
  if (draft.table) cafe.returnToTable(draft.table);
  else if (draft.label && !onTable) cafe.setLabel(draft.label);
  const dropped = draft.lines.length - lines.length;
  if (dropped > 0) {
    toast(
      translate('{n} article(s) du panier ne sont plus au catalogue et ont été retirés.', { n: dropped }),
      'bad',
    );
  }
  if (!draft.customerId) return;
  const customer = await findCustomer(draft.customerId);
  ticket.setCustomer(customer);
  if (!customer) toast(translate('Client du panier introuvable : choisissez-le à nouveau.'), 'bad');
}

function lineOfRequest(
  request: SaleLineRequest,
  product: Product,
  fieldsFromInput: FieldsFromInput,
): BasketLine {
  const { unitPriceOverride, overrideReason, labelPrice, serials } = request;
  return {
    ...newLine(product, request.quantity),
    discount: request.discount ?? null,
    override: unitPriceOverride ? { price: unitPriceOverride, reason: overrideReason ?? '' } : null,
    ...(labelPrice && { labelPrice, fromLabel: true as const }),
    ...fieldsFromInput(request),
    ...(serials?.length && { serials }),
  };
}

async function findCustomer(customerId: string): Promise<TicketCustomer | null> {
  const customers = await tillApi.customers().catch(() => []);
  const found = customers.find((customer) => customer.active && customer.customerId === customerId);
  return found ? { customerId, displayName: found.displayName, groupId: found.groupId ?? null } : null;
}
