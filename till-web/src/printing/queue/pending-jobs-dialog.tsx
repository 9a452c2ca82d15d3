/*
 * Lists the print jobs that are still waiting or have failed, and lets the user retry or cancel
 * each one. The jobs come from the caller, and the dialog changes nothing in them itself: each
 * action sends a request and then has the caller load the list again. A row knows only its job and
 * the two callbacks. Which service receives a retry depends on the kind of document.
 */
import { IconRefresh, IconX } from '@tabler/icons-react';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import { tillApi } from '../../api/calls/till-api.ts';
import type { PrintJob } from '../../api/records/device.ts';
import { formatShortDateTime } from '../../format/dates.ts';
import { inOneLine } from '../../format/in-one-line.ts';
import { stationLabelFrom } from '../../kitchen-ticket/kitchen-labels.ts';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { Alert, Badge, EmptyState } from '../../ui/notices.tsx';
import { useActions } from '../../ui/sending/use-actions.ts';
import { type PrintJobs, printErrorText, printJobKindText } from './print-jobs.ts';

export function PendingJobsDialog({
  jobs,
  stationLabels,
  reload,
  onClose,
}: {
  jobs: readonly PrintJob[];
  stationLabels: PrintJobs['stationLabels'];
  reload: () => Promise<void>;
  onClose: () => void;
}) {
  const { running, refusal, run } = useActions();
  // The list is loaded again after a failure as well, since the job may have changed or gone in
  // the meantime. finally waits for that reload and then passes on the request's own error, so the
  // refusal still appears. The action runs under the job's id, which is how a row recognises that
  // it is the busy one.
  const act = (job: PrintJob, request: () => Promise<unknown>) =>
    run(job.jobId, () => request().finally(reload));

  return (
    <Modal title={translate('Impression en attente')} width={480} onClose={onClose}>
      <p className="text-ink-soft text-sm">
        {translate(
          "Les tickets sont réessayés automatiquement dès que l'imprimante répond. Les ventes sont enregistrées quoi qu'il arrive.",
        )}
      </p>
      {refusal && <Alert className="mt-3">{refusal}</Alert>}
      {jobs.length === 0 ? (
        <EmptyState title={translate('Tout est imprimé.')} />
      ) : (
        <ul className="mt-2 divide-y divide-line">
          {jobs.map((job) => (
            <JobRow
              key={job.jobId}
              job={job}
              stationLabels={stationLabels}
              busy={running === job.jobId}
              onRetry={() => act(job, () => retry(job))}
              onCancel={() => act(job, () => tillApi.cancelPrintJob(job.jobId))}
            />
          ))}
        </ul>
      )}
    </Modal>
  );
}

/** A kitchen ticket may meanwhile belong on another printer, which the café knows. */
function retry(job: PrintJob): Promise<unknown> {
  // The café is asked by the id of the ticket, the till by the id of the print job; the two ids
  // are not interchangeable.
  return isKitchenTicket(job) ? cafeApi.retryTicket(job.documentId) : tillApi.retryPrintJob(job.jobId);
}

/**
 * Decides both where a retry goes and whether the row names a station, so the two can't disagree.
 */
function isKitchenTicket(job: PrintJob): boolean {
  return job.documentKind === 'kitchen_ticket';
}

function JobRow({
  job,
  stationLabels,
  busy,
  onRetry,
  onCancel,
}: {
  job: PrintJob;
  stationLabels: PrintJobs['stationLabels'];
  /** Pressed twice, a ticket could print twice. */
  busy: boolean;
  onRetry: () => void;
  /**
   * Offered only while the job is not in a kitchen alert; a retry is possible either way.
   */
  onCancel: () => void;
}) {
  // The station that the ticket was meant for wins over the printer it was sent to. With
  // fallbackOf "bar" and destination "receipt" the row names the bar; without a fallback,
  // "receipt" gives null and no station is shown, while any other destination is itself the
  // station.
  const station = job.fallbackOf ?? (job.destination === 'receipt' ? null : job.destination);
  // The last error may be missing for a job that has not failed yet; the three parts are joined
  // into one line below.
  const details = [
    formatShortDateTime(job.createdAt),
    translate('{n} essai(s)', { n: job.attempts }),
    printErrorText(job.lastError),
  ];
  return (
    <li className="flex flex-wrap items-center justify-end gap-2 py-3">
      <div className="w-full">
        <p className="flex flex-wrap items-center gap-x-2 gap-y-1 font-semibold">
          {printJobKindText(job.documentKind)}
          {isKitchenTicket(job) && station && (
            <span className="font-normal text-sm">{stationLabelFrom(station, stationLabels)}</span>
          )}
          {job.copy === 'duplicate' && <Badge>{translate('Duplicata')}</Badge>}
          {job.status === 'failed' ? (
            <Badge tone="bad">{translate('Échec')}</Badge>
          ) : (
            <Badge tone="warn">{translate('En attente')}</Badge>
          )}
        </p>
        <p className="text-ink-soft text-sm">{inOneLine(details)}</p>
      </div>
      <Button size="touch" className="px-3" loading={busy} onClick={onRetry}>
        {!busy && <IconRefresh aria-hidden size={18} />}
        {translate('Réessayer')}
      </Button>
      {!job.inKitchenAlert && (
        <Button
          size="touch"
          variant="ghost"
          className="px-0"
          disabled={busy}
          aria-label={translate("Annuler l'impression")}
          onClick={onCancel}
        >
          <IconX aria-hidden size={20} />
        </Button>
      )}
    </li>
  );
}
