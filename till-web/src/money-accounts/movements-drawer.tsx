/*
 * Lists the movements of one account in a side drawer, under its name and balance. The movements
 * are requested when the drawer is shown, while the balance in the heading comes from the account
 * handed in, so the two can stem from different moments. Each row takes its label from the kind of
 * movement and its colour from the sign of the amount.
 */
import { useApiData } from '../api/api-data.ts';
import { expensesApi, type MoneyAccount } from '../api/calls/expenses-api.ts';
import { formatReceiptDate } from '../format/dates.ts';
import { formatSignedMoney } from '../format/money.ts';
import { colon, markTranslatable, translate, translatedTable } from '../language/translate.ts';
import { Drawer } from '../ui/dialogs/dialogs.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { EmptyState } from '../ui/notices.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { amountText } from './account-texts.ts';

/**
 * One label for each kind of movement; a kind without an entry would leave its row without a
 * title. The direction isn't derived from the kind: "-12.00" is drawn in the bad colour whatever
 * its label, and an amount without a minus sign in the good one.
 */
const ACCOUNT_MOVEMENT_LABELS = translatedTable(
  markTranslatable({
    opening: "Solde d'ouverture",
    deposit: 'Dépôt',
    withdrawal: 'Retrait',
    transfer_in: 'Virement reçu',
    transfer_out: 'Virement envoyé',
    from_drawer: 'Remise depuis la caisse',
    to_drawer: 'Mis dans la caisse',
    expense: 'Dépense',
    expense_void: 'Dépense annulée',
  }),
);

export function MovementsDrawer({ account, onClose }: { account: MoneyAccount; onClose: () => void }) {
  // The request depends on the account's id, so the id is listed as well. Until the answer comes,
  // data is undefined and its length is not 0, which keeps the message about no movements from
  // showing too early.
  const { data, error } = useApiData(() => expensesApi.movements(account.accountId), [account.accountId]);
  return (
    <Drawer
      width={480}
      title={<bdi>{account.name}</bdi>}
      sub={`${translate('Solde')}${colon()}${amountText(account.balance)}`}
      onClose={onClose}
    >
      <LoadState data={data} error={error} />
      {data?.movements.length === 0 && <EmptyState title={translate('Aucun mouvement.')} />}
      <ul className="divide-y divide-line">
        {data?.movements.map(({ movementId, kind, businessDate, note, amount }) => (
          <li key={movementId} className="flex items-center justify-between gap-3 py-2">
            <div className="min-w-0">
              <p className="font-semibold">{ACCOUNT_MOVEMENT_LABELS[kind]}</p>
              <p className="truncate text-ink-soft text-sm">
                {formatReceiptDate(businessDate)}
                {note && (
                  <>
                    {' '}
                    · <bdi>{note}</bdi>
                  </>
                )}
              </p>
            </div>
            <LeftToRight
              className={`shrink-0 font-semibold ${amount.startsWith('-') ? 'text-bad' : 'text-ok'}`}
            >
              {formatSignedMoney(amount)}
            </LeftToRight>
          </li>
        ))}
      </ul>
    </Drawer>
  );
}
