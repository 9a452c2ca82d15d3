import { type Dispatch, type SetStateAction, useEffect, useRef, useState } from 'react';
import type { Discount } from '../../api/records/sales.ts';
import { newUuid } from '../../base/new-uuid.ts';
import { forgetStoredTicket, sessionStore } from '../../base/storage.ts';
import { type BasketLine, changeLine, grownLine, type LineChange, removeLine } from '../../basket/basket.ts';

/** Who buys: for points, or for the prices of their group. */
export interface TicketCustomer {
  customerId: string;
  displayName: string;
  groupId: string | null;
}

/** The line that was last added to, with a count that makes each increase visible. */
export interface LatestLine {
  key: string;
  increase: number;
}

export interface Ticket {
  /** The same whatever happens to the lines, until the ticket is paid, parked or cleared. */
  id: string;
  basket: readonly BasketLine[];
  setBasket: Dispatch<SetStateAction<readonly BasketLine[]>>;
  changeLine: (key: string, change: LineChange) => void;
  removeLine: (key: string) => void;
  /** The parked basket that this ticket continues. */
  draftId: string | null;
  setDraftId: (draftId: string | null) => void;
  basketDiscount: Discount | null;
  setBasketDiscount: (discount: Discount | null) => void;
  customer: TicketCustomer | null;
  setCustomer: (customer: TicketCustomer | null) => void;
  /** The line whose controls are open. */
  openLine: string | null;
  /** Opens a line and closes the one before; the open line closes. */
  toggleLine: (key: string) => void;
  latest: LatestLine | null;
  /** Everything as before the first article. */
  clear: () => void;
}

/**
 * The ticket that is being made. Its lines outlive a reload of the page; discount and customer do not, so that
 * neither is given to the next buyer unnoticed.
 */
export function useTicket(): Ticket {
  const [id, setId] = useState(() => sessionStore.read('kavru.cart.id.v1') || newUuid());
  const [basket, setBasket] = useState<readonly BasketLine[]>(loadStoredBasket);
  const [draftId, setDraftId] = useState(() => sessionStore.read('kavru.cart.draft.v1') || null);
  const [basketDiscount, setBasketDiscount] = useState<Discount | null>(null);
  const [customer, setCustomer] = useState<TicketCustomer | null>(null);
  const [openLine, setOpenLine] = useState<string | null>(null);
  const latest = useLatestLine(basket);
  // An empty ticket does not show its discount, which would go to whatever is paid next.
  if (basket.length === 0 && basketDiscount) setBasketDiscount(null);

  useEffect(() => {
    sessionStore.write('kavru.cart.id.v1', id);
  }, [id]);
  useEffect(() => {
    if (basket.length > 0) sessionStore.write('kavru.cart.v1', JSON.stringify(basket));
    else sessionStore.remove('kavru.cart.v1');
  }, [basket]);
  useEffect(() => {
    if (draftId) sessionStore.write('kavru.cart.draft.v1', draftId);
    else sessionStore.remove('kavru.cart.draft.v1');
  }, [draftId]);

  return {
    id,
    basket,
    setBasket,
    changeLine: (key, change) => setBasket((lines) => changeLine(lines, key, change)),
    removeLine: (key) => setBasket((lines) => removeLine(lines, key)),
    draftId,
    setDraftId,
    basketDiscount,
    setBasketDiscount,
    customer,
    setCustomer,
    openLine,
    toggleLine: (key) => setOpenLine((open) => (open === key ? null : key)),
    latest,
    clear() {
      // The answer that ends a ticket may come when its screen has gone, and with it the effects that store the lines.
      if (sessionStore.read('kavru.cart.id.v1') === id) forgetStoredTicket();
      setId(newUuid());
      setBasket([]);
      setCustomer(null);
      setBasketDiscount(null);
      setOpenLine(null);
      setDraftId(null);
    },
  };
}

function useLatestLine(basket: readonly BasketLine[]): LatestLine | null {
  const [latest, setLatest] = useState<LatestLine | null>(null);
  const before = useRef(basket);
  useEffect(() => {
    const key = grownLine(before.current, basket);
    before.current = basket;
    if (key) setLatest((previous) => ({ key, increase: (previous?.increase ?? 0) + 1 }));
  }, [basket]);
  return latest;
}

/** The lines kept by an earlier load of the page. What cannot be read as lines counts as none. */
export function loadStoredBasket(): BasketLine[] {
  const stored = sessionStore.readJson('kavru.cart.v1');
  return Array.isArray(stored) ? stored.filter(isBasketLine) : [];
}

function isBasketLine(value: unknown): value is BasketLine {
  const line = value as Partial<BasketLine> | null;
  return (
    typeof line?.key === 'string' &&
    typeof line.quantity === 'string' &&
    typeof line.product?.productId === 'string'
  );
}
