import { useState } from 'react';
import type { CustomerWithBalance } from '../../api/records/customers.ts';
import { formatScaled, parseScaled } from '../../format/exact-numbers.ts';
import { currencyUnit } from '../../format/locale.ts';
import { formatDecimal } from '../../format/money.ts';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Field, Select } from '../../ui/forms/fields.tsx';
import { Alert, Loading } from '../../ui/notices.tsx';
import type { Payment } from '../use-payment.ts';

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
  if (customers.error !== undefined) {
    return (
      <Button size="touch" onClick={() => void customers.reload()}>
        {translate('Réessayer')}
      </Button>
    );
  }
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

/** Who pays on credit. The balance stays hidden until asked for: other customers may see the screen. */
function CreditCustomerSelect({
  customers,
  value,
  onChange,
  label,
  autoFocus = false,
}: {
  customers: readonly CustomerWithBalance[];
  /** The empty text for nobody. */
  value: string;
  onChange: (customerId: string) => void;
  label: string;
  autoFocus?: boolean;
}) {
  const active = customers.filter((customer) => customer.active);
  const chosen = active.find((customer) => customer.customerId === value);
  return (
    <div>
      <Field label={label}>
        <Select
          autoFocus={autoFocus}
          value={value}
          onChange={(event) => onChange(event.target.value)}
          className="h-11"
        >
          <option value="">{translate('Choisir…')}</option>
          {active.map((customer) => (
            <option key={customer.customerId} value={customer.customerId}>
              {nameAmong(active, customer)}
            </option>
          ))}
        </Select>
      </Field>
      {chosen && <CustomerBalance key={chosen.customerId} customer={chosen} />}
    </div>
  );
}

/** Two customers of one name are told apart by the end of their telephone numbers. */
function nameAmong(customers: readonly CustomerWithBalance[], customer: CustomerWithBalance): string {
  const { displayName, phone } = customer;
  const namesake = customers.some(
    (other) => other.customerId !== customer.customerId && other.displayName === displayName,
  );
  return namesake && phone ? `${displayName} · …${phone.slice(-4)}` : displayName;
}

function CustomerBalance({ customer }: { customer: CustomerWithBalance }) {
  const [shown, setShown] = useState(false);
  return (
    <div className="mt-1 text-sm">
      <Button
        variant="ghost"
        size="touch"
        className="px-2 text-brand-deep text-sm"
        aria-pressed={shown}
        onClick={() => setShown(!shown)}
      >
        {shown ? translate('Masquer le solde') : translate('Afficher le solde')}
      </Button>
      <p aria-live="polite" className="px-2">
        {shown && balanceText(customer)}
      </p>
    </div>
  );
}

function balanceText({ balance, creditCeiling }: CustomerWithBalance): string {
  const currency = currencyUnit();
  const due = translate('Solde dû : {balance} {currency}', { balance: formatDecimal(balance), currency });
  if (creditCeiling === null) return `${due} · ${translate('aucun plafond défini')}`;
  const available = formatScaled(parseScaled(creditCeiling, 2) - parseScaled(balance, 2), 2);
  const ceiling = translate('plafond {ceiling} {currency}, disponible {available} {currency}', {
    ceiling: formatDecimal(creditCeiling),
    available: formatDecimal(available),
    currency,
  });
  return `${due} · ${ceiling}`;
}
