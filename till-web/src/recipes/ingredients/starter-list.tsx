/*
 * Offers a list of ready-made ingredients that can be ticked, adjusted and created in one go. Each
 * template becomes a row with its own ids, typed stock and price, and outcome, all kept in the
 * state of StarterChecklist. Submitting sends the waiting rows through create one at a time and
 * writes each result back into its row. Row and RowFields only draw a row and report edits
 * upwards.
 */
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { IconCheck } from '@tabler/icons-react';
import { useState } from 'react';
import { recipesApi } from '../../api/calls/recipes-api.ts';
import { newUuid } from '../../base/new-uuid.ts';
import { currencyUnit } from '../../format/locale.ts';
import { baseUnitLabel } from '../../format/units.ts';
import { localizedLabel } from '../../language/localized-names.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { errorMessage } from '../../refusals/error-text.ts';
import { bringIntoView } from '../../ui/bring-into-view.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { AmountInput } from '../../ui/forms/amount-input.tsx';
import { CheckField, Input, Select } from '../../ui/forms/fields.tsx';
import { problemMessage } from '../../ui/forms/problems.ts';
import { Alert, Badge } from '../../ui/notices.tsx';
import { useSubmit } from '../../ui/sending/use-submit.ts';
import { useToast } from '../../ui/toasts.tsx';
import {
  buildPresetIngredientRequest,
  INGREDIENT_TEMPLATES,
  type StarterDraft,
} from './ingredient-request.ts';

interface StarterRow extends StarterDraft {
  /** Kept through every edit: a row whose answer got lost is not created a second time. */
  requestId: string;
  /**
   * Stays set after the creation, so "still to do" means checked and not done.
   */
  checked: boolean;
  /**
   * Set once the till has accepted the row. It locks the checkbox and hides the fields, so the row
   * cannot be sent again.
   */
  done: boolean;
  /**
   * Text ready to be shown, or null. Any edit of the row clears it.
   */
  error: string | null;
}

/**
 * Used as the initial state, so the ids are drawn when the list is mounted and stay with their
 * rows. A packId is drawn for templates without packs too. Index 0 preselects the first pack where
 * there is one.
 */
function starterRows(): StarterRow[] {
  return INGREDIENT_TEMPLATES.map((preset) => ({
    preset,
    nameFr: preset.nameFr,
    packIndex: 0,
    stock: '',
    price: '',
    requestId: newUuid(),
    packId: newUuid(),
    checked: false,
    done: false,
    error: null,
  }));
}

/** Why the row's ingredient was not created, if so. */
async function create(row: StarterRow): Promise<string | null> {
  // Input that cannot be read is answered with its message before anything is sent.
  const request = buildPresetIngredientRequest(row);
  if ('problem' in request) return problemMessage(request.problem);
  // Success becomes null and a failed call becomes its message. The promise therefore does not
  // reject when the call fails, and the loop in StarterChecklist can do without a catch.
  return recipesApi
    .createIngredient({ ...request.body, requestId: row.requestId })
    .then(() => null, errorMessage);
}

/** Creates the ticked rows one after the other, and stops at the first that is refused. */
export function StarterChecklist({ onCreated }: { onCreated: (run: { all: boolean }) => void }) {
  const toast = useToast();
  const [rows, setRows] = useState(starterRows);
  // Worked out anew at each draw. It feeds the count on the button, and a run goes through the
  // list as it stood when the run began.
  const waiting = rows.filter(({ checked, done }) => checked && !done);
  // Works on the newest rows and not on those of this draw. A run calls it several times from the
  // same closure, and starting from the old array each time would undo the results of the rows
  // before.
  const change = ({ requestId }: StarterRow, changes: Partial<StarterRow>) =>
    setRows((shown) => shown.map((row) => (row.requestId === requestId ? { ...row, ...changes } : row)));

  const { busy, submit } = useSubmit(async () => {
    let created = 0;
    // Example with three ticked rows of which the second is refused: the first becomes done, the
    // second shows its error, the third is not tried. The toast says 1 and onCreated gets all:
    // false. The next press starts at the second row, with the same requestId.
    for (const row of waiting) {
      const error = await create(row);
      change(row, { error, done: error === null });
      if (error !== null) break;
      created += 1;
    }
    // When the very first row is refused there is nothing to announce, and its own error is what
    // the user sees.
    if (created === 0) return;
    toast(translate('{n} ingrédient(s) créé(s).', { n: created }));
    onCreated({ all: created === waiting.length });
  });

  // The fieldset is disabled during a run, so rows cannot be edited while their values are being
  // sent. An edit also clears the row's error, since the message belonged to the earlier input.
  return (
    <section aria-label={translate('Liste de départ')} className="@container">
      <p className="mb-2 text-ink-soft text-sm">
        {translate(
          'Cochez ce que vous achetez. Le stock actuel et le prix sont facultatifs : avec les deux, le coût moyen démarre juste.',
        )}
      </p>
      <fieldset disabled={busy} className="mb-3 min-w-0 divide-y divide-line">
        {rows.map((row) => (
          <Row
            key={row.requestId}
            row={row}
            onChange={(changes) => change(row, { ...changes, error: null })}
          />
        ))}
      </fieldset>
      <Button
        variant="primary"
        size="touch"
        className="max-sm:w-full"
        loading={busy}
        disabled={waiting.length === 0}
        onClick={submit}
      >
        {translate('Créer les ingrédients cochés ({n})', { n: waiting.length })}
      </Button>
    </section>
  );
}

interface RowProps {
  row: StarterRow;
  /**
   * Takes only the changed fields; the list merges them into the row.
   */
  onChange: (changes: Partial<StarterRow>) => void;
}

/**
 * The fields open only for a row that is ticked and not yet created. An error is shown outside
 * them and is scrolled into view, because in a long list the refused row may be off the screen.
 */
function Row({ row, onChange }: RowProps) {
  const { preset, checked, done, error } = row;
  // Undefined for a template without packs, and the heading then names just the unit.
  const pack = preset.packs[row.packIndex];
  return (
    <div>
      <CheckField
        checked={checked}
        disabled={done}
        onChange={({ target }) => onChange({ checked: target.checked })}
      >
        <bdi className="font-semibold">{localizedName(preset)}</bdi>{' '}
        <span className="text-ink-soft text-sm">
          {baseUnitLabel(preset.unit)}
          {pack && ` · ${localizedLabel(pack)}`}
        </span>{' '}
        {done && (
          <Badge tone="ok">
            <IconCheck aria-hidden size={14} />
            {translate('Créé')}
          </Badge>
        )}
      </CheckField>
      {checked && !done && <RowFields row={row} onChange={onChange} />}
      {error && (
        <div ref={bringIntoView} className="pb-3">
          <Alert>{error}</Alert>
        </div>
      )}
    </div>
  );
}

/**
 * Whether the template has packs decides what the numbers mean: with a pack, the stock counts
 * packs and the price is for one of them; without, the stock is in the small unit and the price is
 * per unit. The choice of pack appears from two packs on, and otherwise the name field takes its
 * column as well, so the grid stays full.
 */
function RowFields({ row, onChange }: RowProps) {
  const { packs, unit } = row.preset;
  const pack = packs[row.packIndex];
  const words = { name: localizedName(row.preset), currency: currencyUnit() };
  return (
    <div className="grid @2xl:grid-cols-4 grid-cols-2 gap-2 pb-3">
      <Input
        dir="ltr"
        aria-label={translate('Nom de « {name} »', words)}
        className={packs.length > 1 ? '' : 'col-span-2'}
        value={row.nameFr}
        onChange={({ target }) => onChange({ nameFr: target.value })}
      />
      {packs.length > 1 && (
        <Select
          aria-label={translate('Format de « {name} »', words)}
          value={row.packIndex}
          onChange={({ target }) => onChange({ packIndex: Number(target.value) })}
        >
          {packs.map((one, place) => (
            <option key={one.labelFr} value={place}>
              {localizedLabel(one)}
            </option>
          ))}
        </Select>
      )}
      <AmountInput
        aria-label={
          pack
            ? translate('Stock actuel de « {name} » (nombre de « {pack} »)', {
                ...words,
                pack: localizedLabel(pack),
              })
            : translate('Stock actuel de « {name} » ({unit})', { ...words, unit: baseUnitLabel(unit) })
        }
        placeholder={translate('Stock actuel')}
        scale={QUANTITY_SCALE}
        value={row.stock}
        onChange={(stock) => onChange({ stock })}
      />
      <AmountInput
        aria-label={translate(
          pack ? 'Prix du format de « {name} » ({currency})' : 'Prix par unité de « {name} » ({currency})',
          words,
        )}
        placeholder={translate(pack ? 'Prix du format' : 'Prix unitaire')}
        scale={2}
        value={row.price}
        onChange={(price) => onChange({ price })}
      />
    </div>
  );
}
