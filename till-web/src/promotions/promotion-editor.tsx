import { promotionUses } from '@kavru/domain/promotion-rules';
import { useId, useState } from 'react';
import { promotionsApi } from '../api/calls/promotions-api.ts';
import type { Catalogue } from '../api/records/catalogue.ts';
import type { Promotion, PromotionOutlets } from '../api/records/promotions.ts';
import { currencyUnit } from '../format/locale.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Drawer } from '../ui/dialogs/dialogs.tsx';
import { AmountField } from '../ui/forms/amount-input.tsx';
import { CheckField, Field, FormGrid, Input, Select } from '../ui/forms/fields.tsx';
import { FormFooter } from '../ui/forms/form-footer.tsx';
import { type Draft, useDraft } from '../ui/forms/use-draft.ts';
import { Alert } from '../ui/notices.tsx';
import { useRepeatableRequest } from '../ui/sending/repeatable-request.ts';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { OutletChoice } from './outlet-choice.tsx';
import { type PromotionDraft, promotionBody, promotionDraft } from './promotion-draft.ts';
import { PROMOTION_KIND_LABELS, takesPercent } from './promotion-texts.ts';
import { TargetFields } from './target-fields.tsx';

const PERCENT_SCALE = 2;

/** A promotion that came from the owner's dashboard is only shown. */
export function PromotionEditor({
  promotion,
  catalogue,
  outlets,
  onClose,
}: {
  promotion: Promotion | undefined;
  catalogue: Catalogue | undefined;
  outlets: PromotionOutlets;
  onClose: () => void;
}) {
  const formId = useId();
  const central = promotion?.origin === 'central';
  const draft = useDraft(() => promotionDraft(promotion));
  const { values, text } = draft;
  const request = useRepeatableRequest();
  const form = useSubmit(
    () => {
      const body = promotionBody(values);
      return request.save(
        promotion?.promotionId,
        (id, requestId) => (id ? promotionsApi.update(id, body) : promotionsApi.create(body, requestId)),
        ({ promotionId }) => promotionId,
      );
    },
    {
      success: promotion ? translate('Promotion mise à jour.') : translate('Promotion créée.'),
      onDone: onClose,
    },
  );
  const title = promotion ? translate('Modifier la promotion') : translate('Nouvelle promotion');

  return (
    <Drawer
      title={central ? translate('Promotion centrale') : title}
      width={520}
      onClose={form.busy ? undefined : onClose}
      footer={
        central ? (
          <Button size="touch" onClick={onClose}>
            {translate('Fermer')}
          </Button>
        ) : (
          <FormFooter {...form} form={formId} onCancel={onClose} />
        )
      }
    >
      {central && (
        <Alert tone="brand" className="mb-4">
          {translate(
            "Promotion gérée par le propriétaire dans l'espace propriétaire › Promotions. Elle s'applique sur cette caisse comme les autres, mais ne se modifie que là-bas.",
          )}
        </Alert>
      )}
      {/* The browser's own check stays on: a half-typed date would otherwise be sent as none. */}
      <form id={formId} onSubmit={form.submit}>
        <fieldset disabled={central} className="min-w-0">
          <FormGrid>
            <Field label={translate('Nom affiché sur le ticket')} className="col-span-full">
              <Input dir="auto" placeholder={translate('Yaourts : 3 pour 10')} {...text('name')} />
            </Field>
            <RuleFields draft={draft} catalogue={catalogue} />
            <ValidityFields draft={draft} outlets={outlets} central={central} />
          </FormGrid>
        </fieldset>
      </form>
    </Drawer>
  );
}

/** When and where the promotion holds, and which of two equal ones. */
function ValidityFields({
  draft,
  outlets,
  central,
}: {
  draft: Draft<PromotionDraft>;
  outlets: PromotionOutlets;
  central: boolean;
}) {
  const { values, change, typed } = draft;
  return (
    <>
      <Field
        label={translate('Début')}
        hint={translate('Heure du magasin. Vide = immédiatement.')}
        className="col-start-1"
      >
        <MomentInput {...typed('startsAt')} />
      </Field>
      <Field label={translate('Fin (exclue)')} hint={translate('Vide = sans fin.')}>
        <MomentInput {...typed('endsAt')} />
      </Field>
      <OutletChoice
        outlets={outlets}
        central={central}
        chosen={values.outletIds}
        onChange={(outletIds) => change({ outletIds })}
      />
      <AmountField
        label={translate('Priorité')}
        hint={translate("Ne sert qu'à départager deux promotions qui donnent exactement la même réduction.")}
        scale={0}
        inputMode="numeric"
        {...typed('priority')}
      />
      <CheckField
        className="col-span-full"
        checked={values.active}
        onChange={({ target }) => change({ active: target.checked })}
      >
        {translate('Active')}
        <span className="block text-ink-soft text-xs">
          {translate("Désactiver garde l'historique : les tickets déjà faits gardent leur promotion.")}
        </span>
      </CheckField>
    </>
  );
}

/** The browser keeps what is being typed: written back after each digit, the date would become another. */
function MomentInput({ value, onChange }: { value: string; onChange: (moment: string) => void }) {
  const [first] = useState(value);
  return (
    <Input
      mono
      type="datetime-local"
      max="9999-12-31T23:59"
      defaultValue={first}
      onChange={({ target }) => onChange(target.value)}
    />
  );
}

function RuleFields({
  draft,
  catalogue,
}: {
  draft: Draft<PromotionDraft>;
  catalogue: Catalogue | undefined;
}) {
  const { values, change, typed } = draft;
  const { kind } = values;
  return (
    <>
      <Field label={translate('Type de promotion')} className="col-span-full">
        <Select value={kind} onChange={({ target }) => change({ kind: target.value as Promotion['kind'] })}>
          {Object.entries(PROMOTION_KIND_LABELS).map(([value, label]) => (
            <option key={value} value={value}>
              {translate(label)}
            </option>
          ))}
        </Select>
      </Field>
      {promotionUses(kind, 'threshold') && <BasketFields {...draft} />}
      {promotionUses(kind, 'target') && <TargetFields draft={draft} catalogue={catalogue} />}
      {promotionUses(kind, 'buyQty') && (
        <AmountField
          label={kind === 'multi_buy' ? translate("Nombre d'unités du lot") : translate('Unités achetées')}
          scale={0}
          inputMode="numeric"
          {...typed('buyQty')}
        />
      )}
      {promotionUses(kind, 'getQty') && (
        <AmountField
          label={translate('Unités offertes ou réduites')}
          scale={0}
          inputMode="numeric"
          {...typed('getQty')}
        />
      )}
      <AmountField
        label={valueLabel(values)}
        hint={kind === 'buy_get' && translate('100 = offertes.')}
        {...(takesPercent(values) && { scale: PERCENT_SCALE })}
        {...typed('value')}
      />
    </>
  );
}

function BasketFields({ values, change, typed }: Draft<PromotionDraft>) {
  return (
    <>
      <AmountField
        label={translate('Dès un ticket de ({currency})', { currency: currencyUnit() })}
        {...typed('threshold')}
      />
      <Field label={translate('Forme de la remise')}>
        <Select
          value={values.basketKind}
          onChange={({ target }) => change({ basketKind: target.value === 'amount' ? 'amount' : 'percent' })}
        >
          <option value="percent">{translate('Pourcentage')}</option>
          <option value="amount">{translate('Montant')}</option>
        </Select>
      </Field>
    </>
  );
}

function valueLabel(draft: PromotionDraft): string {
  const currency = currencyUnit();
  switch (draft.kind) {
    case 'amount_off':
      return translate('Réduction par unité ({currency})', { currency });
    case 'fixed_price':
      return translate("Prix promotionnel ({currency} l'unité)", { currency });
    case 'multi_buy':
      return translate('Prix du lot ({currency})', { currency });
    case 'buy_get':
      return translate('Réduction sur les unités offertes (%)');
    default:
      return takesPercent(draft)
        ? translate('Réduction (%)')
        : translate('Réduction ({currency})', { currency });
  }
}
