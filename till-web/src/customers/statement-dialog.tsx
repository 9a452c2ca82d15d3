/*
 * Shows a customer's account for a chosen period and sends it to paper by two routes: the browser
 * prints the sheet drawn here, while the till prints a ticket of its own. The customer and the two
 * dates drive both the read of the statement and the ticket request, so the two papers cover the
 * same period. The chosen format reaches only the sheet and its browser print. Both print buttons
 * wait for an answer that is complete, without error and not being reloaded.
 */
import { IconReceipt } from '@tabler/icons-react';
import { useRef, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import { lastMonths } from '../api/periods.ts';
import { useSession } from '../api/session.ts';
import { announce } from '../base/window-events.ts';
import { translate } from '../language/translate.ts';
import { errorMessage } from '../refusals/error-text.ts';
import { Button } from '../ui/buttons/button.tsx';
import { PrintButton } from '../ui/buttons/print-button.tsx';
import { Modal } from '../ui/dialogs/dialogs.tsx';
import { ChoiceButtons } from '../ui/forms/choice-buttons.tsx';
import { DateField } from '../ui/forms/date-field.tsx';
import { Field } from '../ui/forms/fields.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { useToast } from '../ui/toasts.tsx';
import { type StatementPaper, StatementSheet } from './statement-sheet.tsx';

/** A customer's account over a period, to be handed over on paper. */
export function StatementDialog({ customerId, onClose }: { customerId: string; onClose: () => void }) {
  const { businessDate } = useSession().me;
  // The period starts and ends by the till's business date, not by the computer's clock. These are
  // starting values only: a later change of the business date does not move a period already on
  // the screen.
  const [from, setFrom] = useState(lastMonths(businessDate).from);
  const [to, setTo] = useState(businessDate);
  const [paper, setPaper] = useState<StatementPaper>('a4');
  // A change of customer or of either date reads the statement again. The paper format is left out
  // of the list because it alters only the layout.
  const { data, error, loading } = useApiData(
    () => tillApi.statement(customerId, from, to),
    [customerId, from, to],
  );
  // The statement of the period before must not be printed for this one.
  const ready = data !== undefined && error === undefined && !loading;
  const ticket = useStatementTicket(customerId, from, to);
  // Shared between the sheet, which fills it, and the print button, which prints from it. It is
  // empty while the load state stands in the sheet's place, and the button is disabled then.
  const sheet = useRef<HTMLElement>(null);

  // A cleared date field is ignored, so the last valid date stays and no request goes out without
  // one. Each field also limits the other, to keep the start from passing the end.
  return (
    <Modal
      title={translate('Relevé de compte')}
      width={880}
      height={760}
      onClose={onClose}
      footer={
        <>
          <Button size="touch" disabled={!ready} loading={ticket.busy} onClick={ticket.submit}>
            <IconReceipt aria-hidden size={20} />
            {translate('Imprimante ticket')}
          </Button>
          <PrintButton paper={sheet} size="touch" variant="primary" disabled={!ready}>
            {translate('Imprimer le relevé')}
          </PrintButton>
        </>
      }
    >
      <div data-filters className="mb-3 grid grid-cols-2 items-end gap-3 sm:grid-cols-[11rem_11rem_1fr]">
        <Field label={translate('Du')}>
          <DateField value={from} max={to} onChange={(date) => date && setFrom(date)} />
        </Field>
        <Field label={translate('Au')}>
          <DateField value={to} min={from} onChange={(date) => date && setTo(date)} />
        </Field>
        <ChoiceButtons
          label={translate('Format')}
          className="max-sm:col-span-full sm:justify-self-end"
          choices={[
            { value: 'a4', label: 'A4' },
            { value: '80', label: translate('Ticket 80 mm') },
          ]}
          value={paper}
          onChange={setPaper}
        />
      </div>
      {error !== undefined || !data ? (
        <LoadState data={data} error={error} />
      ) : (
        <div className="rounded-panel border border-line bg-counter p-1.5 sm:p-3">
          <StatementSheet ref={sheet} statement={data.statement} store={data.store} paper={paper} />
        </div>
      )}
    </Modal>
  );
}

/** The till lays the ticket out for its own printer, whichever format is on the screen. */
function useStatementTicket(customerId: string, from: string, to: string) {
  const toast = useToast();
  return useSubmit(
    async () => {
      const { printed } = await tillApi.printStatement(customerId, from, to);
      // An unreachable printer is not a refusal: the request succeeds with `printed` false and the
      // ticket waits in the queue. Only the words and tone of the toast differ.
      if (printed) toast(translate('Relevé imprimé'));
      else
        toast(
          translate("Imprimante injoignable : le relevé est en attente et sortira dès qu'elle répond."),
          'bad',
        );
      // Sent for printed and waiting tickets alike. A refused request throws before this point and
      // announces nothing.
      announce('kavru:print-jobs');
    },
    {
      onRefused(error) {
        toast(errorMessage(error), 'bad');
        // The toast is the only place where the refusal shows. The dialog reads just `busy` and
        // `submit` from this hook, so a text returned here would appear nowhere.
        return null;
      },
    },
  );
}
