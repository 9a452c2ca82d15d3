/*
 * Checks the printing page against a scripted till: saving and testing a printer, the limits of
 * the port, the receipt preview, access with a narrow permission, and a café pack that cannot be
 * switched off. `openPage` draws the page inside a session and returns the list of requests, so a
 * test can judge what was sent as well as what is shown.
 */
import { expect, it } from 'vitest';
import type { SessionSummary } from '../api/records/session.ts';
import { SessionContext } from '../api/session.ts';
import { type Answers, Refusal, scriptedTill, testScreen } from '../testing/screen.ts';
import PrintingPage from './printing-page.tsx';

const screen = testScreen();
const settings = {
  host: null,
  port: 9100,
  paperWidth: 80,
  autoPrint: false,
  openDrawerOnCash: false,
  header: { address: null, phone: null, ids: { ice: null, if: null }, footer: null },
} as const;
/**
 * Holds just what these tests need. The cast hides the rest, so a component that begins to read
 * another field gets undefined here.
 */
const me = {
  staff: { displayName: 'Salma', role: 'owner' },
  cafe: { enabled: false },
  store: { name: 'Épicerie Atlas' },
  locale: {},
} as SessionSummary;

async function openPage(answers: Answers = {}, session = me) {
  // A test's own answers are spread last and so replace the default printer settings.
  const asked = scriptedTill({ 'GET /api/settings/printer': settings, ...answers });
  await screen.draw(
    <SessionContext value={{ me: session, refresh: async () => {}, logout: async () => {} }}>
      <PrintingPage />
    </SessionContext>,
  );
  // This list goes on growing after the return, as later presses send more requests.
  return asked;
}

it('keeps a new address even when the printer behind it does not answer', async () => {
  // The save echoes its body and succeeds; only the test print is refused.
  const asked = await openPage({
    'POST /api/settings/printer': (body) => body,
    'POST /api/printer/test': new Refusal(502, 'printer_unreachable'),
  });
  expect(screen.button('Imprimer une page de test').disabled).toBe(true);
  await screen.write("Adresse IP de l'imprimante", ' 192.168.1.9 ');
  await screen.press('Imprimer une page de test');
  // The order matters: the address is saved first, without the spaces typed around it, and the
  // test print follows. Its failure therefore cannot undo the save.
  expect(asked.slice(-2)).toMatchObject([
    { request: 'POST /api/settings/printer', body: { ...settings, host: '192.168.1.9' } },
    { request: 'POST /api/printer/test' },
  ]);
  expect(document.querySelector('[role="alert"]')).not.toBeNull();
});

it.each([
  ['65535', true],
  ['65536', false],
  ['0', false],
  ['9100.5', false],
  ['', false],
])('port "%s" can be saved: %s', async (port, accepted) => {
  // The page starts with port 9100, so the typed port is the only thing that changes. 65535 is the
  // highest TCP port.
  await openPage();
  await screen.write('Port', port);
  expect(screen.button('Enregistrer').disabled).toBe(!accepted);
});

it('shows on the receipt what is typed for it', async () => {
  await openPage();
  await screen.write('Message de bas de reçu', 'Ouvert le dimanche');
  await screen.write('ICE', '001234567000089');
  // The closing `$` requires the footer message to be the last text on the receipt, somewhere
  // after the ICE.
  expect(document.querySelector('section[aria-label="Reçu"]')?.textContent).toMatch(
    /ICE 001234567000089.*Ouvert le dimanche$/,
  );
});

it('opens for whoever only looks after the tips, without asking for the printers', async () => {
  const asked = await openPage({}, { ...me, staff: { ...me.staff, permissions: ['settings.tips'] } });
  expect(screen.button('Activer les pourboires').disabled).toBe(false);
  // An empty list proves that not even the printer settings were asked for.
  expect(asked).toEqual([]);
});

it("names what keeps the café open, but not the other tills' orders", async () => {
  // The second order has `replicaOf`, which marks it as another till's, so only number 7 may be
  // named.
  const orders = [
    { orderId: 'a', orderNumber: 7, label: 'Terrasse' },
    { orderId: 'b', orderNumber: 8, replicaOf: 'T2' },
  ];
  await openPage(
    {
      'POST /api/cafe': new Refusal(409, 'cafe_pack_busy', { undeliveredTickets: 2 }),
      'GET /api/cafe/orders?status=open': { orders },
    },
    { ...me, cafe: { ...me.cafe, enabled: true } },
  );
  await screen.press('Désactiver le pack café');
  // The text of neighbouring elements is joined without a space: 'Terrasse' is followed directly
  // by the count of 2 tickets.
  expect(screen.text()).toContain('Commandes ouvertes :N° 7 · Terrasse2 ticket(s) cuisine');
});
