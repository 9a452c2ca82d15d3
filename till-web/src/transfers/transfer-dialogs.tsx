import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { TransfersOverview } from '../api/calls/transfers-api.ts';
import { TransferRequestDetail } from './request-detail.tsx';
import { RequestStockDrawer } from './request-stock.tsx';
import { TransferDetail } from './transfer-detail.tsx';
import type { DraftOrigin } from './transfer-draft.ts';
import { TransferEditor } from './transfer-editor.tsx';

export type OpenDialog =
  ({ kind: 'editor' } & DraftOrigin) | { kind: 'new request' } | { kind: 'transfer' | 'request'; id: string };

/** The one drawer that is open over the page, and which one follows it. */
export function TransferDialogs({
  overview,
  open,
  onOpen,
  onChanged,
}: {
  overview: TransfersOverview;
  open: OpenDialog | undefined;
  onOpen: (next: OpenDialog | undefined) => void;
  onChanged: () => void;
}) {
  // With the archived products, whose goods may still arrive; read anew for each drawer, which shows what is in stock.
  const products = useApiData(() => tillApi.catalogue(true), [open?.kind]).data?.products ?? [];
  const { destinations } = overview;
  const onClose = () => onOpen(undefined);
  // Also after a form that was given up: a draft stays when its sending fails.
  function leaveForm(kind: 'transfer' | 'request', id: string | undefined): void {
    onOpen(id === undefined ? undefined : { kind, id });
    onChanged();
  }

  switch (open?.kind) {
    case 'editor':
      return (
        <TransferEditor
          {...{ overview, products }}
          origin={open}
          onClose={() => leaveForm('transfer', open.draft?.transferId)}
          onSaved={(id) => leaveForm('transfer', id)}
        />
      );
    case 'transfer':
      return (
        <TransferDetail
          key={open.id}
          transferId={open.id}
          {...{ destinations, products, onClose, onChanged }}
          onEdit={(draft) => onOpen({ kind: 'editor', draft })}
        />
      );
    case 'new request':
      return (
        <RequestStockDrawer
          {...{ overview, products }}
          onClose={() => leaveForm('request', undefined)}
          onCreated={(id) => leaveForm('request', id)}
        />
      );
    case 'request':
      return (
        <TransferRequestDetail
          key={open.id}
          requestId={open.id}
          {...{ destinations, onClose, onChanged }}
          onPrepare={(request) => onOpen({ kind: 'editor', request })}
          onOpenTransfer={(id) => onOpen({ kind: 'transfer', id })}
        />
      );
    default:
      return null;
  }
}
