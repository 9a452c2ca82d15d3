import { purchasingApi, type ReceiptRequest } from '../api/calls/purchasing-api.ts';
import { translate } from '../language/translate.ts';
import { useImeiOverride } from '../serials/imei-override.tsx';
import { useSubmitWithId } from '../ui/sending/use-submit-with-id.ts';
import { useToast } from '../ui/toasts.tsx';

/** Books a delivery, with or without an order. `imeiDialog` is to be drawn outside the form. */
export function useSupplierReceipt(request: (receiptId: string) => ReceiptRequest, onDone: () => void) {
  const toast = useToast();
  const imei = useImeiOverride();
  const booking = useSubmitWithId({
    request,
    post: (receipt) => imei.run((imeiOverride) => purchasingApi.receive({ ...receipt, imeiOverride })),
    recordedAt: (receipt) => receipt.receivedAt,
    shown: ({ number }) => number,
    onRecorded({ number }) {
      toast(translate('Réception {n} enregistrée — stock mis à jour.', { n: number }));
      onDone();
    },
  });
  return { booking, imeiDialog: imei.dialog };
}
