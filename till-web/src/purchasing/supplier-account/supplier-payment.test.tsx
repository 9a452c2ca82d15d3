import { expect, it } from 'vitest';
import type { SupplierStatement } from '../../api/calls/purchasing-api.ts';
import { setSessionLocale } from '../../format/locale.ts';
import { testScreen } from '../../testing/screen.ts';
import { ToastProvider } from '../../ui/toasts.tsx';
import { SupplierPaymentDialog } from './supplier-payment.tsx';

const screen = testScreen();

it.each([
  ['MAD', '1500.00', ['1000.00', '500.00'], '1000'],
  ['MAD', '707.20', ['732.20'], '707,2'],
  ['MAD', '-50.00', ['1000.00'], ''],
  ['MAD', '300.00', [], ''],
  ['XOF', '7916.67', ['10000'], '7917'],
  ['XOF', '0.33', ['2083'], ''],
])('in %s, with %s owed and %j open, %j is proposed', async (currency, balance, open, proposed) => {
  setSessionLocale({ locale: { currency } } as Parameters<typeof setSessionLocale>[0]);
  const openInvoices = open.map((outstanding, place) => ({ invoiceId: `i${place}`, outstanding }));
  const statement = { supplierId: 's', balance, openInvoices } as unknown as SupplierStatement;
  await screen.draw(
    <ToastProvider>
      <SupplierPaymentDialog statement={statement} onClose={() => {}} />
    </ToastProvider>,
  );
  expect((document.activeElement as HTMLInputElement).value).toBe(proposed);
});
