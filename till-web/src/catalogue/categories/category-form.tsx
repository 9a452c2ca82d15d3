/*
 * Adds or changes one category and, in a café, the station its tickets go to. The fields live in a
 * draft made mostly of text; on submit it is checked, turned into the till's fields and saved, and
 * only then is a changed station sent in a request of its own. The station is kept apart in the
 * draft as well, because the menu that tells the current one may come later than the form. To
 * start over with another category, the parent gives the form a new key.
 */
import { IconX } from '@tabler/icons-react';
import type { ComponentProps } from 'react';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import { tillApi } from '../../api/calls/till-api.ts';
import type { Category } from '../../api/records/catalogue.ts';
import { announce } from '../../base/window-events.ts';
import { useCloudMenuManaged } from '../../cafe-menu/cloud-menu.ts';
import { StationOptions } from '../../cafe-menu/station-choices.tsx';
import { localizedName, translate } from '../../language/translate.ts';
import { NameFields } from '../../products/name-fields.tsx';
import { bringIntoView } from '../../ui/bring-into-view.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { ActionForm } from '../../ui/forms/action-form.tsx';
import { AmountField } from '../../ui/forms/amount-input.tsx';
import { CheckField, Field, FormGrid, Select } from '../../ui/forms/fields.tsx';
import { useDraft } from '../../ui/forms/use-draft.ts';
import { SubsectionTitle } from '../../ui/headers.tsx';
import { assertNoFault } from '../../ui/sending/input-problem.ts';
import { type RepeatableRequest, useRepeatableRequest } from '../../ui/sending/repeatable-request.ts';
import { useSubmit } from '../../ui/sending/use-submit.ts';

/**
 * The parent field needs the edited category as well as the list, to keep a category from being
 * offered as its own parent.
 */
interface Among {
  /** None for a new one. */
  category: Category | undefined;
  categories: readonly Category[];
}

export function CategoryForm({
  category,
  categories,
  station,
  onSaved,
  onDone,
}: Among & {
  /** Where the category's tickets go now, empty for the default station. Left out where there is nothing to choose. */
  station: string | undefined;
  onSaved: () => void;
  /** The form was saved whole, or given up. */
  onDone: () => void;
}) {
  const { values, change, text, typed } = useDraft(categoryDraft(category));

  const request = useRepeatableRequest();

  async function save(): Promise<void> {
    // Comes before any request, so a draft with a known problem is not sent.
    assertNoFault(problemOf(values));
    // Outside the `try` on purpose: if the category itself is refused, no station is sent and
    // `onSaved` is not called.
    await storeCategory(request, values, category);
    try {
      // Sends a station only for an existing category, once one was chosen, and if it differs.
      // With "bar" in force, an untouched field (`null`) or "bar" chosen again sends nothing,
      // while the default choice, an empty string, is sent as `null`.
      if (category && values.station !== null && values.station !== station) {
        await cafeApi.setCategoryStation(category.categoryId, values.station || null);
        // Reached only when the till has accepted the station, so a refusal announces nothing.
        announce('kavru:cafe-menu');
      }
    } finally {
      // The category is saved even when its station is refused.
      onSaved();
    }
  }
  // The `finally` in `save` does not swallow a refused station: the promise still rejects, so the
  // submit does not count as a success.
  const form = useSubmit(save, { success: translate('Catégorie enregistrée.'), onDone });

  // Only the form of an existing category is brought into view, so the drawer does not jump to the
  // empty form on opening. The ref is the same function on each render, so React does not call it
  // again while the form stays mounted.
  return (
    <section ref={category && bringIntoView}>
      <SubsectionTitle
        action={
          category && (
            <Button size="sm" variant="ghost" onClick={onDone}>
              <IconX aria-hidden size={16} />
              {translate('Annuler')}
            </Button>
          )
        }
      >
        {category ? translate('Modifier la catégorie') : translate('Nouvelle catégorie')}
      </SubsectionTitle>
      <ActionForm action={category ? translate('Enregistrer') : translate('Ajouter la catégorie')} {...form}>
        <FormGrid>
          <NameFields
            french={{ ...text('nameFr'), placeholder: translate('Épicerie, Boissons, Primeurs…') }}
            arabic={text('nameAr')}
          />
          <ParentField category={category} categories={categories} {...text('parentId')} />
          <AmountField
            label={translate("Ordre d'affichage")}
            hint={translate('Plus petit = plus à gauche.')}
            scale={0}
            inputMode="numeric"
            {...typed('order')}
          />
          <CheckField
            className="@sm:mt-6"
            checked={values.active}
            onChange={({ target }) => change({ active: target.checked })}
          >
            {translate('Affichée en caisse')}
          </CheckField>
          {station !== undefined && (
            <StationField
              value={values.station ?? station}
              onChange={({ target }) => change({ station: target.value })}
            />
          )}
        </FormGrid>
      </ActionForm>
    </section>
  );
}

type CategoryDraft = ReturnType<typeof categoryDraft>;

/**
 * Missing values become empty text, as the inputs need. An order of 0 is kept as "0", because `??`
 * replaces only `null` and `undefined`.
 */
function categoryDraft(category: Category | undefined) {
  return {
    nameFr: category?.nameFr ?? '',
    nameAr: category?.nameAr ?? '',
    order: String(category?.sortOrder ?? ''),
    active: category?.active ?? true,
    parentId: category?.parentId ?? '',
    /** `null` until one is chosen: the menu, which says where the tickets go now, may arrive after the form. */
    station: null as string | null,
  };
}

async function storeCategory(
  request: RepeatableRequest,
  values: CategoryDraft,
  category: Category | undefined,
): Promise<void> {
  // The way back from text: an empty Arabic name or parent becomes `null`. An empty order is left
  // out altogether, since spreading `false` adds no field and `Number('')` would have sent 0.
  // "007" is sent as 7.
  const fields = {
    nameFr: values.nameFr.trim(),
    nameAr: values.nameAr.trim() || null,
    ...(values.order !== '' && { sortOrder: Number(values.order) }),
    active: values.active,
    parentId: values.parentId || null,
  };
  // The id is `undefined` for a new category. The callback gets the id to save under together with
  // the request id, and the last function takes the category's id out of the till's answer.
  await request.save(
    category?.categoryId,
    (categoryId, requestId) => tillApi.saveCategory({ ...fields, categoryId }, requestId),
    (made) => made.categoryId,
  );
}

/**
 * Gives the message to show, or `undefined` when the draft can be sent. A name made only of spaces
 * counts as empty.
 */
function problemOf({ nameFr, order }: CategoryDraft): string | undefined {
  if (nameFr.trim() === '') return translate('Le nom de la catégorie est obligatoire.');
  // Accepts nothing at all, as the order is optional, and up to four digits, so 0 to 9999.
  // "12345", "-1" and "1,5" are refused.
  return /^[0-9]{0,4}$/.test(order) ? undefined : translate("L'ordre doit être un nombre entier.");
}

function ParentField({ category, categories, ...select }: Among & ComponentProps<'select'>) {
  // False for a new category: its id is `undefined`, which the `null` parent of a first-level
  // category does not equal.
  const hasChildren = categories.some(({ parentId }) => parentId === category?.categoryId);
  // Only first-level categories can be parents. Together with the lock on a category that has
  // children, this keeps the tree at two levels, which is as deep as the drawer's table goes.
  const parents = categories.filter(
    (one) => one.parentId === null && one.categoryId !== category?.categoryId,
  );
  return (
    <Field
      label={translate('Catégorie parente')}
      className="col-span-full"
      hint={
        hasChildren
          ? translate('Cette catégorie a des sous-catégories : elle reste au premier niveau.')
          : translate('Facultatif — pour une sous-catégorie (ex. Conserves dans Épicerie).')
      }
    >
      <Select disabled={hasChildren} {...select}>
        <option value="">{translate('— Aucune (premier niveau) —')}</option>
        {parents.map((parent) => (
          <option key={parent.categoryId} value={parent.categoryId}>
            {localizedName(parent)}
          </option>
        ))}
      </Select>
    </Field>
  );
}

/**
 * While `managed` is set the station can be seen but not changed. The draft's station then stays
 * `null`, and saving the category sends no station.
 */
function StationField(select: ComponentProps<'select'> & { value: string }) {
  const { managed } = useCloudMenuManaged();
  return (
    <Field
      label={translate('Poste cuisine')}
      hint={translate(
        'Les produits de la catégorie envoient leur ticket à ce poste, sauf réglage sur le produit.',
      )}
      className="col-span-full"
    >
      <Select disabled={managed} {...select}>
        <option value="">{translate('Suivre le poste par défaut')}</option>
        <StationOptions current={select.value} />
      </Select>
    </Field>
  );
}
