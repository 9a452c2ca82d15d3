import { PARKED_LABEL_MAX } from '@kavru/domain/input-limits';
import { IconTrash } from '@tabler/icons-react';
import { useState } from 'react';
import type { ParkedBasket } from '../../api/records/sales.ts';
import { formatTime } from '../../format/dates.ts';
import { inOneLine } from '../../format/in-one-line.ts';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { ActionForm } from '../../ui/forms/action-form.tsx';
import { Field, Input } from '../../ui/forms/fields.tsx';
import { Alert, Badge, EmptyState } from '../../ui/notices.tsx';
import { useActions } from '../../ui/sending/use-actions.ts';
import { useSubmit } from '../../ui/sending/use-submit.ts';
import { Money } from '../../ui/values/money.tsx';

/** Sets the ticket aside, under a name if the cashier gives one. */
export function ParkBasketDialog({
  name,
  onClose,
  onPark,
}: {
  /** What the ticket is called already. */
  name: string;
  onClose: () => void;
  onPark: (label: string) => Promise<void>;
}) {
  const [label, setLabel] = useState(name);
  const parking = useSubmit(() => onPark(label));

  return (
    <Modal title={translate('Mettre en attente')} width={400} onClose={parking.busy ? undefined : onClose}>
      <ActionForm action={translate('Mettre en attente')} {...parking}>
        <p className="text-ink-soft">
          {translate(
            'Le ticket est mis de côté sur cette caisse, sans vente ni mouvement de stock. Reprenez-le quand le client revient.',
          )}
        </p>
        <Field label={translate('Nom ou repère (facultatif)')}>
          <Input
            autoFocus
            dir="auto"
            autoComplete="off"
            maxLength={PARKED_LABEL_MAX}
            placeholder={translate('Mme Alaoui, livraison…')}
            value={label}
            onChange={(event) => setLabel(event.target.value)}
          />
        </Field>
      </ActionForm>
    </Modal>
  );
}

/** The tickets that were set aside on this till. */
export function ParkedBasketsDialog({
  drafts,
  ticketBusy,
  onClose,
  onResume,
  onCancel,
}: {
  drafts: readonly ParkedBasket[];
  /** The ticket has lines, which a resumed basket would replace. */
  ticketBusy: boolean;
  onClose: () => void;
  onResume: (draft: ParkedBasket) => Promise<void>;
  onCancel: (draft: ParkedBasket) => Promise<void>;
}) {
  const { running, refusal, run } = useActions<`${'resume' | 'cancel'} ${string}`>();

  return (
    // Closed meanwhile, it could be opened again, and the same basket come onto the ticket twice.
    <Modal title={translate('Paniers en attente')} width={480} onClose={running ? undefined : onClose}>
      <div className="space-y-3">
        {ticketBusy && (
          <Alert tone="warn">
            {translate("Videz ou mettez en attente le ticket en cours avant d'en reprendre un autre.")}
          </Alert>
        )}
        {refusal && <Alert>{refusal}</Alert>}
        {drafts.length === 0 && <EmptyState title={translate('Aucun panier en attente')} />}
        <ul>
          {drafts.map((draft) => (
            <li
              key={draft.draftId}
              className="flex flex-wrap items-center gap-x-3 gap-y-2 border-line border-b py-3 last:border-b-0"
            >
              <DraftSummary draft={draft} />
              <span className="ms-auto flex gap-2">
                <Button
                  size="touch"
                  disabled={ticketBusy || running !== null}
                  loading={running === `resume ${draft.draftId}`}
                  onClick={() => run(`resume ${draft.draftId}`, () => onResume(draft))}
                >
                  {translate('Reprendre')}
                </Button>
                <Button
                  size="touch"
                  variant="ghost"
                  className="px-0 text-bad"
                  aria-label={translate('Annuler ce panier')}
                  disabled={running !== null}
                  onClick={() => run(`cancel ${draft.draftId}`, () => onCancel(draft))}
                >
                  <IconTrash aria-hidden size={20} />
                </Button>
              </span>
            </li>
          ))}
        </ul>
      </div>
    </Modal>
  );
}

function DraftSummary({ draft }: { draft: ParkedBasket }) {
  const { label, stale, status, lineCount, updatedAt, createdByName, totalSnapshot } = draft;
  const details = [translate('{n} article(s)', { n: lineCount }), formatTime(updatedAt), createdByName];
  return (
    <div className="flex min-w-0 grow basis-52 items-baseline gap-3">
      <div className="min-w-0 grow">
        <p className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <strong className="min-w-0 break-words" dir="auto">
            {label || translate('Sans nom')}
          </strong>
          {stale && <Badge tone="warn">{translate('plus de 24 h')}</Badge>}
          {status === 'open' && <Badge>{translate('en cours')}</Badge>}
        </p>
        <p className="text-ink-soft text-sm">{inOneLine(details)}</p>
      </div>
      {totalSnapshot && <Money value={totalSnapshot} currency={false} className="font-semibold" />}
    </div>
  );
}
