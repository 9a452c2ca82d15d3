import { type ReactNode, useState } from 'react';
import { documentsApi } from '../api/calls/documents-api.ts';
import type { DocumentAnswer } from '../api/records/documents.ts';
import { useActions } from '../ui/sending/use-actions.ts';
import { DocumentDialog } from './document-dialog.tsx';

export interface OpenedDocument {
  documentId: string | undefined;
  open: (documentId: string) => void;
  /** For a document that is at hand already. */
  show: (answer: DocumentAnswer) => void;
  /** Why the last one could not be opened. */
  refusal: string | null;
  dialog: ReactNode;
}

/** The dialog of whichever document of a list is touched. */
export function useOpenedDocument(onChanged: () => void): OpenedDocument {
  const [answer, show] = useState<DocumentAnswer>();
  const { refusal, run } = useActions();
  const documentId = answer?.document.documentId;

  function close(): void {
    show(undefined);
    // A change whose answer got lost may have been made.
    onChanged();
  }

  return {
    documentId,
    open: (id) => run('open', async () => show(await documentsApi.get(id))),
    show,
    refusal,
    dialog: answer && (
      <DocumentDialog key={documentId} answer={answer} onClose={close} onChanged={onChanged} />
    ),
  };
}
