import { act, type ReactNode, StrictMode } from 'react';
import { describe, expect, it, vi } from 'vitest';
import type { DocumentAnswer, SalesDocument } from '../api/records/documents.ts';
import type { SessionSummary } from '../api/records/session.ts';
import { SessionContext } from '../api/session.ts';
import { Refusal, scriptedTill, testScreen } from '../testing/screen.ts';
import { ToastProvider } from '../ui/toasts.tsx';
import { DocumentDialog } from './document-dialog.tsx';
import { documentShareText, unitPriceExclTax } from './document-texts.ts';
import DocumentsPage from './documents-page.tsx';
import { IssueInvoiceDialog, IssueQuoteDialog } from './issue-dialogs.tsx';

const screen = testScreen();

const invoice = {
  document: {
    documentId: 'd1',
    kind: 'invoice',
    number: 'F-000001',
    status: 'issued',
    businessDate: '2026-03-02',
    issuedAt: '2026-03-02T10:00:00.000Z',
    customerId: 'c1',
    buyer: { name: 'Atlas', ice: '001234567000089' },
    lines: [{ nameFr: 'Thé', quantity: '3.000', taxRatePercent: '20', lineSubtotal: '100.00' }],
    vat: [{ ratePercent: '20', base: '100.00', tax: '20.00' }],
    subtotal: '100.00',
    taxTotal: '20.00',
    total: '120.00',
    sales: [],
    payments: [{ method: 'cheque', amount: '120.00', reference: '44', dueDate: '2026-04-01' }],
    validUntil: null,
    showPrices: true,
  },
  seller: { name: 'Épicerie', ids: {} },
} as unknown as DocumentAnswer;
const changed = (change: Partial<SalesDocument>) => ({
  ...invoice,
  document: { ...invoice.document, ...change },
});

function draw(page: ReactNode, role = 'admin', locale = {}) {
  const me = { staff: { role }, businessDate: '2026-03-02', locale } as SessionSummary;
  return screen.draw(
    <ToastProvider>
      <SessionContext value={{ me, refresh: async () => {}, logout: async () => {} }}>{page}</SessionContext>
    </ToastProvider>,
  );
}

const quoteDialog = (ticketId: string, isPaid = false) => (
  <IssueQuoteDialog
    {...{ ticketId, lines: [], basketDiscount: null, total: '5.00' }}
    customer={{ customerId: 'c1', displayName: 'Atlas' }}
    turnsOutPaid={async () => isPaid}
    onClose={() => {}}
    onIssued={() => {}}
  />
);

it('makes no quote of a ticket that turns out to be paid', async () => {
  const asked = scriptedTill({});
  await draw(quoteDialog('t1', true));
  await screen.press('Établir le devis');
  expect(asked.filter(({ request }) => request === 'POST /api/documents/quotes')).toEqual([]);
});

it('asks for the same quote of a ticket when the form is opened again after a lost answer', async () => {
  const asked = scriptedTill({});
  for (const ticketId of ['t1', 't1', 't2']) {
    await draw(null);
    await draw(quoteDialog(ticketId));
    await screen.press('Établir le devis');
  }
  const quotes = asked.filter(({ request }) => request === 'POST /api/documents/quotes');
  const [first, again, other] = quotes.map(({ body }) => (body as { documentId: string }).documentId);
  expect(again).toBe(first);
  expect(other).not.toBe(first);
});

describe('issuing an invoice', () => {
  const ISSUE = 'Établir la facture';
  const dialog = (
    <IssueInvoiceDialog saleIds={['s1']} customerId={null} onClose={() => {}} onIssued={() => {}} />
  );

  it('takes one number after a lost answer, and says that later changes are not on it', async () => {
    const asked = scriptedTill({
      'POST /api/documents/invoices': vi.fn().mockReturnValueOnce(undefined).mockReturnValue(invoice),
    });
    await draw(dialog);
    await screen.write('Raison sociale', 'Atlas');
    await screen.write('ICE', '001 234 567 00008');
    expect(screen.button(ISSUE).disabled).toBe(true);
    await screen.write('ICE', '001 234 567 000089');
    await screen.press(ISSUE);
    await screen.write('Raison sociale', 'Atlas SARL');
    await screen.press(ISSUE);
    const ids = asked.flatMap(({ body }) => (body as { documentId: string } | undefined)?.documentId ?? []);
    expect(ids).toEqual([ids[0], ids[0]]);
    expect(screen.text()).toContain('déjà enregistrée (F-000001)');
  });

  it("begins with what the sale's customer had on the last document", async () => {
    const asked = scriptedTill({
      'GET /api/customers': [{ customerId: 'c1', displayName: 'Atlas', phone: '0522', active: true }],
      'GET /api/documents': { documents: [invoice.document] },
    });
    await draw(
      <IssueInvoiceDialog saleIds={['s1']} customerId="c1" onClose={() => {}} onIssued={() => {}} />,
    );
    await screen.press(ISSUE);
    expect(asked.at(-1)?.body).toMatchObject({
      customerId: 'c1',
      buyer: { name: 'Atlas', ice: '001234567000089', phone: '0522' },
    });
  });

  it('gives no forgotten customer their name back', async () => {
    scriptedTill({
      'GET /api/customers': [{ customerId: 'c1', displayName: 'Client anonymisé 1', active: false }],
      'GET /api/documents': { documents: [invoice.document] },
    });
    await draw(
      <IssueInvoiceDialog saleIds={['s1']} customerId="c1" onClose={() => {}} onIssued={() => {}} />,
    );
    expect(screen.button(ISSUE).disabled).toBe(true);
  });

  it("sends the numbers of the shop's country", async () => {
    const asked = scriptedTill({});
    await draw(dialog, 'cashier', { pack: { buyerIds: [{ key: 'ninea', label: { fr: 'NINEA' } }] } });
    await screen.write('Raison sociale', 'Diop');
    await screen.write('NINEA', '0012345672G3');
    await screen.press(ISSUE);
    expect(asked.at(-1)?.body).toMatchObject({ buyer: { ids: { ninea: '0012345672G3' } } });
    expect(screen.text()).not.toContain('ICE');
  });

  it.each([
    [
      'fills the buyer from their last document',
      '',
      { name: 'Atlas', ice: '001234567000089', phone: '0611' },
    ],
    ['keeps what was typed while that was looked for', 'Tapé', { name: 'Tapé', ice: '' }],
  ])('%s', async (_, typed, buyer) => {
    let answer = () => {};
    const asked = scriptedTill({
      'GET /api/customers': [{ customerId: 'c1', displayName: 'Karim', phone: '0611', active: true }],
      'GET /api/documents': () =>
        new Promise((resolve) => {
          answer = () => resolve({ documents: [invoice.document] });
        }),
    });
    await draw(dialog);
    const choice = document.querySelector('select')!;
    choice.value = 'c1';
    await act(async () => choice.dispatchEvent(new Event('change', { bubbles: true })));
    if (typed) await screen.write('Raison sociale', typed);
    await act(async () => answer());
    await screen.press(ISSUE);
    expect(asked.at(-1)?.body).toMatchObject({ customerId: 'c1', buyer });
  });
});

describe('an issued document', () => {
  const viewer = (answer: DocumentAnswer) => (
    <DocumentDialog answer={answer} onClose={() => {}} onChanged={() => {}} />
  );

  it('shows as void when an earlier attempt voided it', async () => {
    scriptedTill({
      'POST /api/documents/d1/void': new Refusal(409, 'sales_document_state'),
      'GET /api/documents/d1': changed({ status: 'void', voidReason: 'Erreur' }),
    });
    await draw(viewer(invoice));
    expect(screen.text()).toContain('Cent vingt dirhams TTC.');
    await screen.press('Annuler le document');
    await screen.write('Motif', 'Erreur');
    await screen.press("Confirmer l'annulation");
    expect(screen.text()).toContain('Document annulé : Erreur');
    expect(screen.text()).not.toContain('WhatsApp');
  });

  it.each([
    ['120.00', false],
    ['126.00', true],
  ])('that becomes a sale of %s says whether prices have changed: %s', async (totalSnapshot, isSaid) => {
    const quote = changed({ kind: 'quote' });
    scriptedTill({
      'POST /api/documents/d1/convert': { document: quote.document, draft: { totalSnapshot } },
    });
    await draw(viewer(quote));
    await screen.press('Convertir en vente');
    expect(screen.text()).toContain('mis en attente');
    expect(screen.text().includes("126,00 MAD aujourd'hui, 120,00 sur le devis")).toBe(isSaid);
  });

  it('shows without its closing sentence when the total has no words', async () => {
    await draw(viewer(changed({ total: '1000000000000.00' })), 'cashier');
    expect(screen.text()).toContain('Cachet et signature');
    expect(screen.text()).not.toMatch(/Arrêtée|Annuler le document/);
  });

  it('names no price when it is a delivery note without them', async () => {
    const note = changed({ kind: 'delivery_note', showPrices: false });
    await draw(viewer(note));
    expect(document.querySelector('section')?.textContent).not.toMatch(/,00|HT/);
    expect(documentShareText(note)).toMatch(/Livré à : Atlas\nICE 001234567000089\n\n3 × Thé$/);
  });

  it('is sent as a message with its totals and payments', () => {
    expect(documentShareText(invoice).split('\n')).toEqual([
      '*Épicerie*',
      '',
      '*Facture N° F-000001* · 02/03/2026',
      'Client : Atlas',
      'ICE 001234567000089',
      '',
      'Désignation — Montant HT',
      '3 × Thé : 100,00',
      '',
      'Total HT : 100,00 MAD',
      'Total TVA : 20,00 MAD',
      '*Total TTC : 120,00 MAD*',
      'Mode de paiement : Chèque · N° 44 · à encaisser le 01/04/2026',
    ]);
  });

  it.each([
    ['3', '100.00', '33.33'],
    ['2', '0.05', '0.03'],
    ['0.250', '10', '40.00'],
    ['0.000', '5.00', '0.00'],
  ])('prices one of %s for %s at %s', (quantity, lineSubtotal, price) => {
    expect(unitPriceExclTax({ quantity, lineSubtotal })).toBe(price);
  });
});

describe('the list of documents', () => {
  it('tells a quote that ran out from one that ends today', async () => {
    const quote = (validUntil: string) =>
      changed({ documentId: validUntil, kind: 'quote', validUntil }).document;
    scriptedTill({ 'GET /api/documents': { documents: [quote('2026-03-02'), quote('2026-03-01')] } });
    await draw(<DocumentsPage />);
    expect(screen.text()).toMatch(/En cours.*Expiré/);
  });

  it.each([
    ['admin', true],
    ['cashier', false],
  ])('opens its settings by their address for %s: %s', async (role, open) => {
    scriptedTill({});
    window.location.hash = '/documents/parametres';
    await draw(
      <StrictMode>
        <DocumentsPage />
      </StrictMode>,
      role,
    );
    expect(screen.text().includes('Paramètres des documents')).toBe(open);
    expect(window.location.hash).toBe('#/documents');
  });
});
