import { useRef } from 'react';
import type { KitchenTicket } from '../../api/records/cafe.ts';
import { useSession } from '../../api/session.ts';
import { formatShopDateTime } from '../../format/dates.ts';
import { kitchenFallbackState } from '../../kitchen-ticket/kitchen-labels.ts';
import { KitchenTicketCard } from '../../kitchen-ticket/ticket-card.tsx';
import { intlLocale, translate } from '../../language/translate.ts';
import { Paper, PaperTray } from '../../receipts/paper.tsx';
import { PrintButton } from '../../ui/buttons/print-button.tsx';

/** A kitchen ticket that found no printer: for the cook to read on the till, or for the browser to print. */
export function KitchenTicketView({
  ticket,
  orderNumber,
  label,
}: {
  ticket: KitchenTicket;
  orderNumber: string;
  label: string;
}) {
  const { timeZone } = useSession().me.locale;
  const paper = useRef<HTMLElement>(null);
  return (
    <div className="grid gap-2">
      <PaperTray className="">
        <Paper ref={paper} label={translate('Ticket {station}', { station: label })}>
          <KitchenTicketCard
            size="paper"
            ticket={ticket}
            orderNumber={orderNumber}
            stationLabel={label}
            screenFallback={kitchenFallbackState(ticket)}
            translate={translate}
            locale={intlLocale()}
            formatTime={(instant) => formatShopDateTime(instant, timeZone).slice(-'HH:MM'.length)}
          />
        </Paper>
      </PaperTray>
      <PrintButton paper={paper} size="touch">
        {translate('Imprimer depuis le navigateur')}
      </PrintButton>
    </div>
  );
}
