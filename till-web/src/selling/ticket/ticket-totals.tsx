import { IconDiscount, IconX } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import type { TicketQuote } from '../../basket/use-quote.ts';
import { formatDecimal } from '../../format/money.ts';
import { colon, translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { KeyHint } from '../../ui/key-cap.tsx';
import { Alert } from '../../ui/notices.tsx';
import { FigureRow } from '../../ui/values/figures.tsx';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { Money } from '../../ui/values/money.tsx';
import { discountText } from './lines/basket-line-row.tsx';
import { DiscountDialog } from './lines/line-dialogs.tsx';
import type { Ticket } from './use-ticket.ts';

export interface TicketTotalsProps {
  ticket: Ticket;
  quote: TicketQuote;
  /** Who the ticket is for, where that matters. */
  customerRow: ReactNode;
  /** What a café puts above the payment. */
  send: ReactNode;
  mayDiscount: boolean;
  /** Absent where no quote document can be made of this ticket. */
  onIssueQuote: (() => void) | undefined;
  payDisabled: boolean;
  payBusy: boolean;
  onPay: () => void;
}

/** What the ticket costs, always in sight, and the way to be paid. */
export function TicketTotals(props: TicketTotalsProps) {
  const { ticket, quote, customerRow, send, mayDiscount, onIssueQuote } = props;
  const [discounting, setDiscounting] = useState(false);
  const total = quote.quote?.total;

  return (
    <div className="sticky bottom-0 shrink-0 border-line-strong border-t-2 bg-paper px-3 pt-2 pb-3 low:pt-1 low:pb-2">
      {quote.error && (
        <Alert className="mb-2">
          <div className="flex items-center justify-between gap-2">
            {quote.error}
            <Button
              variant="ghost"
              size="touch"
              className="-my-1 px-2 text-bad text-sm"
              onClick={quote.retry}
            >
              {translate('Réessayer')}
            </Button>
          </div>
        </Alert>
      )}
      {customerRow}
      <Sums {...props} />
      <div className="flex flex-wrap items-baseline-last gap-x-3 py-1 low:py-0">
        {/* On two lines before the amount has to go below it. */}
        <span className="grow basis-[min-content] font-semibold leading-tight low:text-xs">
          {translate('Total TTC')}
        </span>
        <Money
          value={total}
          className={`ms-auto font-bold text-amount low:text-2xl ${quote.error ? 'opacity-50' : ''}`}
        />
      </div>
      {send}
      <div className="mt-1 flex gap-2">
        {mayDiscount && (
          <Button
            size="xl"
            className="w-14 px-0"
            aria-label={translate('Remise sur le ticket')}
            title={translate('Remise sur le ticket')}
            onClick={() => setDiscounting(true)}
          >
            <IconDiscount aria-hidden size={24} />
          </Button>
        )}
        {onIssueQuote && (
          <Button
            size="xl"
            className="px-3 text-base"
            title={translate('Établir un devis')}
            onClick={onIssueQuote}
          >
            {translate('Devis')}
          </Button>
        )}
        <Button
          variant="primary"
          size="xl"
          wrap
          className="min-w-0 shrink! grow flex-wrap content-center gap-y-0 px-3"
          disabled={props.payDisabled}
          loading={props.payBusy}
          onClick={props.onPay}
        >
          <span>{translate('Encaisser')}</span>
          <LeftToRight>{total && formatDecimal(total)}</LeftToRight>
          <KeyHint>F9</KeyHint>
        </Button>
      </div>
      {discounting && (
        <DiscountDialog
          title={translate('Remise sur le ticket')}
          initial={ticket.basketDiscount}
          onClose={() => setDiscounting(false)}
          onDone={(discount) => {
            ticket.setBasketDiscount(discount);
            setDiscounting(false);
          }}
        />
      )}
    </div>
  );
}

function Sums({ ticket, quote }: Pick<TicketTotalsProps, 'ticket' | 'quote'>) {
  const { basketDiscount } = ticket;
  const answer = quote.quote;
  const promotion = answer?.promotionBasket;
  const discountTotal = answer?.basketDiscountTotal;
  return (
    <dl className="flex flex-wrap justify-between gap-x-4 text-sm low:gap-x-2 low:text-xs">
      <Sum label={translate('Sous-total HT')} short>
        {formatDecimal(answer?.subtotal)}
      </Sum>
      <Sum label={translate('TVA')} short>
        {formatDecimal(answer?.taxTotal)}
      </Sum>
      {promotion && (
        <Sum label={`${translate('Promotion')}${colon()}${promotion.name}`}>
          −{formatDecimal(promotion.total)}
        </Sum>
      )}
      {basketDiscount && (
        <Sum
          label={
            <>
              {translate('Remise ticket')} {basketDiscount.kind === 'percent' && discountText(basketDiscount)}
              <Button
                variant="ghost"
                size="touch"
                className="-my-2 px-0"
                aria-label={translate('Retirer la remise')}
                onClick={() => ticket.setBasketDiscount(null)}
              >
                <IconX aria-hidden size={18} />
              </Button>
            </>
          }
        >
          {formatDecimal(discountTotal && `-${discountTotal}`)}
        </Sum>
      )}
    </dl>
  );
}

/** Short sums share a line. */
function Sum({ label, short, children }: { label: ReactNode; short?: boolean; children: ReactNode }) {
  return (
    <FigureRow label={label} className={`items-center py-0.5 ${short ? '' : 'w-full'}`}>
      <LeftToRight>{children}</LeftToRight>
    </FigureRow>
  );
}
