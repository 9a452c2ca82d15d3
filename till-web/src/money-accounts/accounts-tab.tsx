/*
 * Shows the money accounts as cards and opens the dialogs that move money between them or list
 * their movements. The accounts come from one request, and a single state value says which dialog
 * is open and, for a card's action, on which account. A card only reports the action that was
 * pressed; the tab adds the account and mounts the matching dialog. Each dialog gets the same
 * close function, which also loads the accounts again so that the balances follow.
 */
import { IconArrowsExchange, IconBuildingBank, IconLock, IconPlus, IconWallet } from '@tabler/icons-react';
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { expensesApi, type MoneyAccount } from '../api/calls/expenses-api.ts';
import { currencyUnitMark } from '../format/locale.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Card } from '../ui/headers.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Money } from '../ui/values/money.tsx';
import { AccountTransferDialog, MovementDialog, NewAccountDialog } from './account-dialogs.tsx';
import { MONEY_ACCOUNT_KIND_LABELS } from './account-texts.ts';
import { MovementsDrawer } from './movements-drawer.tsx';

/**
 * Keyed by account.kind like MONEY_ACCOUNT_KIND_LABELS: a new kind needs an entry in both, or its
 * card has no icon to render.
 */
const KIND_ICONS = { safe: IconLock, bank: IconBuildingBank, other: IconWallet };

type AccountAction = 'deposit' | 'withdrawal' | 'movements';
/**
 * The account belongs to the type only where the action needs one, so a deposit can't be opened
 * without it. Transfer and new account start from the buttons above the cards and carry none.
 */
type Open = { kind: 'transfer' | 'new' } | { kind: AccountAction; account: MoneyAccount };

export function AccountsTab() {
  const { data, error, reload } = useApiData(expensesApi.accounts);
  const [open, setOpen] = useState<Open>();
  // Only active accounts can take part in a transfer, and the transfer button needs two of them.
  // The cards below are drawn from the full list, so an inactive account stays visible, though
  // dimmed. Until the data is there the list is empty and the button is disabled.
  const active = data?.accounts.filter((account) => account.active) ?? [];
  // Runs however a dialog ends, so the accounts are also loaded again after one that changed
  // nothing. The dialog goes at once, without waiting for the new balances.
  function close(): void {
    setOpen(undefined);
    void reload();
  }

  return (
    <div className="grid grid-cols-1 gap-4">
      <div className="flex flex-wrap gap-2 max-sm:*:grow">
        <Button size="touch" disabled={active.length < 2} onClick={() => setOpen({ kind: 'transfer' })}>
          <IconArrowsExchange aria-hidden size={20} />
          {translate('Virement entre comptes')}
        </Button>
        <Button size="touch" variant="ghost" onClick={() => setOpen({ kind: 'new' })}>
          <IconPlus aria-hidden size={20} />
          {translate('Nouveau compte')}
        </Button>
      </div>
      <LoadState data={data} error={error} />
      <div className="grid grid-cols-[repeat(auto-fill,minmax(min(19rem,100%),1fr))] gap-4">
        {data?.accounts.map((account) => (
          <AccountCard
            key={account.accountId}
            account={account}
            onAction={(kind) => setOpen({ kind, account })}
          />
        ))}
      </div>
      <p className="text-ink-soft text-sm">
        {translate(
          'Les remises en banque ou au coffre depuis le tiroir se font dans « Session de caisse » › Dépôt au coffre : choisissez le compte.',
        )}
      </p>
      {open?.kind === 'transfer' && <AccountTransferDialog accounts={active} onClose={close} />}
      {open?.kind === 'new' && <NewAccountDialog onClose={close} />}
      {open?.kind === 'movements' && <MovementsDrawer account={open.account} onClose={close} />}
      {(open?.kind === 'deposit' || open?.kind === 'withdrawal') && (
        <MovementDialog kind={open.kind} account={open.account} onClose={close} />
      )}
    </div>
  );
}

function AccountCard({
  account,
  onAction,
}: {
  account: MoneyAccount;
  /**
   * An inactive account can still report movements, but its card has no deposit or withdrawal
   * button.
   */
  onAction: (action: AccountAction) => void;
}) {
  // The capital letter matters: JSX would take a lower-case name for an HTML element.
  const Icon = KIND_ICONS[account.kind];
  // Shown under the name only when it says something more: a safe that is itself named "Coffre"
  // gets no second line.
  const kind = MONEY_ACCOUNT_KIND_LABELS[account.kind];
  return (
    <Card className={`flex flex-col gap-3 ${account.active ? '' : 'opacity-60'}`}>
      <div className="flex min-h-12 items-center gap-3">
        <Icon aria-hidden size={26} stroke={1.75} className="shrink-0 text-ink-soft" />
        <div className="min-w-0 grow">
          <h2 className="wrap-anywhere font-bold">
            <bdi>{account.name}</bdi>
          </h2>
          {kind !== account.name && <p className="text-ink-soft text-sm">{kind}</p>}
        </div>
        <Button variant="ghost" className="text-brand-deep" onClick={() => onAction('movements')}>
          {translate('Mouvements')}
        </Button>
      </div>
      <p className="grow font-bold text-xl">
        <Money value={account.balance} unit={currencyUnitMark()} />
      </p>
      {account.active && (
        <div className="flex gap-2">
          <Button size="touch" onClick={() => onAction('deposit')}>
            {translate('Dépôt')}
          </Button>
          <Button size="touch" variant="ghost" onClick={() => onAction('withdrawal')}>
            {translate('Retrait')}
          </Button>
        </div>
      )}
    </Card>
  );
}
