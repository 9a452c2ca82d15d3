import { printedLines } from '@kavru/tests/support/printed-text';
import { expect, test } from 'vitest';
import { type CustomerStatement, statementToEscPos } from './statement-layout.ts';

const store = { name: 'Épicerie', address: null, phone: null, footer: 'Merci' };
const statement: CustomerStatement = {
  displayName: 'Fatima Zahra',
  creditCeiling: '1000.00',
  from: '2026-03-01',
  to: '2026-03-31',
  openingBalance: '100.00',
  closingBalance: '250.00',
  entries: [
    {
      date: '2026-03-02',
      kind: 'credit_sale',
      signedAmount: '200.00',
      receiptNumber: 'T-000040',
      note: 'jamais imprimé',
      balanceAfter: '300.00',
    },
    {
      date: '2026-03-10',
      kind: 'repayment',
      signedAmount: '-50.00',
      receiptNumber: null,
      note: 'en espèces',
      balanceAfter: '250.00',
    },
  ],
  totals: {
    creditSales: '200.00',
    repayments: '50.00',
    adjustmentsIncrease: '0.00',
    adjustmentsDecrease: '0.00',
  },
  aging: {
    asOf: '2026-03-31',
    buckets: { d0_30: '200.00', d31_60: '50.00', d61_90: '0.00', d90_plus: '0.00', credit: '0.00' },
  },
};

test('a customer can follow what they owe', () => {
  expect(printedLines(statementToEscPos(statement, store, { paperWidth: 58 })).join('\n')).toBe(`Épicerie
RELEVÉ DE COMPTE CLIENT
--------------------------------
Client : Fatima Zahra
Plafond de crédit       1 000,00
Période : du 01/03/2026 au
31/03/2026
--------------------------------
Solde au début            100,00
02/03/2026 Vente à crédit
T-000040                  200,00
                    solde 300,00
10/03/2026 Remboursement  -50,00
  en espèces
                    solde 250,00
--------------------------------
Ventes à crédit           200,00
Remboursements             50,00
SOLDE DÛ  250,00
--------------------------------
Ancienneté au 31/03/2026 :
  0 à 30 jours            200,00
  31 à 60 jours            50,00
  61 à 90 jours             0,00
  plus de 90 jours          0,00
Montants en MAD (dirhams)`);
});

test('a quiet month still shows the balance', () => {
  const quiet = { ...statement, entries: [], closingBalance: '100' };
  const lines = printedLines(statementToEscPos(quiet, store, { paperWidth: 80, currency: 'XOF' }));
  expect(lines).toContain('Aucune opération sur la période.');
  expect(lines).toContain('SOLDE DÛ             100');
  expect(lines).toContain('Montants en francs CFA (XOF)');
});
