import { expect, it } from 'vitest';
import type { Product } from '../../../api/records/catalogue.ts';
import { scriptedTill, testScreen } from '../../../testing/screen.ts';
import { ToastProvider } from '../../../ui/toasts.tsx';
import { SerialPickerDialog } from './serial-picker.tsx';

const screen = testScreen();

it('does not call units missing whose list could not be had, and still sells one that is typed', async () => {
  const sold: string[] = [];
  scriptedTill({ 'POST /api/serials/check': { ok: true, serial: 'SN1' } });
  const drill = { productId: 'drill', nameFr: 'Perceuse', serialTracking: 'serial' } as Product;
  await screen.draw(
    <ToastProvider>
      <SerialPickerDialog
        product={drill}
        taken={new Set()}
        onClose={() => {}}
        onPick={(serial) => sold.push(serial)}
      />
    </ToastProvider>,
  );
  expect(screen.text()).not.toContain('Aucun numéro en stock');
  await screen.write('Numéro de série', 'sn1');
  await screen.press('Ajouter au ticket');
  expect(sold).toEqual(['SN1']);
});
