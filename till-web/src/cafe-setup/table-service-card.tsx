/*
 * Switches table service on or off and, while it is on, edits its settings. What is shown comes
 * from the session: a change is sent as a partial body, then the session is refreshed, and the new
 * value appears with that. The switch and the settings go through one `save` and one set of card
 * actions, so a running change disables the others and refusals appear in one place. The long-stay
 * time alone is kept as local text until its own button is pressed.
 */
import { LONG_STAY_MAX } from '@kavru/domain/cafe/table-service';
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { restaurantApi } from '../api/calls/restaurant-api.ts';
import type { RestaurantSetting } from '../api/records/session.ts';
import { ApiError } from '../api/request.ts';
import type { Body } from '../api/routes.ts';
import { useSession } from '../api/session.ts';
import { navigate } from '../base/hash-route.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { ChoiceButtons } from '../ui/forms/choice-buttons.tsx';
import { ButtonRow, Note, SettingCard } from '../ui/forms/setting-card.tsx';
import { SettingToggle } from '../ui/forms/setting-toggle.tsx';
import { isWithin, WholeNumberField } from '../ui/forms/whole-number-field.tsx';
import { Alert, OnOffBadge } from '../ui/notices.tsx';
import { type CardActions, useCardActions } from '../ui/sending/use-card-actions.ts';

/**
 * Rejects when the till refuses, so that the card actions learn of it.
 */
type Save = (changes: Body<'POST /api/restaurant'>) => Promise<void>;

/**
 * Zero is within the bounds because it stands for no alert at all.
 */
const LONG_STAY_MINUTES = { min: 0, max: LONG_STAY_MAX };

export function RestaurantCard() {
  const { me, refresh } = useSession();
  // A session without a restaurant entry counts as off.
  const on = me.restaurant?.enabled === true;
  // The floor is asked for only while the service is on, and again when that changes. Otherwise
  // the answer is null and the note about the main till stays away.
  const { data: floor } = useApiData(async () => (on ? restaurantApi.floor() : null), [on]);
  const actions = useCardActions();
  // Null means that no such refusal is known. A count of 0 still shows the note, hence the
  // comparison with null further down.
  const [openChecks, setOpenChecks] = useState<number | null>(null);

  const save: Save = async (changes) => {
    // Cleared before the call, so that a new try does not show the count of the last one.
    setOpenChecks(null);
    await restaurantApi.save(changes).catch((error: unknown) => {
      // This one refusal carries a number to show beside the general refusal text; a missing count
      // becomes 0.
      if (error instanceof ApiError && error.code === 'restaurant_pack_busy')
        setOpenChecks(Number(error.data?.openChecks ?? 0));
      // Thrown again so that the caller sees the failure. Swallowed here, it would run on to the
      // refresh and end in the success message.
      throw error;
    });
    // Reached only after a successful save. `on` and the settings are read from the session, so
    // without this the card would keep showing the old state.
    await refresh();
  };

  // Switching on needs the café pack, switching off does not: with the service on and the café
  // pack off, the button is still usable unless an action is running.
  return (
    <SettingCard
      title={translate('Service à table')}
      badge={<OnOffBadge on={on} />}
      sub={translate(
        "Plan de salle, couverts, additions par table et plats envoyés en cuisine par suite. S'appuie sur le pack café. Désactivé, la caisse reste exactement la même ; le plan de salle est conservé.",
      )}
    >
      {actions.refusal && <Alert>{actions.refusal}</Alert>}
      {floor?.managedByHub && (
        <Note>
          {translate('Plan géré par la caisse T1 : modifiez le plan de salle sur la caisse principale.')}
        </Note>
      )}
      {openChecks !== null && (
        <Note>
          {translate(
            '{n} addition(s) ouverte(s) sur des tables : encaissez-les ou annulez-les, puis réessayez.',
            { n: openChecks },
          )}
        </Note>
      )}
      <ButtonRow>
        <Button
          size="touch"
          variant={on ? 'secondary' : 'primary'}
          {...actions.button(
            'pack',
            () => save({ enabled: !on }),
            translate(on ? 'Service à table désactivé' : 'Service à table activé'),
          )}
          disabled={actions.busy || (!on && !me.cafe.enabled)}
        >
          {translate(on ? 'Désactiver le service à table' : 'Activer le service à table')}
        </Button>
        {on && (
          <Button size="touch" disabled={actions.busy} onClick={() => navigate('/salle')}>
            {translate('Ouvrir la salle')}
          </Button>
        )}
      </ButtonRow>
      {me.restaurant?.enabled && <ServiceSettings settings={me.restaurant} actions={actions} save={save} />}
    </SettingCard>
  );
}

function ServiceSettings({
  settings,
  actions,
  save,
}: {
  settings: RestaurantSetting;
  actions: CardActions;
  save: Save;
}) {
  // Kept as text so that the field can be empty or half typed. It starts from the stored minutes
  // and does not follow later changes to them.
  const [longStay, setLongStay] = useState(String(settings.longStayMinutes));
  // The action name tells the running changes apart: 'stay' is what puts the loading mark on the
  // long-stay button.
  const set = (action: string, changes: Parameters<Save>[0]) =>
    actions.run(action, () => save(changes), translate('Réglage enregistré'));
  const covers = translate("Nombre de couverts à l'ouverture d'une table");

  // Choosing the covers answer that is already stored sends nothing. The long-stay button compares
  // numbers, not text: with 90 stored, "090" counts as unchanged and "120" can be saved if it is
  // within the bounds.
  return (
    <fieldset disabled={actions.busy} className="grid min-w-0 gap-3 border-line border-t pt-3">
      <div>
        <p className="mb-1 font-semibold text-sm">{covers}</p>
        <ChoiceButtons
          label={covers}
          className="max-w-lg"
          choices={[
            { value: 'required', label: translate('Obligatoire') },
            { value: 'optional', label: translate('Facultatif') },
            { value: 'off', label: translate('Ne pas demander') },
          ]}
          value={settings.coversPrompt}
          onChange={(coversPrompt) =>
            coversPrompt !== settings.coversPrompt && set('covers', { coversPrompt })
          }
        />
      </div>
      <SettingToggle
        label={translate('Mes tables seulement')}
        hint={translate(
          "Un caissier ouvre toute table libre mais ne modifie et n'encaisse que les additions qu'il sert. Propriétaire et administrateurs : toutes.",
        )}
        checked={settings.ownTablesOnly}
        disabled={actions.busy}
        onChange={(ownTablesOnly) => set('own', { ownTablesOnly })}
      />
      <SettingToggle
        label={translate("Retour à l'écran du code après « Envoyer »")}
        hint={translate(
          "Pour une caisse partagée : après l'envoi en cuisine et après un encaissement, chaque serveur retape son code.",
        )}
        checked={settings.logoutAfterSend}
        disabled={actions.busy}
        onChange={(logoutAfterSend) => set('logout', { logoutAfterSend })}
      />
      <div className="grid max-w-lg items-start gap-3 sm:grid-cols-[minmax(0,1fr)_auto]">
        <WholeNumberField
          label={translate('Alerte table longue (minutes)')}
          hint={translate('Contour orange sur la table après ce temps. 0 = jamais.')}
          bounds={LONG_STAY_MINUTES}
          value={longStay}
          onChange={setLongStay}
        />
        <Button
          className="text-sm sm:mt-[calc(1lh+0.25rem)]"
          loading={actions.running === 'stay'}
          disabled={!isWithin(longStay, LONG_STAY_MINUTES) || Number(longStay) === settings.longStayMinutes}
          onClick={() => set('stay', { longStayMinutes: Number(longStay) })}
        >
          {translate('Enregistrer')}
        </Button>
      </div>
    </fieldset>
  );
}
