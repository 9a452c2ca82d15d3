/*
 * Draws the page with its three tabs and holds what they share: the open tab and the chosen
 * period. Expenses and result receive the same period, so it survives a switch between them; the
 * accounts take none, and the period bar is hidden there. Only the open tab is mounted, so state
 * inside a tab, such as an open dialog, is gone after a switch.
 */
import { IconBuildingBank, IconReceipt2, IconScale } from '@tabler/icons-react';
import { useState } from 'react';
import { lastDays, lastMonths } from '../api/periods.ts';
import { useSession } from '../api/session.ts';
import { translate } from '../language/translate.ts';
import { AccountsTab } from '../money-accounts/accounts-tab.tsx';
import { PageHeader } from '../ui/headers.tsx';
import { PeriodBar } from '../ui/lists/period-bar.tsx';
import { Tabs } from '../ui/tabs.tsx';
import { ExpensesTab } from './expenses-tab.tsx';
import { ResultTab } from './result-tab.tsx';

/** What the shop spends, the money that it keeps outside the drawer, and what it really earned. */
export default function ExpensesPage() {
  // The business date of the session, not the clock of the device, is what the periods are
  // reckoned from.
  const today = useSession().me.businessDate;
  const [tab, setTab] = useState<'expenses' | 'accounts' | 'pnl'>('expenses');
  // Computed on the first draw only. When the business date moves on, the presets follow, but the
  // chosen period stays.
  const [period, setPeriod] = useState(() => lastMonths(today));
  const presets = [
    { label: translate('Ce mois'), ...lastMonths(today) },
    { label: translate('7 jours'), ...lastDays(today, 7) },
    { label: translate('30 jours'), ...lastDays(today, 30) },
  ];

  return (
    <>
      <PageHeader
        title={translate('Dépenses et comptes')}
        sub={translate(
          'Les frais de la boutique, le coffre et la banque, et ce que vous avez vraiment gagné.',
        )}
      />
      <Tabs
        label={translate('Dépenses et comptes')}
        tabs={[
          { value: 'expenses', label: translate('Dépenses'), icon: IconReceipt2 },
          { value: 'accounts', label: translate('Comptes'), icon: IconBuildingBank },
          { value: 'pnl', label: translate('Résultat'), icon: IconScale },
        ]}
        value={tab}
        onChange={setTab}
        aside={tab !== 'accounts' && <PeriodBar {...{ period, today, presets }} onChange={setPeriod} />}
      >
        {tab === 'expenses' && <ExpensesTab period={period} />}
        {tab === 'accounts' && <AccountsTab />}
        {tab === 'pnl' && <ResultTab period={period} />}
      </Tabs>
    </>
  );
}
