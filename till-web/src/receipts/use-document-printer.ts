import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { PrintAnswer } from '../api/records/device.ts';
import { announce } from '../base/window-events.ts';
import { translate } from '../language/translate.ts';
import { errorMessage } from '../refusals/error-text.ts';
import { type PaperRef, printPaper } from '../ui/print-area.ts';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { useToast } from '../ui/toasts.tsx';

/** Prints a posted document: on the receipt printer where there is one, else from the browser. */
export function useDocumentPrinter({
  paper,
  send,
  printed,
  waiting,
}: {
  /** The document on the screen. */
  paper: PaperRef;
  send: () => Promise<PrintAnswer>;
  /** The words once it is on paper. */
  printed: string;
  /** The words while the printer does not answer. */
  waiting: string;
}) {
  const toast = useToast();
  const { data: printer } = useApiData(() => tillApi.printer());
  const { busy, submit } = useSubmit(
    async () => {
      // Pressed before the till has said whether it has a printer.
      if (!printer && !(await hasPrinter())) return printPaper(paper);
      const answer = await send();
      if (answer.printed) toast(printed);
      else toast(waiting, 'bad');
      announce('kavru:print-jobs');
    },
    {
      onRefused(error) {
        toast(`${errorMessage(error)} ${translate("Utilisez l'impression du navigateur.")}`, 'bad');
        return null;
      },
    },
  );
  return {
    paperWidth: printer?.paperWidth,
    busy,
    print: () => (printer && !printer.configured ? printPaper(paper) : submit()),
  };
}

/** The browser can still print while the till does not answer. */
function hasPrinter(): Promise<boolean> {
  return tillApi.printer().then(
    ({ configured }) => configured,
    () => false,
  );
}
