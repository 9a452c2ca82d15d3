/*
 * Edits what the café menu stores for one product: the linked option groups in order, the
 * allergens and the kitchen station. A draft is filled from the menu, the fields and the group
 * list change it, and submitting sends all the settings together. The section also reports its
 * values and its submit function to the editor around it, which can then tell that something is
 * unsaved. A group picked but not yet linked is treated as linked in both the save and that
 * report.
 */
import { ALLERGEN_MAX } from '@kavru/domain/input-limits';
import { cafeApi } from '../api/calls/cafe-api.ts';
import type { CafeMenuAnswer, MenuGroup } from '../api/records/cafe.ts';
import type { Product } from '../api/records/catalogue.ts';
import { announce } from '../base/window-events.ts';
import { shortId } from '../format/short-id.ts';
import { localizedNameOr } from '../language/localized-names.ts';
import { localizedName, translate } from '../language/translate.ts';
import { type EditorParts, useEditorPart } from '../products/editor-parts.ts';
import { Button } from '../ui/buttons/button.tsx';
import { MoveButtons, RemoveButton } from '../ui/buttons/icon-button.tsx';
import { SectionForm } from '../ui/dialogs/drawer-section.tsx';
import { Field, Input, Select, TextArea } from '../ui/forms/fields.tsx';
import { useDraft } from '../ui/forms/use-draft.ts';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { CloudManagedFieldset } from './cloud-managed-fieldset.tsx';
import { StationOptions } from './station-choices.tsx';

/**
 * A product that the menu has no entry for gets empty settings, and null texts become '', so the
 * fields always have a value to show.
 */
function settingsOf({ products }: CafeMenuAnswer, productId: string) {
  const stored = products.find((one) => one.productId === productId);
  return {
    groupIds: stored?.groupIds ?? [],
    allergensFr: stored?.allergensFr ?? '',
    allergensAr: stored?.allergensAr ?? '',
    station: stored?.station ?? '',
  };
}

/** The options that a product offers, its allergens, and where its ticket goes. */
export function ProductCafeSection({
  product,
  menu,
  parts,
}: {
  product: Product;
  menu: CafeMenuAnswer;
  /**
   * Holds the map in which this section is listed while it has unsaved changes.
   */
  parts: EditorParts;
}) {
  // chosenId sits in the same draft as the linked groups, so that linking can add the id and clear
  // the choice in one change.
  const draft = useDraft(() => ({ ...settingsOf(menu, product.productId), chosenId: '' }));
  const { chosenId, allergensFr, allergensAr, station } = draft.values;
  // Whoever chooses a group and saves at once means it too.
  const groupIds = chosenId === '' ? draft.values.groupIds : [...draft.values.groupIds, chosenId];
  const form = useSubmit(
    async () => {
      // Emptied fields are sent as null, and allergens made only of spaces count as empty. With
      // 'sugar' linked and 'size' merely chosen, groupIds is ['sugar', 'size'].
      await cafeApi.saveProductSettings(product.productId, {
        groupIds,
        allergensFr: allergensFr.trim() || null,
        allergensAr: allergensAr.trim() || null,
        station: station || null,
      });
      // Brings the draft in line with what was stored. Were chosenId left as it is, the next draw
      // would add it to a list that already holds it.
      draft.change({ groupIds, chosenId: '' });
      announce('kavru:cafe-menu');
    },
    { success: translate('Réglages café enregistrés.'), onDone: () => saved() },
  );
  // This call needs form.submit, while the form's onDone needs saved. That works because onDone is
  // an arrow function that reads saved only after a save, when this line has long run. The
  // groupIds passed here include the chosen one, so a choice alone makes the section unsaved.
  const { saved } = useEditorPart(parts, { groupIds, allergensFr, allergensAr, station }, form.submit);

  // LinkedGroups gets the draft's own list and not the extended groupIds: with the latter, a
  // chosen group would at once leave the select and appear as linked. The unit of the product only
  // decides the note under the title; the settings can be saved for any unit.
  return (
    <div>
      <CloudManagedFieldset>
        <SectionForm
          title={translate('Café')}
          sub={
            product.unit === 'piece'
              ? ''
              : translate("Les options ne s'appliquent qu'aux produits vendus à la pièce.")
          }
          action={translate('Enregistrer les réglages café')}
          form={form}
        >
          <LinkedGroups
            groups={menu.groups}
            groupIds={draft.values.groupIds}
            chosenId={chosenId}
            onChange={draft.change}
          />
          <Field
            label={translate('Allergènes (français)')}
            hint={translate('Affichés dans le choix des options. 300 caractères au plus.')}
          >
            <TextArea
              dir="ltr"
              maxLength={ALLERGEN_MAX}
              placeholder={translate('Contient du lait, des fruits à coque…')}
              {...draft.text('allergensFr')}
            />
          </Field>
          <Field label={translate('Allergènes (arabe)')} hint={translate('Facultatif.')}>
            <Input dir="rtl" lang="ar" maxLength={ALLERGEN_MAX} {...draft.text('allergensAr')} />
          </Field>
          <Field label={translate('Poste cuisine')} hint={translate('Où part le ticket de ce produit.')}>
            <Select {...draft.text('station')}>
              <option value="">{translate('Suivre la catégorie')}</option>
              <StationOptions current={station} />
            </Select>
          </Field>
        </SectionForm>
      </CloudManagedFieldset>
    </div>
  );
}

/**
 * Shows the linked groups as a numbered list that can be reordered or shortened, and below it a
 * select for adding one. It keeps no state; changes go to the draft of the section.
 */
function LinkedGroups({
  groups,
  groupIds,
  chosenId,
  onChange,
}: {
  /**
   * Includes inactive groups, because one that is already linked still needs its name shown.
   */
  groups: readonly MenuGroup[];
  /**
   * Their order is the order shown and saved.
   */
  groupIds: readonly string[];
  /** The one that is about to be linked. */
  chosenId: string;
  /**
   * Both fields are optional, as picking changes only the choice, moving and removing only the
   * list, and linking both at once.
   */
  onChange: (changes: { groupIds?: readonly string[]; chosenId?: string }) => void;
}) {
  // Inactive groups and those already linked are not offered, so the same group cannot be added
  // twice. A linked group that became inactive stays in the list until someone removes it.
  const linkable = groups.filter(({ groupId, active }) => active && !groupIds.includes(groupId));
  return (
    <fieldset className="grid min-w-0 grid-cols-1 gap-2">
      <legend className="mb-1 font-semibold text-sm">{translate('Options proposées')}</legend>
      {groupIds.length === 0 && (
        <p className="text-ink-soft text-sm">
          {translate("Aucune option : le produit s'ajoute d'un seul geste.")}
        </p>
      )}
      <ol className="empty:hidden">
        {groupIds.map((id, place) => {
          // A linked id that is not among the groups falls back to a short form of the id, so its
          // row can still be recognised and removed.
          const name = localizedNameOr(
            groups.find(({ groupId }) => groupId === id),
            shortId(id),
          );
          // The id serves as the key, which relies on each group being linked once.
          return (
            <li key={id} className="flex items-center gap-1">
              <span className="wrap-anywhere grow">
                {place + 1}. <bdi>{name}</bdi>
              </span>
              <MoveButtons
                list={groupIds}
                index={place}
                up={translate('Monter {name}', { name })}
                down={translate('Descendre {name}', { name })}
                onChange={(ids) => onChange({ groupIds: ids })}
              />
              <RemoveButton
                label={translate('Retirer {name}', { name })}
                onClick={() => onChange({ groupIds: groupIds.toSpliced(place, 1) })}
              />
            </li>
          );
        })}
      </ol>
      {linkable.length > 0 && (
        <div className="flex gap-2">
          <Select
            aria-label={translate("Groupe d'options à ajouter")}
            value={chosenId}
            onChange={({ target }) => onChange({ chosenId: target.value })}
          >
            <option value="">{translate('Choisir un groupe…')}</option>
            {linkable.map((group) => (
              <option key={group.groupId} value={group.groupId}>
                {localizedName(group)}
              </option>
            ))}
          </Select>
          <Button
            disabled={chosenId === ''}
            onClick={() => onChange({ groupIds: [...groupIds, chosenId], chosenId: '' })}
          >
            {translate('Lier')}
          </Button>
        </div>
      )}
    </fieldset>
  );
}
