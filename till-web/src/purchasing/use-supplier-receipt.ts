import { purchasingApi, type ReceiptRequest } from '../api/purchasing-api.ts';
import { translate } from '../language/translate.ts';
import { useImeiOverride } from '../serials/imei-override.tsx';
import { useToast } from '../ui/toasts.tsx';
import { useBooking } from '../ui/use-booking.ts';

/** Books a delivery, with or without an order. `imeiDialog` is to be drawn outside the form. */
export function useSupplierReceipt(request: (receiptId: string) => ReceiptRequest, onDone: () => void) {
  const toast = useToast();
  const imei = useImeiOverride();
  const booking = useBooking({
    request,
    post: (receipt) => imei.run((imeiOverride) => purchasingApi.receive({ ...receipt, imeiOverride })),
    recordedAt: (receipt) => receipt.receivedAt,
    onRecorded({ number }) {
      toast(translate('Réception {n} enregistrée — stock mis à jour.', { n: number }));
      onDone();
    },
  });
  return { booking, imeiDialog: imei.dialog };
}
