import { IconClockPause, IconReceipt } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { groupComboLines } from '../../basket/combos.ts';
import type { TicketQuote } from '../../basket/use-quote.ts';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { EmptyState } from '../../ui/notices.tsx';
import { LineTag } from '../../ui/values/tags.tsx';
import type { CafeController } from '../cafe/cafe-controller.ts';
import { BasketLineRow } from './lines/basket-line-row.tsx';
import type { LineActions, LineRights } from './lines/line-controls.tsx';
import { OpenShiftForm } from './open-shift-form.tsx';
import type { Ticket } from './use-ticket.ts';

export interface TicketPanelProps {
  ticket: Ticket;
  quote: TicketQuote;
  cafe: CafeController;
  shiftOpen: boolean;
  onShiftOpened: () => Promise<void>;
  rights: LineRights;
  lineActions: LineActions;
  /** How many other tickets wait. */
  parkedCount: number;
  onShowParked: () => void;
  onPark: () => void;
  onClear: () => void;
  /** Total and payment. */
  totals: ReactNode;
}

/** The ticket: its lines scroll, its head and its total stay. */
export function TicketPanel(props: TicketPanelProps) {
  const { ticket, cafe, shiftOpen, onShiftOpened, totals } = props;
  const { basket } = ticket;
  // Below the articles it is as high without lines as with them: it would rise under the finger that adds the first.
  // An order that is being changed has one line more in its head.
  const height = cafe.editing && !cafe.table ? 'h-[62dvh]' : 'h-[55dvh]';
  return (
    <section
      aria-label={translate('Ticket')}
      className={`ticket flex min-h-0 shrink-0 flex-col overflow-y-auto border-line-strong border-t bg-paper lg:w-83 beside:h-full beside:border-s beside:border-t-0 max-lg:beside:w-80 min-[1280px]:w-100 ${height}`}
    >
      <TicketHead {...props} />
      {cafe.slots.order}
      {!shiftOpen && <OpenShiftForm onOpened={onShiftOpened} />}
      {shiftOpen && basket.length === 0 && <EmptyTicket />}
      {shiftOpen && basket.length > 0 && (
        <>
          <TicketLines {...props} />
          {totals}
        </>
      )}
    </section>
  );
}

function EmptyTicket() {
  const title = translate('Ticket vide');
  const hint = translate('Touchez un produit ou scannez un code-barres pour commencer.');
  return (
    <div className="grid min-h-0 grow place-content-center overflow-y-auto">
      <EmptyState icon={<IconReceipt size={30} stroke={1.5} />} title={title} sub={hint} />
    </div>
  );
}

function TicketHead(props: TicketPanelProps) {
  const { ticket, cafe, shiftOpen, parkedCount, onShowParked, onPark, onClear } = props;
  const filled = ticket.basket.length > 0;
  return (
    <header className="flex min-h-13 shrink-0 items-center gap-1 border-line border-b ps-3 pe-1 low:min-h-11">
      <div className="flex shrink-0 flex-col items-start">
        <h2 className="whitespace-nowrap font-bold text-lg leading-tight">
          {translate('Ticket')}{' '}
          <span className="numeric font-normal text-ink-soft">{filled && ticket.basket.length}</span>
        </h2>
        {ticket.draftId && <LineTag>{translate('repris')}</LineTag>}
      </div>
      {cafe.slots.ticketSize}
      <span className="ms-auto flex min-w-0 items-center">
        {parkedCount > 0 && !cafe.adding && (
          <Button
            variant="ghost"
            size="touch"
            className="gap-1 px-2 max-sm:px-1"
            title={translate('Paniers en attente ({n})', { n: parkedCount })}
            onClick={onShowParked}
          >
            <IconClockPause aria-hidden size={22} />
            <span className="sr-only">{translate('Paniers en attente ({n})', { n: parkedCount })}</span>
            <span aria-hidden className="numeric">
              {parkedCount}
            </span>
          </Button>
        )}
        {filled && shiftOpen && !cafe.editing && !cafe.adding && (
          <Button
            variant="ghost"
            size="touch"
            wrap
            className="min-w-0 shrink! px-1.5 text-sm leading-tight max-sm:px-1"
            onClick={onPark}
          >
            {translate('Mettre en attente')}
          </Button>
        )}
        {/* Also the way off a table that has no lines. */}
        {(filled || cafe.table) && (
          <Button
            variant="ghost"
            size="touch"
            className="ms-2 px-2 text-bad text-sm max-sm:ms-1"
            onClick={onClear}
          >
            {translate('Vider')}
          </Button>
        )}
      </span>
    </header>
  );
}

function TicketLines({ ticket, quote, cafe, rights, lineActions }: TicketPanelProps) {
  const { slots } = cafe;
  return (
    <ul className="min-h-20 grow overflow-y-auto overscroll-contain">
      {groupComboLines(ticket.basket).map((entry) => {
        if (entry.kind === 'combo') {
          return <li key={entry.instanceId}>{slots.combo?.(entry, quote.priced)}</li>;
        }
        const { line } = entry;
        const hasOptions =
          cafe.enabled &&
          line.product.unit === 'piece' &&
          !line.fromLabel &&
          cafe.groupsFor(line.product.productId).length > 0;
        return (
          <BasketLineRow
            key={line.key}
            line={line}
            priced={quote.priced(line)}
            pending={quote.error === null}
            priceGroupName={quote.quote?.priceGroup?.name}
            rights={rights}
            open={cafe.mayServeTable && ticket.openLine === line.key}
            latest={ticket.latest}
            actions={lineActions}
            openOptions={hasOptions ? () => cafe.openOptions(line) : undefined}
            options={slots.lineOptions?.(line)}
            course={slots.course?.(line)}
          />
        );
      })}
    </ul>
  );
}
