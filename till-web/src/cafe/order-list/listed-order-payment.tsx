import { useState } from 'react';
import { PaymentDialog } from '../../checkout/payment-dialog.tsx';
import type { PaymentDialogProps } from '../../checkout/payment-props.ts';
import { translate } from '../../language/translate.ts';
import { CustomerPickerDialog } from '../../selling/ticket/customer-picker.tsx';
import { CustomerRow } from '../../selling/ticket/ticket-customer.tsx';
import type { TicketCustomer } from '../../selling/ticket/use-ticket.ts';

/** An order keeps no customer, and here it is on no ticket that shows one: who collects the points is chosen now. */
export function ListedOrderPayment(order: PaymentDialogProps) {
  const [customer, setCustomer] = useState<TicketCustomer | null>(null);
  const [choosing, setChoosing] = useState(false);
  return (
    <>
      <PaymentDialog
        {...order}
        loyaltyCustomerId={customer?.customerId ?? null}
        ticketCustomerId={customer?.customerId}
        customerRow={
          <CustomerRow
            customer={customer}
            loyalty
            priceGroupName={undefined}
            onChoose={() => setChoosing(true)}
            onRemove={() => setCustomer(null)}
          />
        }
      />
      {choosing && (
        <CustomerPickerDialog
          title={translate('Client fidélité')}
          groups={[]}
          onClose={() => setChoosing(false)}
          onPick={(picked) => {
            setCustomer(picked);
            setChoosing(false);
          }}
        />
      )}
    </>
  );
}
