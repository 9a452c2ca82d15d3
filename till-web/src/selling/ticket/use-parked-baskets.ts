import { useEffect, useEffectEvent, useState } from 'react';
import { isUnanswered, useApiData } from '../../api/api-data.ts';
import { tillApi } from '../../api/calls/till-api.ts';
import type { Catalogue, Product } from '../../api/records/catalogue.ts';
import type { ParkedBasket, SaleLineRequest } from '../../api/records/sales.ts';
import { navigate } from '../../base/hash-route.ts';
import { type BasketLine, basketToRequestLines, newLine } from '../../basket/basket.ts';
import { markTranslatable, translate } from '../../language/translate.ts';
import { errorMessage } from '../../refusals/error-text.ts';
import { useToast } from '../../ui/toasts.tsx';
import type { CafeController, FieldsFromInput } from '../cafe/cafe-controller.ts';
import type { Ticket, TicketCustomer } from './use-ticket.ts';

/** Kept with the cancelled basket, in French like every stored reason. */
const TICKET_CLEARED = markTranslatable('Ticket vidé à la caisse');

export interface ParkedBasketsInputs {
  ticket: Ticket;
  cafe: CafeController;
  catalogue: Catalogue | undefined;
  isSellable: (product: Product) => boolean;
  resetTicket: () => void;
  /** Asked before the ticket is parked or cleared. */
  turnsOutPaid: () => Promise<boolean>;
}

export interface ParkedBaskets {
  /** Those that wait; the one that became the ticket is not among them. */
  drafts: readonly ParkedBasket[];
  /** The name of that one; empty when it has none. */
  label: string;
  /** Whether the ticket waits in the list is not known: it has not been read, or not since a request about it failed. */
  unsettled: boolean;
  reloadDrafts: () => Promise<void>;
  parkCurrentBasket: (label: string) => Promise<void>;
  resumeParkedBasket: (draft: ParkedBasket) => Promise<void>;
  cancelParkedBasket: (draft: ParkedBasket) => Promise<void>;
  /** Empties the ticket; a basket that it continued is given up with it. */
  clearTicket: () => Promise<void>;
}

/** Tickets set aside on this till. Failures of parking, resuming and cancelling reach the dialog that asked. */
export function useParkedBaskets(inputs: ParkedBasketsInputs): ParkedBaskets {
  const { ticket, cafe, catalogue, isSellable, resetTicket, turnsOutPaid } = inputs;
  const toast = useToast();
  const { data, error, reload: reloadDrafts } = useApiData(tillApi.drafts, [ticket.draftId]);
  const drafts = data?.drafts.filter((draft) => draft.draftId !== ticket.draftId) ?? [];
  const label = data?.drafts.find((draft) => draft.draftId === ticket.draftId)?.label ?? '';
  // It was parked, and the answer got lost. From now on it is that basket, which is paid or given up with it.
  if (!ticket.draftId && data?.drafts.some((draft) => draft.draftId === ticket.id)) {
    ticket.setDraftId(ticket.id);
  }

  const [unsettled, setUnsettled] = useState(false);
  useEffect(() => setUnsettled(data === undefined), [data]);

  /** What the till refuses or leaves unanswered may have changed the list, here or in another window. */
  async function orListAgain<T>(request: Promise<T>): Promise<T> {
    try {
      return await request;
    } catch (error) {
      setUnsettled(true);
      void reloadDrafts();
      throw error;
    }
  }

  async function parkCurrentBasket(label: string): Promise<void> {
    if (await turnsOutPaid()) return;
    await orListAgain(
      tillApi.parkBasket({
        // A second attempt writes over the first.
        draftId: ticket.draftId ?? ticket.id,
        label: label.trim() || null,
        orderMode: cafe.mode,
        tableId: cafe.table?.tableId,
        covers: cafe.table?.covers,
        lines: basketToRequestLines(ticket.basket),
        basketDiscount: ticket.basketDiscount,
        customerId: ticket.customer?.customerId ?? null,
      }),
    );
    toast(translate('Panier mis en attente'));
    resetTicket();
    await reloadDrafts();
  }

  async function resumeParkedBasket({ draftId }: Pick<ParkedBasket, 'draftId'>): Promise<void> {
    if (cafe.adding) {
      toast(translate("Videz ou mettez en attente le ticket en cours avant d'en reprendre un autre."), 'bad');
      return;
    }
    // Without the catalogue every line would look like an article that is no longer sold.
    const { products } = catalogue ?? (await tillApi.catalogue());
    const fieldsFromInput = await cafe.parkedLineReader();
    const draft = await orListAgain(tillApi.resumeDraft(draftId));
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

  /** What waits for the table that was touched on the floor comes onto the ticket by itself. */
  const resumeChosen = useEffectEvent(async (draftId: string) => {
    try {
      await resumeParkedBasket({ draftId });
    } catch (error) {
      resetTicket();
      toast(errorMessage(error), 'bad');
    }
  });
  const { chosenDraftId } = cafe;
  const ready = catalogue !== undefined;
  useEffect(() => {
    if (ready && chosenDraftId) void resumeChosen(chosenDraftId);
  }, [ready, chosenDraftId]);

  async function cancelParkedBasket({ draftId }: ParkedBasket): Promise<void> {
    await orListAgain(tillApi.cancelDraft(draftId));
    toast(translate('Panier en attente annulé'));
    await reloadDrafts();
  }

  async function clearTicket(): Promise<void> {
    try {
      if (await turnsOutPaid()) return;
    } catch (error) {
      return toast(errorMessage(error), 'bad');
    }
    const { draftId } = ticket;
    resetTicket();
    // What is tapped next would belong to no table.
    if (cafe.table) navigate('/salle');
    if (!draftId) return;
    // A basket that cannot be cancelled now is listed again and can be cancelled there.
    await tillApi.cancelDraft(draftId, TICKET_CLEARED).catch(() => {});
    await reloadDrafts();
  }

  return {
    drafts,
    label,
    unsettled: unsettled && (error === undefined || isUnanswered(error)),
    reloadDrafts,
    parkCurrentBasket,
    resumeParkedBasket,
    cancelParkedBasket,
    clearTicket,
  };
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
