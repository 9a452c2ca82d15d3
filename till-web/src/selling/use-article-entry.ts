import { type RefObject, useCallback, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { tillApi } from '../api/calls/till-api.ts';
import type { Catalogue, Product } from '../api/records/catalogue.ts';
import { ApiError } from '../api/request.ts';
import { addLine, newLine } from '../basket/basket.ts';
import { addSerialLine, serialsOnTicket } from '../basket/serials.ts';
import { localizedName, translate } from '../language/translate.ts';
import { errorMessage } from '../refusals/error-text.ts';
import { useToast } from '../ui/toasts.tsx';
import type { CafeController } from './cafe/cafe-controller.ts';
import type { CatalogueIndex, GridFilters } from './grid/catalogue-filters.ts';
import { findTypedCode } from './grid/code-lookup.ts';
import type { Ticket } from './ticket/use-ticket.ts';

export interface ArticleEntryInputs {
  ticket: Ticket;
  cafe: CafeController;
  catalogue: Catalogue | undefined;
  index: CatalogueIndex;
  filters: GridFilters;
  searchField: RefObject<HTMLInputElement | null>;
}

/** What the till must still be told before the article can stand on the ticket. */
type OpenQuestion = { ask: 'quantity' | 'serial'; product: Product };

export interface ArticleEntry {
  search: string;
  setSearch: (text: string) => void;
  addToSearch: (character: string) => void;
  /** Enter in the search field, by hand or by a scanner. */
  lookupSearchCode: (typed: string) => Promise<void>;
  /** A touch on a product, wherever it is shown. */
  tapProduct: (product: Product) => void;
  addProduct: (product: Product, quantity?: string, label?: ScaleLabel) => void;
  addSerialUnit: (product: Product, serial: string) => void;
  question: OpenQuestion | null;
  setQuestion: (question: OpenQuestion | null) => void;
  /** What is still on its way to the ticket, by the engine or with the café's menu; and what was refused or unknown. */
  lookups: { running: number; missed: number };
  /** What was asked for a ticket that is cleared comes onto no other. */
  forgetLookups: () => void;
}

interface ScaleLabel {
  /** `null` on a label that carries a weight. */
  labelPrice: string | null;
}

/** The ways an article comes onto the ticket: touched, typed or scanned. */
export function useArticleEntry(inputs: ArticleEntryInputs): ArticleEntry {
  const { ticket, cafe, catalogue, index, filters, searchField } = inputs;
  const toast = useToast();
  const articles = useArticles(ticket, cafe);
  const { tapProduct, addProduct, addSerialUnit } = articles;
  const [search, setSearch] = useState('');
  const [lookups, setLookups] = useState({ running: 0, missed: 0 });
  const countLookup = (running: number, missed: number) =>
    setLookups((before) => ({ running: before.running + running, missed: before.missed + missed }));
  const clearings = useRef(0);

  async function lookupSearchCode(typed: string): Promise<void> {
    const code = typed.trim();
    if (code === '') return;
    const finding = findTypedCode(code, catalogue?.products ?? [], index, filters);
    // What stays in the field is replaced by the next scan, not continued.
    if (finding.kind === 'none') return searchField.current?.select();
    // A next scan must find the field empty, however long the engine takes to answer.
    setSearch('');
    if (finding.kind === 'ask') return askEngine(code, finding.serialLike);
    if (finding.kind === 'product') return tapProduct(finding.product);
    countLookup(0, 1);
    if (finding.kind === 'ingredient') {
      toast(translate('Cet article est un ingrédient : il ne se vend pas à la caisse.'), 'bad');
    } else {
      const name = localizedName(finding.product);
      toast(translate("« {name} » n'est pas vendu dans ce magasin.", { name }), 'bad');
    }
  }

  async function askEngine(code: string, serialLike: boolean): Promise<void> {
    const clearing = clearings.current;
    countLookup(1, 0);
    try {
      const found = await tillApi.scan(code);
      if (clearing !== clearings.current) return;
      if (found.kind === 'product') tapProduct(found.product);
      else if (found.kind === 'serial') addSerialUnit(found.product, found.serial);
      else addProduct(found.product, found.quantity, found);
      countLookup(-1, 0);
    } catch (error) {
      if (clearing !== clearings.current) return;
      countLookup(-1, 1);
      const unknown = error instanceof ApiError && error.code === 'unknown_code';
      if (!unknown) toast(errorMessage(error), 'bad');
      else if (!serialLike) toast(translate('Code inconnu : {code}', { code }), 'bad');
      bringBack(code);
    }
  }

  /** Shows a code that led to nothing, to be read and mended, unless the next one is being entered. */
  function bringBack(code: string): void {
    flushSync(() => setSearch((text) => text || code));
    if (searchField.current?.value === code) searchField.current.select();
  }

  return {
    ...articles,
    search,
    setSearch,
    addToSearch: (character) => setSearch((text) => text + character),
    lookupSearchCode,
    lookups: {
      running: lookups.running + cafe.awaitedDishes,
      missed: lookups.missed + cafe.refusedDishes,
    },
    forgetLookups() {
      clearings.current += 1;
      setLookups((before) => ({ ...before, running: 0 }));
    },
  };
}

/** What becomes of an article that the till knows: a line of the ticket, or a question first. */
function useArticles(ticket: Ticket, cafe: CafeController) {
  const toast = useToast();
  const [question, setQuestion] = useState<OpenQuestion | null>(null);
  const latestBasket = useRef(ticket.basket);
  latestBasket.current = ticket.basket;
  const latestTap = useRef<(product: Product) => void>(undefined);
  latestTap.current = (product) => {
    if (!cafe.onTap(product)) addProduct(product);
  };
  // Always the same function: a hundred tiles hold it and need not be drawn anew.
  const tapProduct = useCallback((product: Product) => latestTap.current?.(product), []);

  function addProduct(product: Product, quantity?: string, label?: ScaleLabel): void {
    if (product.unit !== 'piece' && quantity === undefined) {
      setQuestion({ ask: 'quantity', product });
    } else if (label) {
      const { labelPrice } = label;
      const line = { ...newLine(product, quantity), fromLabel: true as const };
      ticket.setBasket((basket) => [...basket, labelPrice ? { ...line, labelPrice } : line]);
    } else if (product.serialTracking) {
      setQuestion({ ask: 'serial', product });
    } else {
      ticket.setBasket((basket) => addLine(basket, newLine(product, quantity)));
    }
  }

  function addSerialUnit(product: Product, serial: string): void {
    // Other articles may have come onto the ticket while the engine looked for this unit.
    if (serialsOnTicket(latestBasket.current, product.productId).has(serial)) {
      toast(translate('Ce numéro est déjà sur le ticket.'), 'bad');
    }
    ticket.setBasket((basket) => addSerialLine(basket, newLine(product), serial) ?? basket);
  }

  return { tapProduct, addProduct, addSerialUnit, question, setQuestion };
}
