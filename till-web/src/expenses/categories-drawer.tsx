/*
 * Lists the expense categories in a drawer, each with a button that archives or reactivates it,
 * and adds new ones by name through a form in the footer. The caller owns the list and passes it
 * in with its `reload`; adding and toggling both call that, so the drawer shows what the server
 * holds and keeps no copy of its own. Both also go through the same `run`, so one `refusal` above
 * the name field serves either.
 */
import { BOOK_NAME_MAX } from '@kavru/domain/input-limits';
import { type FormEvent, useState } from 'react';
import type { ApiData } from '../api/api-data.ts';
import { type ExpenseCategory, expensesApi } from '../api/calls/expenses-api.ts';
import { ApiError } from '../api/request.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Drawer } from '../ui/dialogs/dialogs.tsx';
import { Input } from '../ui/forms/fields.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Alert } from '../ui/notices.tsx';
import { InputProblem } from '../ui/sending/input-problem.ts';
import { useRepeatableRequest } from '../ui/sending/repeatable-request.ts';
import { useActions } from '../ui/sending/use-actions.ts';

/** All that the till can have against a name of this form. */
function nameTaken(error: unknown): never {
  // Only an `ApiError` with the code `invalid_value` turns into the message about a duplicate.
  // Anything else, such as a lost connection, is thrown on unchanged and is not reported as a
  // taken name.
  if (!(error instanceof ApiError) || error.code !== 'invalid_value') throw error;
  throw new InputProblem(translate('Cette catégorie existe déjà.'));
}

export function ExpenseCategoriesDrawer({
  categories,
  onClose,
}: {
  categories: ApiData<readonly ExpenseCategory[]>;
  onClose: () => void;
}) {
  // Kept as typed and trimmed only on use. Blank text disables the submit button, so `add` needs
  // no check of its own.
  const [typed, setTyped] = useState('');
  const { running, refusal, run } = useActions();
  // With a subject, since this form adds one category after the other.
  const request = useRepeatableRequest('expense category');
  // Sends both names back as they are and flips only `active`. The reload hangs on `then`, so it
  // follows an accepted change and not a refused one.
  const toggle = ({ categoryId, nameFr, nameAr, active }: ExpenseCategory) =>
    run(categoryId, () =>
      expensesApi.setCategory({ categoryId, nameFr, nameAr, active: !active }).then(categories.reload),
    );

  function add(event: FormEvent): void {
    event.preventDefault();
    void run('add', async () => {
      // The reload hangs on `finally` here, so the list is read again after a failure too: the
      // category may exist although its answer got lost.
      await request
        .book(
          (id) => expensesApi.setCategory({ nameFr: typed.trim() }, id),
          ({ category }) => category.nameFr,
        )
        .catch(nameTaken)
        .finally(categories.reload);
      // Reached only after success. A refusal makes the `await` throw, and the typed name stays in
      // the field to be corrected.
      setTyped('');
    });
  }

  return (
    <Drawer
      title={translate('Catégories de dépenses')}
      onClose={onClose}
      footer={
        <form className="flex w-full flex-wrap gap-2" onSubmit={add}>
          {refusal && <Alert className="w-full">{refusal}</Alert>}
          <Input
            autoFocus
            className="h-11 w-0 grow"
            maxLength={BOOK_NAME_MAX}
            aria-label={translate('Nouvelle catégorie')}
            placeholder={translate('Nouvelle catégorie')}
            value={typed}
            onChange={({ target }) => setTyped(target.value)}
          />
          <Button
            type="submit"
            size="touch"
            variant="primary"
            loading={running === 'add'}
            disabled={typed.trim() === ''}
          >
            {translate('Ajouter')}
          </Button>
        </form>
      }
    >
      <LoadState data={categories.data} error={categories.error} />
      <ul className="divide-y divide-line">
        {categories.data?.map((category) => (
          <li key={category.categoryId} className="flex items-center justify-between gap-3 py-1.5">
            <span className="flex min-w-0 flex-wrap items-baseline gap-x-2">
              <bdi className={`wrap-anywhere ${category.active ? '' : 'text-ink-soft line-through'}`}>
                {category.nameFr}
              </bdi>
              {category.nameAr && (
                <bdi lang="ar" className="text-ink-soft text-sm">
                  {category.nameAr}
                </bdi>
              )}
            </span>
            <Button size="sm" data-sends onClick={() => toggle(category)}>
              {category.active ? translate('Archiver') : translate('Réactiver')}
            </Button>
          </li>
        ))}
      </ul>
    </Drawer>
  );
}
