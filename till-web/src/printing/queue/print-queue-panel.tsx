import { IconPrinter } from '@tabler/icons-react';
import { useState } from 'react';
import type { PrintJob } from '../../api/records/device.ts';
import { translate } from '../../language/translate.ts';
import { lazyPart } from '../../ui/lazy-page.tsx';
import { usePrintJobs } from './print-jobs.ts';

const PendingJobsDialog = lazyPart(async () => (await import('./pending-jobs-dialog.tsx')).PendingJobsDialog);

const PENDING: ReadonlySet<PrintJob['status']> = new Set(['queued', 'printing', 'failed']);

/** A bar for as long as something has not printed yet, and behind it the list of what waits. */
export function PrintQueuePanel() {
  const { jobs, stationLabels, reload } = usePrintJobs();
  const [open, setOpen] = useState(false);
  const pending = jobs.filter((job) => PENDING.has(job.status));
  if (pending.length === 0 && !open) return null;
  return (
    <>
      <button
        type="button"
        onClick={() => setOpen(true)}
        className="mx-3 mt-2 flex min-h-11 items-center gap-2.5 rounded-key border-warn border-s-4 bg-warn-wash px-3 text-start text-warn"
      >
        <IconPrinter aria-hidden size={20} className="shrink-0" />
        <span className="min-w-0 grow font-semibold">
          {translate('Impression en attente ({n})', { n: pending.length })}
        </span>
        <span className="underline underline-offset-2">{translate('Voir')}</span>
      </button>
      {open && (
        <PendingJobsDialog
          jobs={pending}
          stationLabels={stationLabels}
          reload={reload}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  );
}
