import { IconFileText } from '@tabler/icons-react';
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { CustomerGroup, CustomerWithBalance } from '../api/records/customers.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { translate } from '../language/translate.ts';
import { LoyaltyPointsChip } from '../loyalty/loyalty-points.tsx';
import { PrivacySection } from '../privacy/personal-data.tsx';
import { Button } from '../ui/buttons/button.tsx';
import { Drawer } from '../ui/dialogs/dialogs.tsx';
import { FigureTile } from '../ui/values/figures.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { Money } from '../ui/values/money.tsx';
import { balanceSide } from './balance.ts';
import { CeilingForm, CorrectionForm } from './credit-forms.tsx';
import { CreditHistory } from './credit-history.tsx';
import { CustomerGroupSection } from './price-group.tsx';
import { RepaymentForm } from './repayment-form.tsx';
import { StatementDialog } from './statement-dialog.tsx';

/** One customer's page of the carnet, and all that can be done on it. */
export function CustomerDrawer({
  customer,
  groups,
  onClose,
  onChanged,
}: {
  customer: CustomerWithBalance;
  groups: readonly CustomerGroup[];
  onClose: () => void;
  /** Reads the customer again. */
  onChanged: () => Promise<void>;
}) {
  const { me } = useSession();
  const { customerId, displayName, phone, creditCeiling } = customer;
  const ledger = useApiData(() => tillApi.ledger(customerId), [customerId]);
  const [statementOpen, setStatementOpen] = useState(false);
  const balance = ledger.data?.balance ?? customer.balance;
  // An amount typed at once for somebody who owes nothing is meant for another field, such as the ceiling.
  const isRepaymentExpected = balanceSide(balance) === 'owes';
  const onBooked = () => void Promise.all([ledger.reload(), onChanged()]);

  return (
    <Drawer
      title={<bdi>{displayName}</bdi>}
      sub={phone ? <LeftToRight>{phone}</LeftToRight> : translate('Sans téléphone')}
      width={520}
      onClose={onClose}
    >
      <div className="grid grid-cols-1 gap-4">
        <dl className="grid grid-cols-2 gap-3">
          <FigureTile
            label={translate('Solde dû')}
            className={balanceSide(balance) === 'owes' ? 'text-bad' : ''}
          >
            <Money value={balance} />
          </FigureTile>
          <FigureTile label={translate('Plafond de crédit')} className={creditCeiling ? '' : 'text-ink-soft'}>
            {creditCeiling ? <Money value={creditCeiling} /> : translate('Aucun')}
          </FigureTile>
        </dl>
        <Button size="touch" autoFocus={!isRepaymentExpected} onClick={() => setStatementOpen(true)}>
          <IconFileText aria-hidden size={20} />
          {translate('Relevé de compte')}
        </Button>
        <LoyaltyPointsChip customerId={customerId} />
        <CustomerGroupSection customer={customer} groups={groups} onChanged={onChanged} />
        <RepaymentForm customerId={customerId} isExpected={isRepaymentExpected} onBooked={onBooked} />
        {sessionHas(me, 'customer.credit_limit') && <CeilingForm customer={customer} onChanged={onChanged} />}
        {sessionHas(me, 'customer.balance_correct') && (
          <CorrectionForm customerId={customerId} onBooked={onBooked} />
        )}
        <CreditHistory entries={ledger.data?.entries} error={ledger.error} />
        {sessionHas(me, 'customer.privacy') && (
          <PrivacySection customer={{ ...customer, balance }} onChanged={onChanged} onAnonymized={onClose} />
        )}
      </div>
      {statementOpen && <StatementDialog customerId={customerId} onClose={() => setStatementOpen(false)} />}
    </Drawer>
  );
}
