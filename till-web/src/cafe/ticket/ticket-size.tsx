import './ticket-size.css';
import { IconChevronDown, IconChevronUp } from '@tabler/icons-react';
import { useState } from 'react';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';

type TicketSize = 'folded' | 'half' | 'whole';

/**
 * A telephone has no room for both the products and a café's ticket: the ticket folds down to its head, or takes the
 * screen. What each size means is in the style sheet.
 */
export function TicketSizeButtons({ initial, empty }: { initial: TicketSize; empty: boolean }) {
  const [size, setSize] = useState(initial);
  // The next order begins with its products.
  if (empty && size === 'whole') setSize('half');
  return (
    // New buttons for each size: they have moved, and the second tap of a double tap must press nothing.
    <span key={size} data-ticket-size={size} className="flex shrink-0 sm:hidden">
      {size !== 'folded' && (
        <Button
          variant={size === 'whole' ? 'secondary' : 'ghost'}
          size="touch"
          className={size === 'whole' ? 'gap-1! px-2 text-sm' : 'px-0'}
          onClick={() => setSize(size === 'whole' ? 'half' : 'folded')}
        >
          <IconChevronDown aria-hidden size={22} />
          {size === 'whole' ? (
            translate('Produits')
          ) : (
            <span className="sr-only">{translate('Replier le ticket')}</span>
          )}
        </Button>
      )}
      {size !== 'whole' && (
        <Button
          variant={size === 'folded' ? 'secondary' : 'ghost'}
          size="touch"
          className={size === 'folded' ? 'px-6' : 'px-0'}
          aria-label={translate('Agrandir le ticket')}
          disabled={empty && size === 'half'}
          onClick={() => setSize(size === 'folded' ? 'half' : 'whole')}
        >
          <IconChevronUp aria-hidden size={22} />
        </Button>
      )}
    </span>
  );
}
