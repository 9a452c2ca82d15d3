import { useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import { kitchenScreensApi } from '../../api/calls/kitchen-screens-api.ts';
import { tillApi } from '../../api/calls/till-api.ts';
import { sessionHas, useSession } from '../../api/session.ts';
import { announce } from '../../base/window-events.ts';
import { stationLabelFrom } from '../../kitchen-ticket/kitchen-labels.ts';
import { translate } from '../../language/translate.ts';
import { usePrintJobs } from '../../printing/queue/print-jobs.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { ConfirmDialog } from '../../ui/dialogs/confirm-dialog.tsx';
import { useToast } from '../../ui/toasts.tsx';
import { ActionButton, type Runner } from '../action-button.tsx';
import { NoticeRow } from '../menu/notice-row.tsx';
import { useToastedActions } from '../use-toasted-actions.ts';
import {
  kitchenScreenAlerts,
  type PrinterTrouble,
  printerTroubleGroups,
  type ScreenAlert,
} from './kitchen-trouble.ts';
import { ConfirmAllButton, ConfirmTicketButton, StationTicketsDialog } from './station-tickets-dialog.tsx';

const lookAgain = () => announce('kavru:print-jobs');

/** Whatever keeps a ticket from reaching the kitchen, with what can be done about it. */
export function KitchenAttentionBanner() {
  const { kitchenAttention = [], kitchenScreens, stationLabels } = usePrintJobs();
  const groups = printerTroubleGroups(kitchenAttention, stationLabels);
  const troubled = groups.length > 0;
  const printer = useApiData(async () => (troubled ? tillApi.printer() : undefined), [troubled]);
  const canReroute = printer.data?.configured === true;
  const [openStation, setOpenStation] = useState<string | null>(null);
  const { running, run } = useToastedActions();
  const runner: Runner = { running, run: (name, work) => run(name, work).then(lookAgain) };

  return (
    <>
      {kitchenScreenAlerts(kitchenScreens, kitchenAttention, stationLabels).map((alert) => (
        <KitchenAlertRow key={alert.key} alert={alert} runner={runner} />
      ))}
      {groups.map((group) => (
        <TroubleRow
          key={group.station}
          group={group}
          canReroute={canReroute}
          runner={runner}
          onOpen={() => setOpenStation(group.station)}
        />
      ))}
      {openStation && (
        <StationTicketsDialog
          label={stationLabelFrom(openStation, stationLabels)}
          tickets={groups.find((group) => group.station === openStation)?.tickets ?? []}
          canReroute={canReroute}
          runner={runner}
          onClose={() => setOpenStation(null)}
        />
      )}
    </>
  );
}

function TroubleRow({
  group: { station, text, tickets },
  canReroute,
  runner,
  onOpen,
}: {
  group: PrinterTrouble;
  canReroute: boolean;
  runner: Runner;
  onOpen: () => void;
}) {
  const toast = useToast();

  async function retryInTurn(): Promise<void> {
    for (const { ticketId } of tickets) await cafeApi.retryTicket(ticketId);
  }

  async function reroute(): Promise<void> {
    const { rerouted } = await cafeApi.rerouteStation(station);
    toast(translate("{n} ticket(s) envoyé(s) à l'imprimante de la caisse", { n: rerouted.length }));
  }

  return (
    <NoticeRow tone="bad" text={text}>
      <ActionButton runner={runner} name={`retry:${station}`} work={retryInTurn}>
        {translate('Réessayer tout')}
      </ActionButton>
      {canReroute && (
        <ActionButton runner={runner} name={`reroute:${station}`} work={reroute}>
          {translate('Imprimer à la caisse')}
        </ActionButton>
      )}
      <Button onClick={onOpen}>{translate('Voir les tickets')}</Button>
    </NoticeRow>
  );
}

function KitchenAlertRow({
  alert: { tone, text, ticketId, latestTicketId, screenId },
  runner,
}: {
  alert: ScreenAlert;
  runner: Runner;
}) {
  return (
    <NoticeRow tone={tone} text={text}>
      {ticketId && (
        <ConfirmTicketButton ticketId={ticketId} runner={runner}>
          {translate('Déjà reçu')}
        </ConfirmTicketButton>
      )}
      {latestTicketId && <ConfirmAllButton latest={latestTicketId} runner={runner} />}
      {screenId && <RevokeButton screenId={screenId} disabled={runner.running !== null} />}
    </NoticeRow>
  );
}

function RevokeButton({ screenId, disabled }: { screenId: string; disabled: boolean }) {
  const { me } = useSession();
  const toast = useToast();
  const [asking, setAsking] = useState(false);
  if (!sessionHas(me, 'screens.manage')) {
    const advice = translate(
      'Prévenez un responsable : il peut révoquer cet écran depuis Reçus et impression › Écran cuisine.',
    );
    return <Button onClick={() => toast(advice)}>{translate('Prévenir un responsable')}</Button>;
  }
  return (
    <>
      <Button variant="danger" disabled={disabled} onClick={() => setAsking(true)}>
        {translate('Révoquer')}
      </Button>
      {asking && (
        <ConfirmDialog
          danger
          title={translate("Révoquer l'écran ?")}
          action={translate('Révoquer')}
          success={translate('Écran révoqué')}
          onConfirm={() => kitchenScreensApi.revoke(screenId).finally(lookAgain)}
          onClose={() => setAsking(false)}
        >
          {translate(
            "L'écran ne pourra plus rien afficher ni marquer : associez-le de nouveau pour le réutiliser.",
          )}
        </ConfirmDialog>
      )}
    </>
  );
}
