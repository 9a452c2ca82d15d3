/*
 * Checks the plain-text receipt against fixed sales: one whole receipt to the letter, then the
 * parts that appear only with changed prices, a copy, another currency or a debt. The cases spread
 * LINE and SALE and replace only the fields they are about.
 */
import { expect, it } from 'vitest';
import { renderReceiptText } from './receipt-text.ts';
import type { Sale, SaleLine } from './sale-types.ts';

/**
 * A line at the shop's own price: the three nulls keep the star and the reasons off the receipt.
 */
const LINE = {
  quantity: '2.000',
  unitPrice: '5.00',
  lineTotal: '10.00',
  overrideReason: null,
  discountAmount: null,
  discountReason: null,
} as SaleLine;

/**
 * The null currency makes the receipt fall back to MAD.
 */
const SALE = {
  saleId: '0f1e2d3c-4b5a-4978-8695-a4b3c2d1e0f0',
  postedAt: '2026-01-15T11:00:00.000Z',
  lines: [LINE],
  subtotal: '8.33',
  taxTotal: '1.67',
  total: '10.00',
  cashTendered: '20.00',
  changeGiven: '10.00',
  receivableAmount: '0.00',
  basketDiscount: null,
  currency: null,
} as Sale;

// Compares the full text, so a change of a single space in the layout fails here.
it('is the same text for the same sale, to the letter', () => {
  expect(renderReceiptText(SALE)).toBe(`================================
          Kavru (pilote)
      Reçu de caisse - MAD
================================
Vente: 0f1e2d3c  Date: 2026-01-15T11:00:00.000Z
--------------------------------
2.000 x 5.00  = 10.00 MAD
--------------------------------
Sous-total:        8.33 MAD
TVA:               1.67 MAD
TOTAL:             10.00 MAD
Espèces reçues:    20.00 MAD
Monnaie rendue:    10.00 MAD
================================
          Merci !
================================`);
});

// The long excerpt also fixes the order of the blocks: line, reasons for its price, basket
// discount, totals.
it('says why goods were sold for less, and that it is a copy', () => {
  const line = { ...LINE, overrideReason: 'fin de série', discountAmount: '1.00', discountReason: 'rayé' };
  const basketDiscount = { kind: 'percent', value: '10', reason: 'fidèle', total: '0.90' } as const;
  const text = renderReceiptText({ ...SALE, lines: [line], basketDiscount }, { isDuplicate: true });
  expect(text).toContain('MAD\n      ** DUPLICATA **\n====');
  expect(text).toContain(`2.000 x 5.00  = 10.00 MAD *
  remise -1.00 MAD
--------------------------------
* Prix modifié: fin de série
* Remise: rayé
--------------------------------
Dont remise panier (10%): 0.90 MAD *
* Remise panier: fidèle
--------------------------------
Sous-total:`);
});

// The thousands are parted by U+202F, a narrow no-break space, written as an escape because it
// looks like an ordinary one.
it('writes francs without decimals, in groups of three', () => {
  const francs = { subtotal: '1500', taxTotal: '0', total: '1500', cashTendered: '0', changeGiven: '0' };
  const lines = [{ ...LINE, lineTotal: '1500' }];
  const text = renderReceiptText({ ...SALE, ...francs, lines, receivableAmount: '1500', currency: 'XOF' });
  expect(text).toContain('Reçu de caisse - XOF');
  expect(text).toContain('TOTAL:             1\u202f500 F CFA');
  expect(text).toContain('Solde client:      1\u202f500 F CFA');
});

// A zero may come with decimals, without them or with a minus sign.
it.each(['0.00', '-0.00', '0'])('shows no debt of %s', (receivableAmount) => {
  expect(renderReceiptText({ ...SALE, receivableAmount })).not.toContain('Solde client');
});
