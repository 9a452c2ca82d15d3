/*
 * Shows the till's cash session. With no open shift in the session it offers the form for the
 * opening float; with one it shows the shift's figures, the cash movements and the way to close
 * it. Since the session decides which half appears, opening and closing both end by awaiting
 * `refresh`. The answer to a closure is kept in the page's own state, because the refreshed
 * session is about the next shift, not the one just closed. Rights read from the session choose
 * the texts, disable the movement buttons and hold back the request for tips.
 */
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { CashMovementKind, Shift } from '../api/records/shift.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { formatShortDateTime } from '../format/dates.ts';
import { leftToRight, translate } from '../language/translate.ts';
import { bringIntoView } from '../ui/bring-into-view.ts';
import { Button } from '../ui/buttons/button.tsx';
import { RowButton } from '../ui/buttons/row-button.tsx';
import { Card, PageHeader, SectionHeader, SubsectionTitle } from '../ui/headers.tsx';
import { Alert, Badge } from '../ui/notices.tsx';
import { Figure, Figures } from '../ui/values/figures.tsx';
import { Money } from '../ui/values/money.tsx';
import { CASH_MOVEMENT_KINDS, CashMovementDialog } from './cash-movement-dialog.tsx';
import { type ClosedShift, CloseShiftDialogs } from './close-dialogs.tsx';
import { ClosedShiftSummary, ShiftTipsSection } from './closed-shift.tsx';
import { OpeningFloatForm } from './opening-float-form.tsx';

/** The drawer's day: its float in the morning, what moves besides sales, the count in the evening. */
export default function ShiftPage() {
  const { me, refresh } = useSession();
  // All three come from the session, so the page sends no request of its own to learn whether a
  // shift is open. What it shows changes when the session is refreshed.
  const { shift, businessDate, locale } = me;
  // The closure made on this page, with its tips where the answer has them; null before that and
  // again once the next shift is opened. It is component state, so leaving the page drops the
  // summary.
  const [closed, setClosed] = useState<ClosedShift | null>(null);

  return (
    <>
      <PageHeader
        title={translate('Session de caisse')}
        sub={[
          translate("Ouverture avec fond de caisse, mouvements d'espèces et clôture à l'aveugle."),
          translate('Journée du {date}, fuseau {zone} (UTC{offset})', {
            date: leftToRight(businessDate),
            zone: locale.timeZone,
            offset: locale.utcOffset,
          }),
        ].join(' · ')}
      />
      <div className="grid gap-4">
        {locale.pendingTimeZone && (
          <Alert tone="warn">
            {translate(
              "Nouveau fuseau horaire reçu pour ce magasin : {zone}. Il s'appliquera à la clôture de cette session ; les ventes déjà enregistrées gardent leur date et leur heure.",
              { zone: locale.pendingTimeZone },
            )}
          </Alert>
        )}
        {closed && (
          <div ref={bringIntoView} className="scroll-mt-4">
            <ClosedShiftSummary shift={closed.shift} />
          </div>
        )}
        {closed?.tips && (
          <Card>
            <ShiftTipsSection tips={closed.tips} />
          </Card>
        )}
        {shift ? (
          <OpenShift
            key={shift.shiftId}
            shift={shift}
            onClosed={async (answer) => {
              // Stored before the refresh, so the summary is on the page by the time the session
              // reports no open shift, and it stays there even if the refresh fails.
              setClosed(answer);
              await refresh();
            }}
          />
        ) : (
          <Card className="max-w-md">
            <OpeningFloatForm
              success={translate('Caisse ouverte')}
              onOpened={async () => {
                // The summary belongs to the shift before. It is cleared ahead of the refresh so
                // that it does not stand above the new shift's figures.
                setClosed(null);
                await refresh();
              }}
            >
              <SectionHeader
                title={translate('Ouvrir la caisse')}
                sub={translate('Saisissez le fond de caisse présent dans le tiroir.')}
              />
            </OpeningFloatForm>
          </Card>
        )}
      </div>
    </>
  );
}

/**
 * Keyed by the shift's id in ShiftPage, so another shift mounts a new instance and `closing`
 * starts at false again. The answer of the closing dialogs goes straight to the page through
 * `onClosed`.
 */
function OpenShift({ shift, onClosed }: { shift: Shift; onClosed: (closed: ClosedShift) => Promise<void> }) {
  const { me } = useSession();
  // The dialogs are mounted only while this is true, so a count that was given up leaves no
  // component state behind for the next attempt.
  const [closing, setClosing] = useState(false);
  // Only told beforehand: the engine decides, and the right may have been given since this person signed in.
  const mayClose = shift.openedByStaffId === me.staff.staffId || sessionHas(me, 'shift.close_any');
  // `mayClose` chooses the paragraph and nothing else: the button stays enabled either way.
  // Someone who did not open the shift and lacks 'shift.close_any' reads the second text but can
  // still press it, and gets the engine's answer.
  return (
    <div className="grid items-start gap-4 lg:grid-cols-2">
      <Card>
        <SectionHeader
          title={translate('Caisse ouverte')}
          action={
            <Badge tone="ok" dot>
              {translate('En cours')}
            </Badge>
          }
        />
        <div className="grid gap-5">
          <Figures>
            <Figure label={translate('Ouverte le')}>{formatShortDateTime(shift.openedAt)}</Figure>
            <Figure label={translate('Fond de caisse')}>
              <Money value={shift.openingFloat} />
            </Figure>
          </Figures>
          <CashMovements />
          <TipsSoFar shiftId={shift.shiftId} />
        </div>
      </Card>
      <Card>
        <SectionHeader title={translate('Clôturer la caisse')} />
        <p className="mb-4 text-ink-soft">
          {mayClose
            ? translate(
                "Comptez les espèces du tiroir et saisissez le total. Le montant attendu n'est affiché qu'après votre comptage, pour un écart honnête.",
              )
            : translate('Seule la personne qui a ouvert la caisse, ou un gérant, peut la clôturer.')}
        </p>
        <Button variant="primary" size="xl" className="w-full" onClick={() => setClosing(true)}>
          {translate('Compter et clôturer')}
        </Button>
      </Card>
      {closing && <CloseShiftDialogs onClose={() => setClosing(false)} onClosed={onClosed} />}
    </div>
  );
}

/**
 * One row for each entry of CASH_MOVEMENT_KINDS, and one dialog shared by them all. Without the
 * right the rows are disabled rather than hidden, and the line above them says who may use them.
 */
function CashMovements() {
  const { me } = useSession();
  const allowed = sessionHas(me, 'cash.movement');
  // Doubles as the dialog's open flag: null means closed, a kind means open for that kind.
  // Changing kinds takes a close and a new choice.
  const [kind, setKind] = useState<CashMovementKind | null>(null);
  return (
    <section>
      <SubsectionTitle>{translate("Mouvements d'espèces")}</SubsectionTitle>
      <p className="mb-3 text-ink-soft text-sm">
        {allowed
          ? translate("Chaque mouvement est tracé dans le journal d'audit.")
          : translate('Réservé au gérant ou au propriétaire.')}
      </p>
      <div className="grid gap-2">
        {CASH_MOVEMENT_KINDS.map((one) => (
          <RowButton
            key={one.kind}
            name={translate(one.label)}
            sub={translate(one.hint)}
            disabled={!allowed}
            onClick={() => setKind(one.kind)}
          />
        ))}
      </div>
      {kind && <CashMovementDialog kind={kind} onClose={() => setKind(null)} />}
    </section>
  );
}

/** Cash tips lie in the drawer: who may not know its contents must not read them either, nor ask for them. */
function TipsSoFar({ shiftId }: { shiftId: string }) {
  const { me } = useSession();
  const allowed = sessionHas(me, 'shift.expected');
  // Without the right the loader resolves to undefined and sends nothing. The call itself takes no
  // id: `shiftId` is listed so that another shift is read afresh, and `allowed` so that a right
  // gained later triggers the reading.
  const { data } = useApiData(async () => (allowed ? tillApi.shift() : undefined), [shiftId, allowed]);
  // Nothing is shown while there is no answer, without the right, or when the answer carries no
  // tips; the three cases look the same on the page.
  return data?.tips ? <ShiftTipsSection tips={data.tips} /> : null;
}
