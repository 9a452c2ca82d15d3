/*
 * Edits the purchase packs of one ingredient as a list of rows and saves them together. Saved
 * packs become rows through rowOf and new ones come from newRow; both stay in the state of
 * PackEditor, which PackFields changes through callbacks. On submit, packsToSave checks the rows
 * and leaves out those made for another unit. The till's answer then replaces the rows, so the
 * editor goes on from what was really stored.
 */
import { PACK_LABEL_MAX, PACKS_MAX } from '@kavru/domain/input-limits';
import { useState } from 'react';
import { recipesApi } from '../../api/calls/recipes-api.ts';
import type { Pack } from '../../api/records/recipes.ts';
import { newUuid } from '../../base/new-uuid.ts';
import { baseUnitLabel, type IngredientUnit } from '../../format/units.ts';
import { translate } from '../../language/translate.ts';
import { AddButton, RemoveButton } from '../../ui/buttons/icon-button.tsx';
import { SectionForm } from '../../ui/dialogs/drawer-section.tsx';
import { AmountInput } from '../../ui/forms/amount-input.tsx';
import { CheckField, Field, FormGrid, Input } from '../../ui/forms/fields.tsx';
import { Badge } from '../../ui/notices.tsx';
import { unlessProblem } from '../../ui/sending/input-problem.ts';
import { useSubmit } from '../../ui/sending/use-submit.ts';
import { type PackDraft, type PackInput, parsePackDraft } from '../purchase-packs.ts';
import { type Checked, quantityForField, typedScale } from '../quantities.ts';
import type { IngredientSectionProps } from './ingredient-flags.tsx';

/**
 * Adds to the typed text what decides how a row may be treated: whether it can be removed and
 * whether it is sent at all.
 */
interface PackRow extends PackDraft {
  /**
   * Sent with the pack. Switching it off is the way to retire a pack that is already saved.
   */
  active: boolean;
  /** A pack that the till knows can be switched off, but not removed. */
  saved: boolean;
  /** Made before the ingredient changed its unit. */
  stale: boolean;
}

/**
 * Turns a stored pack into editable text. A missing Arabic label becomes an empty string, since
 * the input needs text and not null.
 */
function rowOf({ packId, labelFr, labelAr, factor, active, ...pack }: Pack, unit: IngredientUnit): PackRow {
  // The factor was stored in the pack's own unit, which may differ from the ingredient's present
  // one, so it is converted with pack.unit. A factor of "5.000" for a pack in kg shows as 5000
  // grams.
  const contents = quantityForField(factor, pack.unit);
  return {
    packId,
    labelFr,
    labelAr: labelAr ?? '',
    contents,
    active,
    saved: true,
    stale: pack.unit !== unit,
  };
}

/**
 * The id is made here, before the till knows the pack. It serves as the row's key while editing
 * and goes along in the save, so the row keeps its identity from the first keystroke.
 */
function newRow(): PackRow {
  return {
    packId: newUuid(),
    labelFr: '',
    labelAr: '',
    contents: '',
    active: true,
    saved: false,
    stale: false,
  };
}

/** Stale packs are left out: the till switches off whatever a request does not list. */
function packsToSave(
  rows: readonly PackRow[],
  unit: IngredientUnit,
): Checked<{ packs: (PackInput & { active: boolean })[] }> {
  // All or nothing: the first row with a problem ends the reading, and the packs read before it
  // are dropped. Rows that are switched off are read too, so they need valid text as well.
  const packs = [];
  for (const row of rows.filter(({ stale }) => !stale)) {
    const read = parsePackDraft(row, unit);
    if ('problem' in read) return read;
    // The reading covers the typed fields, so the switch is added from the row.
    packs.push({ ...read.input, active: row.active });
  }
  return { packs };
}

/**
 * The rows are taken from the ingredient once, when the section is mounted. Later changes to the
 * packs prop do not overwrite what is being typed.
 */
export function PackEditor({ ingredient: { productId, unit, packs }, onDone }: IngredientSectionProps) {
  const [rows, setRows] = useState(() => packs.map((pack) => rowOf(pack, unit)));
  const form = useSubmit(
    async () => {
      // A problem in the rows stops this before the call. If the call itself fails, setRows is not
      // reached and the typed rows stay for another attempt.
      const saved = await recipesApi.savePacks(productId, unlessProblem(packsToSave(rows, unit)).packs);
      // Packs that are switched off leave the editor after a save. The others come back marked as
      // saved, so a row that was new a moment ago loses its remove button.
      setRows(saved.filter(({ active }) => active).map((pack) => rowOf(pack, unit)));
    },
    {
      typed: rows,
      success: translate("Formats d'achat enregistrés."),
      onDone,
    },
  );

  // Rows are changed by position, with copies of the array, while the key is the packId, so inputs
  // keep their focus and text when a row above is removed. The limit of PACKS_MAX counts each row
  // shown, including those that are stale or switched off.
  return (
    <SectionForm
      title={translate("Format d'achat (sac, bouteille, carton)")}
      sub={translate('Pour réceptionner « 2 sacs » au lieu de « 2000 g ». Le contenu est saisi en {unit}.', {
        unit: baseUnitLabel(unit),
      })}
      action={translate('Enregistrer les formats')}
      form={form}
    >
      {rows.map((row, place) => (
        <PackFields
          key={row.packId}
          row={row}
          n={place + 1}
          unit={unit}
          onChange={(changes) => setRows(rows.with(place, { ...row, ...changes }))}
          onRemove={() => setRows(rows.toSpliced(place, 1))}
        />
      ))}
      {rows.length < PACKS_MAX && (
        <AddButton onClick={() => setRows([...rows, newRow()])}>{translate('Ajouter un format')}</AddButton>
      )}
      {rows.some(({ stale }) => stale) && (
        <p className="text-ink-soft text-sm">
          {translate(
            "Un format à revoir est désactivé à l'enregistrement : recréez-le dans la nouvelle unité.",
          )}
        </p>
      )}
    </SectionForm>
  );
}

/**
 * Draws one row and keeps no state. The remove button appears only for rows that were never saved;
 * a saved one offers just its switch.
 */
function PackFields({
  row,
  n,
  unit,
  onChange,
  onRemove,
}: {
  row: PackRow;
  /**
   * Position counted from 1. It goes into the labels so that the same field in different rows can
   * be told apart.
   */
  n: number;
  unit: IngredientUnit;
  /**
   * Takes only the changed fields; PackEditor merges them over the row.
   */
  onChange: (changes: Partial<PackRow>) => void;
  onRemove: () => void;
}) {
  return (
    <FormGrid className="rounded-key border border-line p-3">
      <Field label={translate('Nom du format {n} (français)', { n })}>
        <Input
          dir="ltr"
          maxLength={PACK_LABEL_MAX}
          placeholder={translate('Sac 1 kg')}
          value={row.labelFr}
          onChange={({ target }) => onChange({ labelFr: target.value })}
        />
      </Field>
      <Field label={translate('Nom du format {n} (arabe)', { n })}>
        <Input
          dir="rtl"
          lang="ar"
          maxLength={PACK_LABEL_MAX}
          value={row.labelAr}
          onChange={({ target }) => onChange({ labelAr: target.value })}
        />
      </Field>
      <Field label={translate('Contenu du format {n} ({unit})', { n, unit: baseUnitLabel(unit) })}>
        <AmountInput
          scale={typedScale(unit)}
          value={row.contents}
          onChange={(contents) => onChange({ contents })}
        />
      </Field>
      <div className="flex items-center justify-between self-end">
        <CheckField
          aria-label={translate('Format {n} actif', { n })}
          checked={row.active}
          onChange={({ target }) => onChange({ active: target.checked })}
        >
          {translate('Actif')}
        </CheckField>
        {!row.saved && <RemoveButton label={translate('Retirer le format {n}', { n })} onClick={onRemove} />}
      </div>
      {row.stale && (
        <Badge tone="bad" className="col-span-full w-fit">
          {translate("à revoir : l'unité du produit a changé")}
        </Badge>
      )}
    </FormGrid>
  );
}
