/*
 * Draws the drawer that creates one ingredient, optionally with a purchase pack, an opening stock
 * and a price. One draft holds the whole form, mostly as typed text, and the field groups below
 * write into it and keep no state of their own. On submit, buildIngredientRequest turns the draft
 * into a request body or a problem, useSubmitWithId supplies the request id, and
 * recipesApi.createIngredient sends both. After a success the caller hears onCreated first and
 * then onClose.
 */
import { PACK_LABEL_MAX } from '@kavru/domain/input-limits';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { useId } from 'react';
import { recipesApi } from '../../api/calls/recipes-api.ts';
import { newUuid } from '../../base/new-uuid.ts';
import { currencyUnit } from '../../format/locale.ts';
import { baseUnitLabel, type IngredientUnit, UNIT_LABELS } from '../../format/units.ts';
import { markTranslatable, translate } from '../../language/translate.ts';
import { NameFields } from '../../products/name-fields.tsx';
import { Drawer } from '../../ui/dialogs/dialogs.tsx';
import { AmountField } from '../../ui/forms/amount-input.tsx';
import { CheckField, Field, FormGrid, Input } from '../../ui/forms/fields.tsx';
import { FormFooter } from '../../ui/forms/form-footer.tsx';
import { type Draft, useDraft } from '../../ui/forms/use-draft.ts';
import { unlessProblem } from '../../ui/sending/input-problem.ts';
import { useSubmitWithId } from '../../ui/sending/use-submit-with-id.ts';
import { typedScale } from '../quantities.ts';
import { buildIngredientRequest } from './ingredient-request.ts';

/**
 * The unit is the one that stock is kept in, while the label names what the user types. For 'kg'
 * the choice reads "Grammes", and the sentence under it says that the stock is held in kg. Label
 * and sentence are only marked here, so Measure still has to pass them through translate when it
 * draws.
 */
const MEASURE_CHOICES = [
  {
    unit: 'kg',
    ...markTranslatable({
      label: 'Grammes',
      sentence: 'Ce qui se pèse : café, sucre, thé. Le stock est tenu en kg.',
    }),
  },
  {
    unit: 'litre',
    ...markTranslatable({
      label: 'Millilitres',
      sentence: 'Les liquides : lait, sirop, eau. Le stock est tenu en litres.',
    }),
  },
  {
    unit: 'piece',
    ...markTranslatable({
      label: 'Pièces',
      sentence: 'Ce qui se compte : gobelets, msemen, bottes de menthe.',
    }),
  },
] as const;

/**
 * Derived from emptyForm, so a field added there reaches the field groups without a second list to
 * keep in step.
 */
type Typed = ReturnType<typeof emptyForm>;

/**
 * Amounts start as empty text rather than zero, which keeps "not filled in" apart from a typed 0.
 * The packId is drawn together with the draft and no field changes it, so a second attempt from
 * the same draft names the same pack. It is there even when no pack is bought, and is then not
 * sent as one.
 */
function emptyForm() {
  return {
    nameFr: '',
    nameAr: '',
    unit: 'kg' as IngredientUnit,
    byPack: false,
    packId: newUuid() as string,
    labelFr: '',
    labelAr: '',
    contents: '',
    stockPacks: '',
    stockLoose: '',
    price: '',
  };
}

export function NewIngredientDrawer({ onCreated, onClose }: { onCreated: () => void; onClose: () => void }) {
  // The submit button sits in the drawer's footer, outside the form element. This id is what ties
  // the two together.
  const formId = useId();
  const draft = useDraft(emptyForm);
  const { values } = draft;
  const form = useSubmitWithId({
    typed: values,
    // The pack fields keep their text when the box is unticked, so byPack decides and not what
    // they hold: with "Sac" typed and the box off, pack is still null. unlessProblem comes before
    // the body is used, so a draft with a problem never becomes a request. The requestId is added
    // last and comes from the hook, not from the draft.
    request: (requestId) => ({
      ...unlessProblem(buildIngredientRequest({ ...values, pack: values.byPack ? values : null })).body,
      requestId,
    }),
    post: recipesApi.createIngredient,
    // Whoever gives up after a lost answer must find in the list what was created.
    onRefused: () => void onCreated(),
    onOvertaken: onCreated,
    success: translate('Ingrédient créé.'),
    // The caller is told of the new ingredient before the drawer goes away.
    onDone() {
      onCreated();
      onClose();
    },
  });

  // While a request is running the drawer gets no close handler, so it cannot be dismissed that
  // way before the answer is in. The footer receives the whole form state and the id of the form
  // that it submits.
  return (
    <Drawer
      width={560}
      title={translate('Nouvel ingrédient')}
      sub={translate('Un article que vous achetez pour vos recettes.')}
      onClose={form.busy ? undefined : onClose}
      footer={
        <FormFooter {...form} form={formId} action={translate("Créer l'ingrédient")} onCancel={onClose} />
      }
    >
      <form id={formId} noValidate onSubmit={form.submit}>
        <FormGrid>
          <NameFields french={draft.text('nameFr')} arabic={draft.text('nameAr')} />
          <Measure value={values.unit} onChange={(unit) => draft.change({ unit })} />
          <CheckField
            className="col-span-full"
            checked={values.byPack}
            onChange={({ target }) => draft.change({ byPack: target.checked })}
          >
            {translate('Acheté par format (sac, bouteille, carton)')}
          </CheckField>
          {values.byPack && <PackFields draft={draft} />}
          <StockAndPrice draft={draft} />
          <p className="col-span-full text-ink-soft text-sm">
            {translate(
              'Avec un stock et un prix, une réception « Stock de départ » est enregistrée et le coût moyen démarre juste. Un prix seul devient le coût déclaré.',
            )}
          </p>
        </FormGrid>
      </form>
    </Drawer>
  );
}

/**
 * Reports the picked unit and nothing else. The caller changes just that field of the draft, so
 * amounts already typed stay as they are, and their labels and scales follow the new unit at the
 * next draw.
 */
function Measure({ value, onChange }: { value: IngredientUnit; onChange: (unit: IngredientUnit) => void }) {
  // Radio buttons with the same name form one group. A generated name keeps this group apart from
  // any other on the page.
  const name = useId();
  return (
    <fieldset className="col-span-full min-w-0">
      <legend className="mb-1 font-semibold text-sm">{translate('Mesuré en')}</legend>
      {MEASURE_CHOICES.map(({ unit, label, sentence }) => (
        <label key={unit} className="flex min-h-11 items-start gap-3 py-1">
          <input
            type="radio"
            name={name}
            className="mt-0.5 size-5 shrink-0 accent-brand-deep"
            checked={unit === value}
            onChange={() => onChange(unit)}
          />
          <span>
            {translate(label)}
            <span className="block text-ink-soft text-xs">{translate(sentence)}</span>
          </span>
        </label>
      ))}
    </fieldset>
  );
}

/**
 * Mounted only while byPack is set. Its text lives in the draft, so unticking and ticking the box
 * again brings back what was typed. The contents are entered in the small unit and take their
 * scale from it, whereas the stock is a number of packs and uses the general quantity scale.
 */
function PackFields({ draft }: { draft: Draft<Typed> }) {
  const { unit } = draft.values;
  return (
    <>
      <Field label={translate('Nom du format')}>
        <Input
          dir="ltr"
          maxLength={PACK_LABEL_MAX}
          placeholder={translate('Sac 1 kg')}
          {...draft.text('labelFr')}
        />
      </Field>
      <Field label={translate('Nom du format (arabe)')} hint={translate('Facultatif.')}>
        <Input dir="rtl" lang="ar" maxLength={PACK_LABEL_MAX} {...draft.text('labelAr')} />
      </Field>
      <AmountField
        label={translate('Contenu ({unit})', { unit: baseUnitLabel(unit) })}
        scale={typedScale(unit)}
        {...draft.typed('contents')}
      />
      <AmountField
        label={translate('Stock actuel (nombre de formats)')}
        hint={translate('Facultatif.')}
        scale={QUANTITY_SCALE}
        {...draft.typed('stockPacks')}
      />
    </>
  );
}

/**
 * The same two draft fields mean different things depending on byPack. Without a pack, stockLoose
 * is the whole stock and the price is for one unit. With a pack, stockLoose is what lies loose
 * beside the packs and the price is for one pack: 2 packs and 500 here mean two full sacks plus
 * 500 g. Note the two sources of unit names: the stock label uses baseUnitLabel, the price label
 * UNIT_LABELS.
 */
function StockAndPrice({ draft }: { draft: Draft<Typed> }) {
  const { unit, byPack } = draft.values;
  return (
    <>
      <AmountField
        label={translate(byPack ? 'En plus, en vrac ({unit})' : 'Stock actuel ({unit})', {
          unit: baseUnitLabel(unit),
        })}
        hint={translate('Facultatif.')}
        scale={typedScale(unit)}
        {...draft.typed('stockLoose')}
      />
      <AmountField
        label={translate(byPack ? 'Prix du format ({currency})' : 'Prix par {unit} ({currency})', {
          unit: UNIT_LABELS[unit],
          currency: currencyUnit(),
        })}
        hint={translate('Facultatif. Hors taxes, tel que sur la facture.')}
        scale={2}
        {...draft.typed('price')}
      />
    </>
  );
}
