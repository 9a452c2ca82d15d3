import { type FormEvent, useState } from 'react';
import { type ExpenseCategory, expensesApi } from '../api/expenses-api.ts';
import { translate } from '../language/translate.ts';
import type { ApiData } from '../shell/api-data.ts';
import { Button } from '../ui/button.tsx';
import { Drawer } from '../ui/dialogs.tsx';
import { isSecondTap } from '../ui/double-tap.ts';
import { Input } from '../ui/fields.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Alert } from '../ui/notices.tsx';
import { useActions } from '../ui/use-actions.ts';

const NAME_MAX = 40;

export function ExpenseCategoriesDrawer({
  categories,
  onClose,
}: {
  categories: ApiData<readonly ExpenseCategory[]>;
  onClose: () => void;
}) {
  const [typed, setTyped] = useState('');
  const { running, refusal, run } = useActions();
  const toggle = ({ categoryId, nameFr, nameAr, active }: ExpenseCategory) =>
    run(categoryId, () =>
      expensesApi.setCategory({ categoryId, nameFr, nameAr, active: !active }).then(categories.reload),
    );

  function add(event: FormEvent): void {
    event.preventDefault();
    void run('add', async () => {
      await expensesApi.setCategory({ nameFr: typed.trim() });
      setTyped('');
      await categories.reload();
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
            className="h-11 w-0 grow"
            maxLength={NAME_MAX}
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
            <Button size="sm" onClick={(click) => isSecondTap(click) || toggle(category)}>
              {category.active ? translate('Archiver') : translate('Réactiver')}
            </Button>
          </li>
        ))}
      </ul>
    </Drawer>
  );
}
