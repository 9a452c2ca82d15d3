import { expect, it, vi } from 'vitest';
import type { SupplierStatement } from '../api/calls/purchasing-api.ts';
import { LostAnswer, scriptedTill, testScreen } from '../testing/screen.ts';
import { ToastProvider } from '../ui/toasts.tsx';
import { StatementEntries } from './supplier-account/statement-tables.tsx';
import SuppliersPage from './suppliers-page.tsx';

const screen = testScreen();
const AT = '2026-03-02T10:00:00.000Z';

it.each([
  ['Rif', 'Fournisseur ajouté.'],
  ['Rif SARL', 'Votre première saisie était déjà enregistrée'],
])('adds a supplier once when the answer is lost and "%s" is sent again', async (name, said) => {
  const add = vi.fn(() => new LostAnswer({ displayName: 'Rif' }));
  scriptedTill({ 'GET /api/suppliers': [], 'POST /api/suppliers': add });
  await screen.draw(
    <ToastProvider>
      <SuppliersPage />
    </ToastProvider>,
  );
  await screen.press('Nouveau fournisseur');
  await screen.write('Nom', 'Rif');
  await screen.press('Ajouter');
  await screen.write('Nom', name);
  await screen.press('Ajouter');
  expect(add).toHaveBeenCalledOnce();
  expect(screen.text()).toContain(said);
});

it('shows the end of a long account, in the order of time', async () => {
  const entries = Array.from({ length: 150 }, (_, place) => ({
    at: AT,
    kind: 'payment',
    documentId: `d${place}`,
    number: `PF-${place + 1}.`,
    reference: null,
    amount: '1.00',
    effect: '-1.00',
    runningBalance: '0.00',
  })) as SupplierStatement['entries'];
  await screen.draw(<StatementEntries entries={entries} />);
  expect(screen.text()).toMatch(/PF-149\..*PF-150\./);
  expect(screen.text()).not.toContain('PF-1.');
  await screen.press('Afficher la suite');
  expect(screen.text()).toContain('PF-1.');
});
