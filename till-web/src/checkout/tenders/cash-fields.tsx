import { useRef } from 'react';
import { formatDecimal, fromMinorUnits } from '../../format/money.ts';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { AmountInput } from '../../ui/forms/amount-input.tsx';
import { Field } from '../../ui/forms/fields.tsx';
import { isTouchOnlyDevice, useQuietKeyboard } from '../../ui/forms/quiet-input.tsx';
import { Money } from '../../ui/values/money.tsx';
import { fieldAmount, quickCashAmounts } from '../payment-state.ts';
import type { Payment } from '../use-payment.ts';

/** The cash that was handed over, and what to give back. */
export function CashFields({
  payment,
  exact,
  autoFocus = false,
}: {
  payment: Payment;
  /** The amount whose button reads "exact". */
  exact: bigint;
  autoFocus?: boolean;
}) {
  const { entry, state, terms, change } = payment;
  const { scale } = terms;
  const field = useRef<HTMLInputElement>(null);
  const keyboard = useQuietKeyboard('decimal');

  function receive(amount: bigint): void {
    change({ received: fieldAmount(amount, scale) });
    // Enter then pays, and does not press the amount again.
    if (!isTouchOnlyDevice()) queueMicrotask(() => field.current?.select());
  }

  return (
    <div className="space-y-2">
      <div className="grid grid-cols-2 gap-3">
        <Field label={translate('Montant reçu')}>
          <AmountInput
            ref={field}
            autoFocus={autoFocus}
            {...keyboard}
            placeholder={formatDecimal(fromMinorUnits(state.cashDue, scale))}
            aria-invalid={state.change === null || undefined}
            className="h-14 text-xl sm:text-2xl"
            value={entry.received}
            onChange={(received) => change({ received })}
          />
        </Field>
        <ChangeBox change={state.change} unreadable={state.cashReceived === null} scale={scale} />
      </div>
      <div className="flex flex-wrap gap-1.5 sm:gap-2">
        {quickCashAmounts(state.cashDue).map((amount) => (
          <Button
            key={String(amount)}
            size="touch"
            wrap
            className="h-12 min-w-min flex-1 px-0.5 text-xs sm:text-sm"
            onClick={() => receive(amount)}
          >
            {amount === exact ? (
              translate('Montant exact')
            ) : (
              <Money value={fromMinorUnits(amount, scale)} currency={false} />
            )}
          </Button>
        ))}
      </div>
    </div>
  );
}

export function ChangeBox({
  change,
  unreadable = false,
  scale,
}: {
  change: bigint | null;
  /** There is no change because what was typed is no amount. */
  unreadable?: boolean;
  scale: number;
}) {
  const lack = unreadable ? translate('Montant illisible') : translate('Montant insuffisant');
  return (
    <div className="min-w-0" aria-live="polite">
      <span className="mb-1 block truncate font-semibold text-sm">{translate('Monnaie à rendre')}</span>
      <span
        className={`flex h-14 items-center rounded-key px-3 font-bold ${change === null ? 'bg-bad-wash text-bad text-sm leading-tight' : 'bg-ok-wash text-ok text-xl sm:text-2xl'}`}
      >
        {change === null ? lack : <Money value={fromMinorUnits(change, scale)} />}
      </span>
    </div>
  );
}
