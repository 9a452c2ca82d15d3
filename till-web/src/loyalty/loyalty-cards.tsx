/*
 * Two cards with which a shop sets how customers earn points and how they pay with them. Each
 * reads its stored setting, lays what was typed over it and hands a `save` to the shared
 * `SwitchedCard`, which owns the buttons and shows refusals. Saving sends the fields together with
 * the wanted on or off state, then puts the answer in place of the data read before, so the badge
 * and the buttons follow without a second read.
 */
import { POINTS_RATE_SCALE } from '@kavru/domain/loyalty-points';
import { IconCheck } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { type ApiData, useApiData } from '../api/api-data.ts';
import { promotionsApi } from '../api/calls/promotions-api.ts';
import { currencyName, currencyUnit } from '../format/locale.ts';
import { decimalForField, decimalToSend, formatDecimal } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { AmountField } from '../ui/forms/amount-input.tsx';
import { FormGrid } from '../ui/forms/fields.tsx';
import { ButtonRow, SettingCard } from '../ui/forms/setting-card.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { ActiveBadge, Alert } from '../ui/notices.tsx';
import { InputProblem } from '../ui/sending/input-problem.ts';
import { type Actions, useActions } from '../ui/sending/use-actions.ts';
import { useToast } from '../ui/toasts.tsx';

export function LoyaltyEarningCard() {
  const toast = useToast();
  const actions = useActions();
  const program = useApiData(promotionsApi.loyalty);
  const [typed, setTyped] = useState<string>();
  // Typed text wins even when it is empty, because `??` passes over only null and undefined.
  // Otherwise clearing the field would bring the stored rate straight back. The "1" merely fills
  // the field until the setting is read.
  const rate = typed ?? decimalForField(program.data?.pointsPerMad ?? '1');

  async function save(enabled: boolean): Promise<void> {
    // The rate goes along when the programme is switched off as well, so an edit made before
    // touching that button is stored too. If the call fails, neither the data nor the message
    // changes.
    program.setData(await promotionsApi.setLoyalty({ enabled, pointsPerMad: decimalToSend(rate) }));
    toast(
      enabled ? translate('Programme de fidélité activé.') : translate('Programme de fidélité désactivé.'),
    );
  }

  return (
    <SwitchedCard
      title={translate('Points de fidélité')}
      sub={translate(
        'Les clients gagnent des points sur la partie payée en argent : ni sur le crédit, ni sur la partie payée avec des points.',
      )}
      setting={program}
      actions={actions}
      onSave={save}
    >
      <AmountField
        label={translate('Points par {currency} payé', { currency: currencyName() })}
        hint={translate('Par exemple 1 = 1 point par {currency}, 0,1 = 1 point par 10 {currency}.', {
          currency: currencyUnit(),
        })}
        scale={POINTS_RATE_SCALE}
        value={rate}
        onChange={setTyped}
      />
    </SwitchedCard>
  );
}

/**
 * All four are kept as text, so that a half-typed or empty entry can stand in its field; they are
 * converted only in `save`.
 */
type PaymentFields = Record<'rate' | 'min' | 'cap' | 'above', string>;

export function PointsPaymentCard() {
  const toast = useToast();
  const actions = useActions();
  const settings = useApiData(promotionsApi.redemption);
  // Holds only the fields that were touched. After typing "50" as the ceiling it is `{ cap: '50'
  // }`, and the other three still follow the stored setting.
  const [typed, setTyped] = useState<Partial<PaymentFields>>({});
  // `typed` must be spread last: placed earlier, the stored values would overwrite each keystroke.
  const shown: PaymentFields = {
    rate: decimalForField(settings.data?.pointsPerMad ?? '10'),
    min: String(settings.data?.minPoints ?? 0),
    cap: decimalForField(settings.data?.maxPerSale),
    above: decimalForField(settings.data?.approvalAbove),
    ...typed,
  };
  // Gives a field its value and its change handler in one, to be spread into an `AmountField`. The
  // name ties both to the same entry.
  const field = (name: keyof PaymentFields) => ({
    value: shown[name],
    onChange: (text: string) => setTyped({ ...typed, [name]: text }),
  });
  const currency = currencyUnit();

  async function save(enabled: boolean): Promise<void> {
    // Runs before anything is sent, and for switching off as well. "1,5" and "-5" are refused. An
    // empty field passes, and `Number('')` makes it 0, which means no minimum.
    if (!/^[0-9]*$/.test(shown.min))
      throw new InputProblem(translate('Le minimum est un nombre entier de points (0 = aucun).'));
    // For the ceiling and the approval limit an empty text is sent as null, which stands for no
    // ceiling and no approval. A 0 in its place would be a limit of zero.
    settings.setData(
      await promotionsApi.setRedemption({
        enabled,
        pointsPerMad: decimalToSend(shown.rate),
        minPoints: Number(shown.min),
        maxPerSale: decimalToSend(shown.cap) || null,
        approvalAbove: decimalToSend(shown.above) || null,
      }),
    );
    // Reached only after a successful save: the fields then show the values that came back. After
    // a failure the typed text remains, ready for another attempt.
    setTyped({});
    toast(enabled ? translate('Paiement en points activé.') : translate('Paiement en points désactivé.'));
  }

  return (
    <SwitchedCard
      title={translate('Payer avec des points')}
      sub={translate(
        "Le client choisi au ticket paie tout ou partie avec ses points (« Points fidélité » dans le paiement). C'est un moyen de paiement, pas une remise : le total et la TVA du ticket ne changent pas.",
      )}
      setting={settings}
      actions={actions}
      onSave={save}
    >
      <AmountField
        label={translate('Points pour 1 {currency}', { currency })}
        hint={translate('Par exemple 10 : 100 points paient {amount} {currency}.', {
          amount: formatDecimal('10'),
          currency,
        })}
        scale={POINTS_RATE_SCALE}
        {...field('rate')}
      />
      <AmountField
        label={translate('Minimum par paiement (points)')}
        hint={translate('0 = aucun minimum.')}
        scale={0}
        inputMode="numeric"
        {...field('min')}
      />
      <AmountField
        label={translate('Plafond par ticket ({currency})', { currency })}
        hint={translate('Vide = sans plafond.')}
        {...field('cap')}
      />
      <AmountField
        label={translate('Approbation au-delà de ({currency})', { currency })}
        hint={translate('Vide = jamais. Au-delà, un gérant valide le paiement en points avec son code.')}
        {...field('above')}
      />
      <p className="col-span-full text-ink-soft text-xs">
        {translate(
          'Les points payés sont arrondis au point supérieur. Un retour rend les points en proportion, jamais en espèces. Avec plusieurs caisses, chaque caisse obtient du cloud les points du client avant de les utiliser.',
        )}
      </p>
    </SwitchedCard>
  );
}

/** Until the stored setting is read the fields show defaults, which must not be saved over it. */
function SwitchedCard({
  title,
  sub,
  setting: { data, error },
  actions: { running, refusal, run },
  onSave,
  children,
}: {
  title: string;
  sub: string;
  /**
   * Only `enabled` is needed here, so both settings fit, though their other members differ.
   */
  setting: Pick<ApiData<{ enabled: boolean }>, 'data' | 'error'>;
  actions: Actions<string>;
  /**
   * Receives the state to be stored, not a request to toggle: saving new values of an active
   * setting passes true again.
   */
  onSave: (enabled: boolean) => Promise<void>;
  children: ReactNode;
}) {
  // The main button passes true whether it reads "Enregistrer" or "Activer"; only the second
  // button, drawn while the setting is active, passes false. While either action runs both are
  // disabled, so a save and a switching off cannot overlap.
  return (
    <SettingCard title={title} badge={data && <ActiveBadge active={data.enabled} />} sub={sub}>
      <form
        className="grid max-w-180 grid-cols-1 gap-4"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault();
          void run('on', () => onSave(true));
        }}
      >
        <FormGrid>{children}</FormGrid>
        <ButtonRow>
          <Button
            type="submit"
            variant="primary"
            size="touch"
            loading={running === 'on'}
            disabled={!data || running !== null}
          >
            <IconCheck aria-hidden size={20} />
            {data?.enabled ? translate('Enregistrer') : translate('Activer')}
          </Button>
          {data?.enabled && (
            <Button size="touch" disabled={running !== null} onClick={() => run('off', () => onSave(false))}>
              {translate('Désactiver')}
            </Button>
          )}
        </ButtonRow>
        {refusal && <Alert>{refusal}</Alert>}
        {error !== undefined && <LoadState data={data} error={error} />}
      </form>
    </SettingCard>
  );
}
