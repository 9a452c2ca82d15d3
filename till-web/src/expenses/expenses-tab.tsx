/*
 * Lists the expenses of a period beside their sums by category, and opens the drawers and the
 * dialog that change them. `ExpensesTab` loads the data and owns all state about what is open; the
 * table and the category card only draw what they are given and report clicks back. A changed or
 * new expense is never patched into the list: the period is read again, and rows, sums and the
 * open drawer all follow from that one answer.
 */
import { IconCamera, IconPlus, IconReceipt2 } from '@tabler/icons-react';
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { type Expense, expensesApi } from '../api/calls/expenses-api.ts';
import type { Period } from '../api/periods.ts';
import { formatReceiptDate } from '../format/dates.ts';
import { currencyUnitMark } from '../format/locale.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { DownloadLink } from '../ui/buttons/download-link.tsx';
import { Card, SectionHeader } from '../ui/headers.tsx';
import { useLongList } from '../ui/lists/long-list.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { TableCard } from '../ui/lists/table-card.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Badge, EmptyState } from '../ui/notices.tsx';
import { ProgressBar } from '../ui/values/bars.tsx';
import { FigureRow } from '../ui/values/figures.tsx';
import { Money } from '../ui/values/money.tsx';
import { ExpenseCategoriesDrawer } from './categories-drawer.tsx';
import { ExpenseDrawer } from './expense-drawer.tsx';
import { totalsByCategory } from './expense-figures.ts';
import { NewExpenseDialog } from './new-expense.tsx';
import { periodDates } from './period-dates.ts';

export function ExpensesTab({ period }: { period: Period }) {
  // The two dates are listed instead of the `period` object, so an equal period in a new object
  // does not count as a change.
  const { data, error, reload } = useApiData(() => expensesApi.list(period), [period.from, period.to]);
  // Independent of the period. The categories drawer gets the whole result, archived ones and
  // `reload` included, while the dialog for a new expense gets only the active ones. The button
  // for that dialog waits for the first load, not for later ones.
  const categories = useApiData(async () => (await expensesApi.categories()).categories);
  // One value names the open dialog, so the two can never be open together; `undefined` means
  // neither.
  const [dialog, setDialog] = useState<'new' | 'categories'>();
  const [openId, setOpenId] = useState<string>();
  // Only the id is stored and the expense is looked up on each draw. After a reload the open
  // drawer thus shows the fresh record, for instance as void. When the id is not in the new list,
  // as after a change of period, the drawer disappears.
  const opened = data?.expenses.find(({ expenseId }) => expenseId === openId);
  // After an error the table and the sums get nothing, even if `data` still holds an earlier
  // answer, so old rows do not pass for current ones. `undefined` leads to `LoadState`, whereas an
  // empty list leads to the empty state of the table. `opened` reads `data` itself and does not
  // depend on the error.
  const expenses = error === undefined ? data?.expenses : undefined;

  // The title takes its dates from the answer as soon as its rows are shown and from the requested
  // period until then, so dates and rows belong together.
  return (
    <div className="grid grid-cols-1 items-start gap-4 min-[1200px]:grid-cols-[minmax(0,1fr)_18rem]">
      <TableCard
        title={
          <span className="gives-way grow">
            {translate('Dépenses du {from} au {to}', periodDates(expenses && data ? data : period))}
          </span>
        }
        action={
          <div className="flex flex-wrap gap-2">
            <DownloadLink href={expensesApi.csvUrl(period)}>{translate('CSV')}</DownloadLink>
            <DownloadLink href={expensesApi.csvUrl(period, 'xlsx')}>{translate('Excel')}</DownloadLink>
            <Button
              variant="primary"
              disabled={!categories.data && categories.loading}
              onClick={() => setDialog('new')}
            >
              <IconPlus aria-hidden size={18} />
              {translate('Nouvelle dépense')}
            </Button>
          </div>
        }
      >
        {expenses ? (
          <Expenses expenses={expenses} openId={openId} onOpen={setOpenId} />
        ) : (
          <LoadState data={data} error={error} className="m-4" />
        )}
      </TableCard>
      <ByCategory expenses={expenses ?? []} onEdit={() => setDialog('categories')} />
      {opened && <ExpenseDrawer expense={opened} onClose={() => setOpenId(undefined)} onChanged={reload} />}
      {dialog === 'categories' && (
        <ExpenseCategoriesDrawer categories={categories} onClose={() => setDialog(undefined)} />
      )}
      {dialog === 'new' && (
        <NewExpenseDialog
          categories={categories.data?.filter(({ active }) => active) ?? []}
          onClose={() => {
            setDialog(undefined);
            // Runs after a cancelled dialog as well as after a recorded expense, since an expense
            // may have been stored although its answer got lost.
            void reload();
          }}
        />
      )}
    </div>
  );
}

function Expenses({
  expenses,
  openId,
  onOpen,
}: {
  expenses: readonly Expense[];
  openId: string | undefined;
  onOpen: (expenseId: string) => void;
}) {
  // Has to stand before the early return: React needs the same hooks in the same order on each
  // draw, also when the list turns from empty to filled.
  const { shown, more } = useLongList(expenses);
  if (expenses.length === 0) {
    return (
      <EmptyState
        icon={<IconReceipt2 size={28} />}
        title={translate('Aucune dépense sur cette période')}
        sub={translate(
          'Loyer, électricité, salaires, transport… : enregistrez-les ici pour connaître votre vrai résultat.',
        )}
      />
    );
  }
  // Void expenses keep their row, struck through and with a badge, but `totalsByCategory` leaves
  // them out. The visible amounts can therefore add up to more than the total beside them.
  return (
    <>
      <Table>
        <thead>
          <tr>
            <TableHeaderCell>{translate('Date')}</TableHeaderCell>
            <TableHeaderCell>{translate('Catégorie')}</TableHeaderCell>
            <TableHeaderCell secondary>{translate('Bénéficiaire')}</TableHeaderCell>
            <TableHeaderCell secondary>{translate('Payé par')}</TableHeaderCell>
            <TableHeaderCell right>{translate('Montant')}</TableHeaderCell>
          </tr>
        </thead>
        <tbody>
          {shown.map((expense) => (
            <TableRow
              key={expense.expenseId}
              active={expense.expenseId === openId}
              onClick={() => onOpen(expense.expenseId)}
            >
              <TableCell mono>{formatReceiptDate(expense.businessDate)}</TableCell>
              <TableCell>
                <span className="flex flex-wrap items-center gap-x-2">
                  <bdi className="font-semibold">{expense.categoryName}</bdi>
                  {expense.voidedAt && <Badge tone="bad">{translate('Annulée')}</Badge>}
                  {expense.hasReceipt && (
                    <IconCamera
                      role="img"
                      aria-label={translate('Photo du justificatif')}
                      size={16}
                      className="text-ink-soft"
                    />
                  )}
                </span>
              </TableCell>
              <TableCell secondary className="wrap-anywhere">
                <bdi>{expense.payee ?? '—'}</bdi>
              </TableCell>
              <TableCell secondary>
                <bdi>{expense.source === 'drawer' ? translate('Tiroir-caisse') : expense.accountName}</bdi>
              </TableCell>
              <TableCell right>
                <Money
                  value={expense.amount}
                  currency={false}
                  className={expense.voidedAt ? 'text-ink-soft line-through' : 'font-semibold'}
                />
              </TableCell>
            </TableRow>
          ))}
        </tbody>
      </Table>
      {more}
    </>
  );
}

function ByCategory({ expenses, onEdit }: { expenses: readonly Expense[]; onEdit: () => void }) {
  // Works on the whole list, not on the rows that the table has unfolded so far. The percentages
  // are for the bars only and need not add up to 100: sums of 99.00 and 1.00 give 99 and, through
  // the minimum, 3. The amounts beside the bars are exact.
  const { shares, total } = totalsByCategory(expenses);
  return (
    <Card>
      <SectionHeader
        title={translate('Par catégorie')}
        action={
          <Button size="sm" onClick={onEdit}>
            {translate('Catégories')}
          </Button>
        }
      />
      {shares.length === 0 && <EmptyState title={translate('Rien sur cette période.')} />}
      {shares.map((share) => (
        <div key={share.name} className="mb-3 text-sm">
          <dl>
            <FigureRow label={<bdi>{share.name}</bdi>}>
              <Money value={share.total} currency={false} />
            </FigureRow>
          </dl>
          <ProgressBar value={share.percent} className="mt-1" />
        </div>
      ))}
      <dl className="mt-3 border-line border-t pt-3 font-bold">
        <FigureRow label={translate('Total')}>
          <Money value={total} unit={currencyUnitMark()} />
        </FigureRow>
      </dl>
    </Card>
  );
}
