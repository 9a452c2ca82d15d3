import { act, createRef } from 'react';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import type { Receipt } from '../api/records/documents.ts';
import type { SessionSummary } from '../api/records/session.ts';
import { SessionContext } from '../api/session.ts';
import { creditNoteOf, receiptLine, receiptOf } from '../testing/documents.ts';
import { browserPrinter, scriptedTill, testScreen } from '../testing/screen.ts';
import { dropStrayTaps } from '../ui/taps-and-scans/double-tap.ts';
import { CreditNoteDialog, CreditNoteView } from './credit-note.tsx';
import { ReprintButton, SaleReceiptPreview } from './receipt-preview.tsx';
import { ReceiptView } from './receipt-view.tsx';
import { WhatsAppReceiptButton } from './whatsapp-button.tsx';

const screen = testScreen();
const combo = { instanceId: 'a', nameFr: 'Midi', nameAr: null, quantity: '2' };
const phone = { ...receiptLine, serialKind: 'imei' } as const;
const serials = (serial: string) => [{ serial, warrantyEndsOn: '2026-03-30' }];

describe('the receipt on the screen says what the customer reads on paper', () => {
  it.each<[string, Partial<Receipt>, string | RegExp]>([
    ['the shop’s clock at the sale', {}, 'N° T-00012330/03/2025 11:04'],
    ['the tax at its rate', {}, 'TVA 20 % (base 30,83)6,17'],
    ['a copy, in both scripts', { copy: 'duplicate' }, 'DUPLICATA / نسخة'],
    ['the shop’s numbers', {}, 'ICE 001234567000089'],
    [
      'the order number with its till',
      { order: { number: 12, ref: 'A-012', mode: 'emporter', label: null } },
      /COMMANDE N° A.012À EMPORTER/,
    ],
    [
      'one price for a formule',
      {
        lines: [
          { ...receiptLine, combo },
          { ...receiptLine, nameFr: 'Eau', lineTotal: '5.10', combo },
        ],
      },
      '2 × Formule Midi42,10Thé vertEau',
    ],
    [
      'an IMEI that may be mistyped',
      { lines: [{ ...phone, serials: serials('356938035643800') }] },
      "IMEI : 356938035643800(IMEI non vérifié)Garantie jusqu'au 30/03/2026",
    ],
    [
      'an IMEI that is right',
      { lines: [{ ...phone, serials: serials('356938035643809') }] },
      'IMEI : 356938035643809Garantie',
    ],
    [
      'options for each unit',
      {
        lines: [
          { ...receiptLine, modifiers: [{ nameFr: 'Lait', nameAr: null, priceDelta: '2.50', quantity: 2 }] },
        ],
      },
      'dont Lait ×2 +5,00/u',
    ],
    [
      'when a cheque may be cashed',
      {
        tenders: [
          { method: 'cheque', amount: '37.00', reference: '778899', bank: 'BP', dueDate: '2024-05-31' },
        ],
      },
      'Chèque37,00N° 778899 · BP · à encaisser le 31/05/2024',
    ],
    [
      'a tip beside the total',
      { tip: { method: 'external_terminal', amount: '5.00', totalPaid: '42.00' } },
      'Pourboire carte (hors TVA)5,00Total payé42,00',
    ],
    ['thanks without a footer', {}, /Merci de votre visite !$/],
  ])('%s', async (_case, changes, text) => {
    await screen.draw(<ReceiptView receipt={receiptOf(changes)} />);
    expect(screen.text()).toMatch(text);
  });
});

it.each([
  [{ reasonCode: 'other', reason: 'boîte abîmée' } as const, 'Motif : Autre — boîte abîmée'],
  [{ reasonCode: 'expired', reason: '' } as const, 'Motif : Produit périmé'],
  [{ exchangeId: 'e1' }, 'Échange (retour + nouvel achat)'],
  [{ refundToPoints: { amount: '5.00', points: 50 } }, 'Rendu en points fidélité5,0050 points recrédités'],
])('the credit note explains itself: %o', async (changes, text) => {
  await screen.draw(<CreditNoteView creditNote={creditNoteOf(changes)} />);
  expect(screen.text()).toContain(text);
});

const printer = { configured: true, paperWidth: 58 } as const;
const waits = { printed: false, status: 'failed' } as const;

it('a credit note just posted goes out once as the original', async () => {
  const asked = scriptedTill({ 'GET /api/printer': printer, 'POST /api/returns/r1/print': waits });
  const announced = vi.fn();
  window.addEventListener('kavru:print-jobs', announced);
  await screen.draw(<CreditNoteDialog returnId="r1" note={creditNoteOf()} onClose={() => {}} />);
  await screen.press("Imprimer l'avoir");
  expect(asked.at(-1)?.body).toMatchObject({ copy: 'original', jobId: expect.any(String) });
  expect(announced).toHaveBeenCalledOnce();
});

it('a credit note stays until it can have been read, though the Enter that posted it is pressed again', async () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  onTestFinished(dropStrayTaps());
  scriptedTill({ 'GET /api/printer': printer });
  await screen.draw(<CreditNoteDialog returnId="r1" note={creditNoteOf()} onClose={() => {}} />);
  expect(document.activeElement?.textContent).toBe('Terminé');
  vi.advanceTimersByTime(250);
  expect(await screen.key('Enter')).toBe(false);
  vi.advanceTimersByTime(600);
  expect(await screen.key('Enter')).toBe(true);
});

it('an impatient finger gets one paper', async () => {
  onTestFinished(dropStrayTaps());
  const prints = { 'POST /api/returns/r1/print': waits, 'POST /api/sales/s1/print': waits };
  const asked = scriptedTill({ 'GET /api/printer': printer, ...prints });
  await screen.draw(
    <>
      <ReprintButton paper={createRef()} saleId="s1" />
      <CreditNoteDialog returnId="r1" note={creditNoteOf()} onClose={() => {}} />
    </>,
  );
  for (const name of ['Réimprimer', "Imprimer l'avoir"]) {
    for (const detail of [1, 2]) {
      const tap = new MouseEvent('click', { bubbles: true, detail });
      await act(async () => screen.button(name).dispatchEvent(tap));
    }
  }
  expect(asked.flatMap(({ request }) => (request in prints ? request : []))).toEqual([
    'POST /api/sales/s1/print',
    'POST /api/returns/r1/print',
  ]);
});

it('without a receipt printer the browser prints the receipt, whatever else is on the screen', async () => {
  const papers = browserPrinter();
  const asked = scriptedTill({ 'GET /api/printer': { ...printer, configured: false } });
  const receipt = createRef<HTMLElement>();
  await screen.draw(
    <>
      <ReceiptView ref={receipt} receipt={receiptOf()} />
      <CreditNoteView creditNote={creditNoteOf()} />
      <ReprintButton paper={receipt} saleId="s1" />
    </>,
  );
  await screen.press('Réimprimer');
  expect(papers).toEqual([expect.stringContaining('Reçu de caisse')]);
  expect(asked).toHaveLength(1);
});

it('opens WhatsApp with the receipt only for a number that can be reached', async () => {
  const open = vi.fn();
  vi.stubGlobal('open', open);
  const asked = scriptedTill({ 'GET /api/sales/s1/receipt': receiptOf() });
  const me = { locale: { country: 'SN', currency: 'XOF' } } as SessionSummary;
  await screen.draw(
    <SessionContext value={{ me, refresh: async () => {}, logout: async () => {} }}>
      <WhatsAppReceiptButton saleId="s1" />
    </SessionContext>,
  );
  await screen.press('WhatsApp');
  await act(() => import('./whatsapp-dialog.tsx'));
  await screen.write('Numéro WhatsApp du client', '77 123 45 67');
  await screen.press('Ouvrir WhatsApp');
  expect(screen.text()).toContain('Numéro invalide.');
  const [example = ''] = /\+[\d ]+/.exec(screen.text()) ?? [];
  expect(asked).toEqual([]);

  await screen.write('Numéro WhatsApp du client', example);
  await screen.press('Ouvrir WhatsApp');
  expect(open).toHaveBeenCalledWith(
    expect.stringMatching(/^https:\/\/wa\.me\/221771234567\?text=.*T-000123/),
    '_blank',
    'noopener',
  );
  expect(screen.text()).toBe('WhatsApp');
});

it('the browser prints the credit note alone, although the receipt below arrived later', async () => {
  let answerReceipt = (_receipt: Receipt) => {};
  scriptedTill({
    'GET /api/printer': printer,
    'GET /api/sales/s1/receipt': () => new Promise<Receipt>((done) => (answerReceipt = done)),
  });
  const page = (
    <>
      <SaleReceiptPreview ref={createRef()} saleId="s1" />
      <CreditNoteDialog returnId="r1" note={creditNoteOf()} onClose={() => {}} />
    </>
  );
  await screen.draw(page);
  answerReceipt(receiptOf());
  await screen.draw(page);
  expect(screen.text()).toContain('Reçu de caisse');

  window.dispatchEvent(new Event('beforeprint'));
  const sheet = document.getElementById('print-sheet');
  expect(sheet?.textContent).toContain('REMBOURSÉ');
  expect(sheet?.textContent).not.toContain('Reçu de caisse');
  expect(sheet?.textContent).toContain('size: 58mm');
  window.dispatchEvent(new Event('afterprint'));
});
