import { IconHeart, IconUser, IconX } from '@tabler/icons-react';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { LineTag } from '../../ui/values/tags.tsx';
import type { TicketCustomer } from './use-ticket.ts';

/** Who the ticket is for, above its total. */
export function CustomerRow({
  customer,
  loyalty,
  priceGroupName,
  onChoose,
  onRemove,
}: {
  customer: TicketCustomer | null;
  /** Whether customers collect or spend points here. */
  loyalty: boolean;
  /** The group whose prices the engine used. */
  priceGroupName: string | undefined;
  onChoose: () => void;
  onRemove: () => void;
}) {
  const Icon = loyalty ? IconHeart : IconUser;
  const nobody = loyalty ? translate('Pas de client fidélité') : translate('Pas de client');
  const choose = loyalty ? translate('Client fidélité') : translate('Client');
  return (
    <div className="flex min-h-11 items-center gap-2">
      <Icon aria-hidden size={20} className="shrink-0 text-ink-soft" />
      <span className="min-w-0 grow leading-tight">
        <span dir="auto" className={`block truncate text-sm ${customer ? 'font-semibold' : 'text-ink-soft'}`}>
          {customer?.displayName ?? nobody}
        </span>
        {priceGroupName && (
          <span className="block truncate">
            <LineTag>{translate('Tarif {name}', { name: priceGroupName })}</LineTag>
          </span>
        )}
      </span>
      <span className="flex shrink-0">
        {customer && (
          <Button
            variant="ghost"
            size="touch"
            className="px-0"
            aria-label={loyalty ? translate('Retirer le client fidélité') : translate('Retirer le client')}
            onClick={onRemove}
          >
            <IconX aria-hidden size={18} />
          </Button>
        )}
        <Button variant="ghost" size="touch" className="px-2 text-brand-deep text-sm" onClick={onChoose}>
          {customer ? translate('Changer') : choose}
        </Button>
      </span>
    </div>
  );
}
