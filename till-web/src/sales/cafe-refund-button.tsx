/*
 * Opens the list of café orders on its paid tab, focused on one order, so that the refund is made
 * there.
 */
import { useState } from 'react';
import { Button } from '../ui/buttons/button.tsx';
import { lazyPart } from '../ui/lazy-page.tsx';

const CafeOrdersDialog = lazyPart(
  async () => (await import('../cafe/order-list/cafe-orders-dialog.tsx')).CafeOrdersDialog,
);

/** What a café order paid for is given back from the order. */
export function CafeRefundButton({
  orderId,
  onChanged,
  children,
}: {
  orderId: string;
  onChanged: () => void;
  children: string;
}) {
  // Closing unmounts the dialog, so each opening starts again from the paid tab and this order.
  const [open, setOpen] = useState(false);
  return (
    <>
      <Button variant="primary" className="col-span-full" onClick={() => setOpen(true)}>
        {children}
      </Button>
      {open && (
        <CafeOrdersDialog
          initialTab="paid"
          focusOrderId={orderId}
          onChanged={onChanged}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  );
}
