import { useId, useState } from 'react';
import { lotsApi } from '../api/calls/lots-api.ts';
import type { Lot } from '../api/records/stock.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { formatLotDate } from '../format/dates.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Modal } from '../ui/dialogs/dialogs.tsx';
import { Field, Input } from '../ui/forms/fields.tsx';
import { FormFooter } from '../ui/forms/form-footer.tsx';
import { SubsectionTitle } from '../ui/headers.tsx';
import { useLongList } from '../ui/lists/long-list.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { InputProblem } from '../ui/sending/input-problem.ts';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { LotStatusBadge } from './entries/lot-fields.tsx';
import { Quantity } from './stock-cells.tsx';

export function ProductLotsSection({
  lots,
  error,
  unit,
  onChanged,
}: {
  lots: readonly Lot[] | undefined;
  error: unknown;
  /** The word after each quantity. */
  unit: string;
  onChanged: () => void;
}) {
  const [recalling, setRecalling] = useState<Lot>();
  return (
    <section>
      <SubsectionTitle>{translate('Lots')}</SubsectionTitle>
      {error !== undefined || !lots ? (
        <LoadState data={lots} error={error} />
      ) : lots.length === 0 ? (
        <p className="text-ink-soft text-sm">{translate('Aucun lot reçu pour ce produit.')}</p>
      ) : (
        <Lots lots={lots} unit={unit} onRecall={setRecalling} />
      )}
      {recalling && (
        <RecallLotDialog
          lot={recalling}
          onClose={() => setRecalling(undefined)}
          onDone={() => {
            setRecalling(undefined);
            onChanged();
          }}
        />
      )}
    </section>
  );
}

function Lots({
  lots,
  unit,
  onRecall,
}: {
  lots: readonly Lot[];
  unit: string;
  onRecall: (lot: Lot) => void;
}) {
  const mayRecall = sessionHas(useSession().me, 'stock.recall');
  const { shown, more } = useLongList(lots);
  return (
    <>
      <Table className="[&_:is(td,th)]:px-1.5!">
        <thead>
          <tr>
            <TableHeaderCell>{translate('Lot')}</TableHeaderCell>
            <TableHeaderCell secondary>{translate('Péremption')}</TableHeaderCell>
            <TableHeaderCell right>{translate('En stock')}</TableHeaderCell>
            <TableHeaderCell secondary>{translate('État')}</TableHeaderCell>
            {mayRecall && <TableHeaderCell aria-label={translate('Actions')} />}
          </tr>
        </thead>
        <tbody>
          {shown.map((lot) => (
            <TableRow key={lot.lotId}>
              {/* A lot number that was broken anywhere could not be compared with the box. */}
              <TableCell className="min-w-26">
                <LeftToRight className="wrap-anywhere font-semibold">{lot.lotNumber}</LeftToRight>
                <div className="grid justify-items-start gap-1 text-xs sm:hidden">
                  {formatLotDate(lot.expiryDate)}
                  <LotStatusBadge status={lot.status} />
                </div>
              </TableCell>
              <TableCell secondary mono>
                {formatLotDate(lot.expiryDate)}
              </TableCell>
              <TableCell right>
                <Quantity value={lot.onHand} /> {unit}
              </TableCell>
              <TableCell secondary className="*:whitespace-normal!">
                <LotStatusBadge status={lot.status} />
              </TableCell>
              {mayRecall && (
                <TableCell right>
                  {lot.recalledAt ? (
                    <bdi className="wrap-anywhere text-ink-soft text-xs">{lot.recallReason}</bdi>
                  ) : (
                    <Button size="sm" variant="danger" onClick={() => onRecall(lot)}>
                      {translate('Rappeler')}
                    </Button>
                  )}
                </TableCell>
              )}
            </TableRow>
          ))}
        </tbody>
      </Table>
      {more}
    </>
  );
}

function RecallLotDialog({ lot, onClose, onDone }: { lot: Lot; onClose: () => void; onDone: () => void }) {
  const formId = useId();
  const [reason, setReason] = useState('');
  const form = useSubmit(
    async () => {
      if (reason.trim() === '') throw new InputProblem(translate('Indiquez le motif du rappel.'));
      await lotsApi.recall(lot.lotId, reason.trim());
    },
    { success: translate('Lot {lot} rappelé : il ne peut plus être vendu.', { lot: lot.lotNumber }), onDone },
  );
  return (
    <Modal
      title={translate('Rappeler le lot {lot}', { lot: lot.lotNumber })}
      onClose={form.busy ? undefined : onClose}
      footer={
        <FormFooter
          {...form}
          form={formId}
          variant="danger"
          action={translate('Rappeler le lot')}
          onCancel={onClose}
        />
      }
    >
      <form id={formId} className="grid gap-4" onSubmit={form.submit}>
        <p>
          {translate(
            'Le stock restant de ce lot sera bloqué à la vente. Les ventes déjà faites restent consultables pour prévenir les clients.',
          )}
        </p>
        <Field label={translate('Motif du rappel')}>
          <Input
            dir="auto"
            placeholder={translate('Rappel fournisseur, ONSSA…')}
            value={reason}
            onChange={({ target }) => setReason(target.value)}
          />
        </Field>
      </form>
    </Modal>
  );
}
