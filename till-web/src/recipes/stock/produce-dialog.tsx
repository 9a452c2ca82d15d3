/*
 * Records that a preparation was produced: the user picks it, gives the number of batches and the
 * quantity obtained, and sees the effect on stock and cost before sending. The state holds only
 * the choice, the typed texts and a confirmation. A preview is derived from them on each render
 * and decides what is shown, whether the form can be sent and which figures go out. A doubtful
 * preview keeps the form locked until a box is ticked. After a refused or overtaken attempt the
 * caller is told to read its data again.
 */
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { useState } from 'react';
import { recipesApi } from '../../api/calls/recipes-api.ts';
import type { Preparation } from '../../api/records/recipes.ts';
import { roundToCents } from '../../format/exact-numbers.ts';
import { currencyUnit } from '../../format/locale.ts';
import { formatPercent, isZeroDecimal, withComma } from '../../format/money.ts';
import { baseUnitLabel } from '../../format/units.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { FormDialog } from '../../ui/dialogs/form-dialog.tsx';
import { AmountInput } from '../../ui/forms/amount-input.tsx';
import { CheckField, Field, FormGrid, Select } from '../../ui/forms/fields.tsx';
import { problemMessage } from '../../ui/forms/problems.ts';
import { SubsectionTitle } from '../../ui/headers.tsx';
import { Alert, Badge } from '../../ui/notices.tsx';
import { unlessProblem } from '../../ui/sending/input-problem.ts';
import { useSubmitWithId } from '../../ui/sending/use-submit-with-id.ts';
import { useToast } from '../../ui/toasts.tsx';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { BaseUnitQuantity } from '../../ui/values/tags.tsx';
import { UnitCost, UnknownCost } from '../cost-cells.tsx';
import { quantityForField, typedScale } from '../quantities.ts';
import { expectedQuantity, type ProductionPreview, productionPreview } from './production-preview.ts';

const WIDTH = 600;
const HEIGHT = 760;

interface ProduceProps {
  preparations: readonly Preparation[];
  /**
   * Preselects a preparation if it is among those offered; otherwise the first one offered is
   * shown.
   */
  initialId?: string | undefined;
  onClose: () => void;
  onDone: () => void;
  /** An attempt has failed, and may be booked all the same: what shows stock or history reads it again. */
  onInDoubt: () => void;
}

/**
 * Kept as typed, so the fields can hold unfinished text; reading and checking it is left to the
 * preview.
 */
interface Batch {
  /**
   * May be undefined or name a preparation that is not offered. Use the preparation looked up from
   * it, not this id, for anything shown or sent.
   */
  productId: string | undefined;
  batches: string;
  /** Follows the expected quantity until somebody types one. */
  produced: string | null;
}

export function ProduceDialog({ preparations, ...dialog }: ProduceProps) {
  // Inactive preparations and those awaiting a check of their formula cannot be produced. The form
  // below is mounted only when at least one remains, and it relies on that.
  const offered = preparations.filter(({ active, needsReview }) => active && !needsReview);
  if (offered.length > 0) return <Production preparations={offered} {...dialog} />;
  return (
    <Modal title={translate('Produire')} width={WIDTH} onClose={dialog.onClose}>
      {translate(
        'Aucune préparation à produire : définissez une formule dans Recettes et coûts › Préparations.',
      )}
    </Modal>
  );
}

function Production({ preparations, initialId, onClose, onDone, onInDoubt }: ProduceProps) {
  const toast = useToast();
  const [batch, setBatch] = useState<Batch>({ productId: initialId, batches: '1', produced: null });
  const [confirmed, setConfirmed] = useState(false);
  // The list is never empty here, so the first preparation is there to fall back on.
  const preparation = preparations.find(({ productId }) => productId === batch.productId) ?? preparations[0]!;
  // An untouched quantity reaches the preview as the very text its field displays, so the two
  // cannot differ by a rounding. If the batches cannot be read, that text is empty.
  const preview = productionPreview(
    preparation,
    batch.batches,
    batch.produced ?? expectedText(preparation, batch),
  );
  // A problem blocks sending outright, and a tick cannot lift it; a doubt blocks only until it is
  // confirmed.
  const ready = !('problem' in preview) && (confirmed || !isDoubtful(preview));

  const form = useSubmitWithId({
    typed: batch,
    request(requestId) {
      // Takes both figures from the preview and not from the fields, so what is booked is what the
      // user was shown.
      const { batches, produced } = unlessProblem(preview);
      return { requestId, productId: preparation.productId, batches, produced };
    },
    post: recipesApi.produce,
    onRecorded: ({ number }) => toast(translate('Production {n} enregistrée.', { n: number })),
    onDone,
    onRefused: () => void onInDoubt(),
    onOvertaken: onInDoubt,
  });

  // Any edit withdraws the confirmation, because it was given for the former figures. Merging into
  // the latest state keeps the fields that the caller does not mention.
  function change(changes: Partial<Batch>): void {
    setBatch((shown) => ({ ...shown, ...changes }));
    setConfirmed(false);
  }

  return (
    <FormDialog
      title={translate('Produire')}
      width={WIDTH}
      height={HEIGHT}
      action={translate('Enregistrer la production')}
      ready={ready}
      onClose={onClose}
      {...form}
    >
      <BatchFields {...{ preparations, preparation, batch, change }} />
      {'problem' in preview ? (
        <Alert tone="warn">{problemMessage(preview.problem)}</Alert>
      ) : (
        <>
          <Outcome preparation={preparation} preview={preview} />
          {isDoubtful(preview) && <Doubts preview={preview} confirmed={confirmed} onChange={setConfirmed} />}
        </>
      )}
    </FormDialog>
  );
}

/**
 * Either doubt is enough: a yield far from the formula, or an ingredient whose stock would fall
 * below zero.
 */
const isDoubtful = ({ unusual, anyNegative }: ProductionPreview) => unusual || anyNegative;

/**
 * Gives an empty text, not zero, while no expected quantity can be worked out from the typed
 * batches.
 */
function expectedText(preparation: Preparation, { batches }: Batch): string {
  const expected = expectedQuantity(preparation, batches);
  return expected === null ? '' : quantityForField(expected, preparation.unit);
}

/**
 * Choosing another preparation sets the obtained quantity back to null, as a figure typed for the
 * former one may not even be in the same unit. Changing the batches keeps a typed figure. Emptying
 * the quantity field leaves an empty text and not null, so the field stays blank and does not jump
 * back to the expected quantity.
 */
function BatchFields({
  preparations,
  preparation,
  batch,
  change,
}: {
  preparations: readonly Preparation[];
  preparation: Preparation;
  batch: Batch;
  change: (changes: Partial<Batch>) => void;
}) {
  // Comes from the same function as the text given to the preview, so the field and the preview
  // agree while nothing has been typed.
  const expected = expectedText(preparation, batch);
  return (
    <FormGrid>
      <Field label={translate('Préparation')} className="col-span-full">
        <Select
          value={preparation.productId}
          onChange={({ target }) => change({ productId: target.value, produced: null })}
        >
          {preparations.map((one) => (
            <option key={one.productId} value={one.productId}>
              {localizedName(one)}
            </option>
          ))}
        </Select>
      </Field>
      <Field label={translate('Fournées')} hint={translate('De 0,5 à 20.')}>
        <AmountInput
          aria-label={translate('Nombre de fournées')}
          scale={QUANTITY_SCALE}
          value={batch.batches}
          onChange={(batches) => change({ batches })}
        />
      </Field>
      <Field
        label={translate('Quantité obtenue ({unit})', { unit: baseUnitLabel(preparation.unit) })}
        hint={translate('Prévu : {q}', { q: expected })}
      >
        <AmountInput
          aria-label={translate('Quantité obtenue')}
          scale={typedScale(preparation.unit)}
          value={batch.produced ?? expected}
          onChange={(produced) => change({ produced })}
        />
      </Field>
    </FormGrid>
  );
}

function Outcome({ preparation, preview }: { preparation: Preparation; preview: ProductionPreview }) {
  // The batch cost belongs to the preparation and does not move with the typed figures, whereas
  // the unit cost below comes from the preview.
  const { unit, batchCost } = preparation;
  // A null unit cost is displayed as unknown. A cost of zero is the text "0", which is truthy, and
  // is displayed as a cost.
  const { ecart, ecartPercent, unitCost } = preview;
  // The quantities used are unsigned and get their minus sign here, because they leave the stock:
  // 1.5 is displayed as -1.5.
  return (
    <>
      <section className="rounded-key bg-paper-dim p-3 text-sm">
        <SubsectionTitle>{translate('Ingrédients utilisés')}</SubsectionTitle>
        <ul className="grid gap-1">
          {preview.components.map(({ line, quantity, after, negative }) => (
            <li key={line.ingredientId} className="flex flex-wrap gap-x-3">
              <bdi className="font-semibold">{localizedName(line)}</bdi>
              <BaseUnitQuantity qty={`-${quantity}`} unit={line.unit} />
              <span className={`ms-auto ${negative ? 'font-semibold text-bad' : 'text-ink-soft'}`}>
                {translate('stock après')} <BaseUnitQuantity qty={after} unit={line.unit} />
              </span>
            </li>
          ))}
        </ul>
      </section>
      <div className="flex flex-wrap items-baseline justify-between gap-x-4 gap-y-2 text-sm">
        {isZeroDecimal(ecart) ? (
          <Badge tone="ok">{translate('Rendement prévu')}</Badge>
        ) : (
          <YieldGap ecart={ecart} percent={ecartPercent} unit={unit} />
        )}
        {unitCost === null && <UnknownCost />}
        {unitCost && (
          <p>
            {translate('Coût')} <UnitCost cost={{ cost: unitCost }} unit={unit} />
            {' · '}
            {translate('soit {v} {currency} la fournée', {
              v: withComma(roundToCents(batchCost ?? '0')),
              currency: currencyUnit(),
            })}
          </p>
        )}
      </div>
    </>
  );
}

/** How much more or less came out than the formula says. */
export function YieldGap({
  ecart,
  percent,
  unit,
}: {
  /**
   * Expected minus obtained, so a negative value means that more came out: 12 obtained for 10
   * expected gives -2.
   */
  ecart: string;
  /**
   * Null leaves the percentage out, and the quantity then stands alone.
   */
  percent: string | null;
  unit: Preparation['unit'];
}) {
  // The sign only chooses the badge and is then removed from both figures, so -2 with -20 % reads
  // as a gain of 2 and 20 %. Zero would count as a loss, which is why Outcome handles it before
  // coming here.
  const isGain = ecart.startsWith('-');
  return (
    <span>
      <Badge tone={isGain ? 'ok' : 'warn'}>{isGain ? translate('Gain') : translate('Perte')}</Badge>{' '}
      <BaseUnitQuantity qty={ecart.replace('-', '')} unit={unit} />{' '}
      {percent !== null && (
        <LeftToRight className="whitespace-nowrap">({formatPercent(percent.replace('-', ''))})</LeftToRight>
      )}
    </span>
  );
}

/**
 * A single tick answers for both doubts when both apply. The tick itself is held by the form,
 * which has to clear it when a figure changes.
 */
function Doubts({
  preview,
  confirmed,
  onChange,
}: {
  preview: ProductionPreview;
  confirmed: boolean;
  onChange: (confirmed: boolean) => void;
}) {
  return (
    <CheckField
      className="rounded-key bg-warn-wash px-3"
      checked={confirmed}
      onChange={({ target }) => onChange(target.checked)}
    >
      {preview.unusual &&
        translate('La quantité obtenue est loin du rendement prévu (moins de 80 % ou plus de 120 %).')}{' '}
      {preview.anyNegative &&
        translate('Un ingrédient passera sous zéro : son stock est probablement à recompter.')}{' '}
      <strong>{translate('Je confirme.')}</strong>
    </CheckField>
  );
}
