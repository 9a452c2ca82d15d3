import { MAX_ACTIVE_STATIONS } from '@kavru/domain/cafe/kitchen-stations';
import { type ReactNode, useState } from 'react';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import { activeStations, type StationsView, stationLabelById } from '../../cafe-menu/stations.ts';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { ButtonRow, Note } from '../../ui/forms/setting-card.tsx';
import { SubsectionTitle } from '../../ui/headers.tsx';
import { useRepeatableRequest } from '../../ui/sending/repeatable-request.ts';
import type { CardActions } from '../../ui/sending/use-card-actions.ts';
import { useToast } from '../../ui/toasts.tsx';
import { namesToSend, type StationNames } from './station-drafts.ts';
import { NameFields, StationFrame } from './station-form.tsx';
import { StationInUse, type StationUse, usesOf } from './station-in-use.tsx';

// Adding, deleting and restoring a station: each is done at once, without the card's button.

interface ListProps {
  view: StationsView;
  actions: CardActions;
}

const isFull = (view: StationsView) => activeStations(view).length >= MAX_ACTIVE_STATIONS;

export function NewStation({ view, actions }: ListProps) {
  const [adding, setAdding] = useState(false);
  if (isFull(view))
    return <Note>{translate('Six postes au maximum : supprimez-en un pour en ajouter un autre.')}</Note>;
  if (adding) return <NewStationForm actions={actions} onDone={() => setAdding(false)} />;
  return (
    <ButtonRow>
      <Button size="touch" onClick={() => setAdding(true)}>
        {translate('Ajouter un poste')}
      </Button>
    </ButtonRow>
  );
}

function NewStationForm({ actions, onDone }: Pick<ListProps, 'actions'> & { onDone: () => void }) {
  const [names, setNames] = useState<StationNames>({ labelFr: '', labelAr: '' });
  const request = useRepeatableRequest();
  const create = () =>
    request
      .save(
        undefined,
        (stationId, requestId) => cafeApi.saveStation({ ...namesToSend(names), stationId }, requestId),
        ({ saved }) => saved,
      )
      .then(onDone);
  return (
    <StationFrame title={translate('Nouveau poste')}>
      <NameFields isNew names={names} onChange={(changes) => setNames({ ...names, ...changes })} />
      <ButtonRow>
        <Button
          size="touch"
          variant="primary"
          {...actions.button('add', create, translate('Poste ajouté'))}
          disabled={actions.busy || names.labelFr.trim() === ''}
        >
          {translate('Créer le poste')}
        </Button>
        <Button size="touch" variant="ghost" onClick={onDone}>
          {translate('Annuler')}
        </Button>
      </ButtonRow>
    </StationFrame>
  );
}

/** The buttons of one station; below them, what kept it from being deleted. */
export function StationButtons({
  stationId,
  view,
  actions,
  children,
}: ListProps & { stationId: string; children: ReactNode }) {
  const toast = useToast();
  const [uses, setUses] = useState<readonly StationUse[] | null>(null);

  function archive(): void {
    const question = translate(
      'Supprimer le poste {station} ? Son historique reste dans les rapports ; vous pourrez le restaurer.',
      { station: stationLabelById(view, stationId) },
    );
    if (!window.confirm(question)) return;
    setUses(null);
    void actions.run(`archive ${stationId}`, async () => {
      try {
        await cafeApi.archiveStation(stationId);
        toast(translate('Poste supprimé'));
      } catch (error) {
        if (!usesOf(error)) throw error;
        setUses(usesOf(error));
      }
    });
  }

  return (
    <>
      <ButtonRow>
        {children}
        {activeStations(view).length > 1 && (
          <Button
            variant="ghost"
            loading={actions.running === `archive ${stationId}`}
            disabled={actions.busy}
            onClick={archive}
          >
            {translate('Supprimer ce poste')}
          </Button>
        )}
      </ButtonRow>
      {uses && <StationInUse uses={uses} view={view} />}
    </>
  );
}

export function DeletedStations({ view, actions }: ListProps) {
  const deleted = view.stations.filter(({ archived }) => archived);
  if (deleted.length === 0) return null;
  return (
    <section>
      <SubsectionTitle>{translate('Postes supprimés')}</SubsectionTitle>
      <ul className="grid gap-2">
        {deleted.map(({ stationId }) => (
          <li key={stationId} className="flex items-center justify-between gap-3">
            <bdi>{stationLabelById(view, stationId)}</bdi>
            <Button
              {...actions.button(
                `restore ${stationId}`,
                () => cafeApi.restoreStation(stationId),
                translate('Poste restauré'),
              )}
              disabled={actions.busy || isFull(view)}
            >
              {translate('Restaurer')}
            </Button>
          </li>
        ))}
      </ul>
    </section>
  );
}
