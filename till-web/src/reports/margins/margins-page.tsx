/*
 * Draws five report tabs and mounts just the chosen one, so what a tab keeps in its own state is
 * gone once another tab is opened. The period is held here, above the tabs, and therefore survives
 * a change of tab; four reports receive it. The stock tab receives the business day instead, and
 * the period bar is hidden while it is open.
 */
import { useState } from 'react';
import { lastDays, lastMonths } from '../../api/periods.ts';
import { useSession } from '../../api/session.ts';
import { translate } from '../../language/translate.ts';
import { PageHeader } from '../../ui/headers.tsx';
import { PeriodBar } from '../../ui/lists/period-bar.tsx';
import { Tabs } from '../../ui/tabs.tsx';
import { CustomerActivityTab } from './customers-tab.tsx';
import { DiscountsTab } from './discounts-tab.tsx';
import { SalesHistoryTab } from './history-tab.tsx';
import { MarginsTab } from './margins-tab.tsx';
import { StockValueTab } from './stock-value-tab.tsx';

/** What the shop earned, as against what it took. */
export default function MarginsPage() {
  // The session's business day, not the device's clock, is what the period presets and the stock
  // tab count from.
  const today = useSession().me.businessDate;
  const [tab, setTab] = useState<'margins' | 'stock' | 'customers' | 'discounts' | 'history'>('margins');
  // The initialiser runs once, on mount, so a later change of the business day moves the presets
  // but not the period already chosen. The day counts include today: the preset that asks for 1
  // day is the one labelled as today.
  const [period, setPeriod] = useState(() => lastDays(today, 30));

  return (
    <>
      <PageHeader
        title={translate('Marges et stock')}
        sub={translate(
          'Ce que vous avez vraiment gagné, ce que vaut votre stock, vos meilleurs clients et les remises accordées.',
        )}
      />
      <Tabs
        label={translate('Rapport')}
        value={tab}
        onChange={setTab}
        tabs={[
          { value: 'margins', label: translate('Marges') },
          { value: 'stock', label: translate('Valeur du stock') },
          { value: 'customers', label: translate('Clients') },
          { value: 'discounts', label: translate('Remises') },
          { value: 'history', label: translate('Historique des ventes') },
        ]}
      >
        {/* Below the tabs, which would jump under the finger when it goes. */}
        {tab !== 'stock' && (
          <PeriodBar
            className="mb-4"
            period={period}
            onChange={setPeriod}
            today={today}
            maxDays={Number.POSITIVE_INFINITY}
            presets={[
              { label: translate("Aujourd'hui"), ...lastDays(today, 1) },
              { label: translate('7 jours'), ...lastDays(today, 7) },
              { label: translate('30 jours'), ...lastDays(today, 30) },
              { label: translate('Ce mois'), ...lastMonths(today) },
              { label: translate('12 mois'), ...lastMonths(today, 12) },
            ]}
          />
        )}
        {tab === 'margins' && <MarginsTab period={period} />}
        {tab === 'stock' && <StockValueTab today={today} />}
        {tab === 'customers' && <CustomerActivityTab period={period} />}
        {tab === 'discounts' && <DiscountsTab period={period} />}
        {tab === 'history' && <SalesHistoryTab period={period} />}
      </Tabs>
    </>
  );
}
