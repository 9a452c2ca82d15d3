/*
 * Checks the transfer forms at two awkward moments. The request drawer and the transfer editor are
 * drawn first without destinations and then with them, and the message after pressing send shows
 * what each form still misses. The last test saves one draft twice through the same saver and
 * expects the second save to be refused.
 */
import { describe, expect, it } from 'vitest';
import type { StockedProduct } from '../api/records/catalogue.ts';
import { scriptedTill, testScreen } from '../testing/screen.ts';
import { ToastProvider } from '../ui/toasts.tsx';
import { RequestStockDrawer } from './request-stock.tsx';
import { newDraftSaver, type Sender } from './transfer-draft.ts';
import { TransferEditor } from './transfer-editor.tsx';

const screen = testScreen();
const shared = { products: [] as StockedProduct[], onClose: () => {} };
const outlets = [{ outletId: 'there', name: 'Là', registers: [] }];

describe('a drawer that opened before the cloud named the outlets', () => {
  it.each([
    [
      'Envoyer la demande',
      (overview: Sender) => <RequestStockDrawer {...shared} overview={overview} onCreated={() => {}} />,
    ],
    [
      'Envoyer maintenant',
      (overview: Sender) => <TransferEditor {...shared} overview={overview} origin={{}} onSaved={() => {}} />,
    ],
  ])('takes the one that it then shows (%s)', async (action, drawer) => {
    // Null comes first, so the second drawing brings the outlets that the first one lacked.
    for (const destinations of [null, { outlets }]) {
      await screen.draw(
        <ToastProvider>{drawer({ outletId: 'here', registerId: 'me', destinations })}</ToastProvider>,
      );
      await screen.press(action);
      // Nobody picks an outlet here. Once the complaint moves on from the outlet to the product,
      // the form must have taken the single outlet by itself.
      expect(screen.text()).toContain(destinations ? 'Choisissez un produit' : 'Choisissez le magasin');
    }
  });
});

it('says that a correction came too late when the transfer has left already', async () => {
  // The till answers that the transfer is sent from the first save on. That save still resolves;
  // changing the quantity from 3 to 4 afterwards is what fails.
  scriptedTill({ 'POST /api/transfers': { status: 'sent' } });
  const save = newDraftSaver(undefined);
  const body = (quantity: string) => ({ toOutletId: 'there', lines: [{ productId: 'oil', quantity }] });
  await save(body('3'));
  await expect(save(body('4'))).rejects.toThrow('déjà enregistrée');
});
