/*
 * Offers the customers whose account can take a payment on credit, or what stands in the way: a
 * failed request, one still running, or an empty list.
 */
import { translate } from '../language/translate.ts';
import { CreditCustomerSelect } from '../selling/ticket-customer.tsx';
import { Button } from '../ui/button.tsx';
import { Alert, Loading } from '../ui/notices.tsx';
import type { Payment } from './use-payment.ts';

/** Whose account a payment on credit goes to. */
export function CreditCustomer({
  payment,
  label,
  autoFocus = false,
}: {
  payment: Payment;
  label: string;
  autoFocus?: boolean;
}) {
  const { entry, change, customers } = payment;
  // Comes first, because a failed request can leave the list undefined too and would look like
  // endless loading. The error's text is in the payment's refusal.
  if (customers.error !== undefined) {
    return (
      <Button size="touch" onClick={() => void customers.reload()}>
        {translate('Réessayer')}
      </Button>
    );
  }
  // Undefined means not loaded yet; an empty list is an answer and gets the warning below.
  if (!customers.offered) return <Loading />;
  if (customers.offered.length === 0) {
    return (
      <Alert tone="warn">{translate('Aucun client enregistré. Créez-le dans Clients et crédit.')}</Alert>
    );
  }
  return (
    <CreditCustomerSelect
      customers={customers.offered}
      value={entry.creditCustomerId}
      onChange={(creditCustomerId) => change({ creditCustomerId })}
      label={label}
      autoFocus={autoFocus}
    />
  );
}
