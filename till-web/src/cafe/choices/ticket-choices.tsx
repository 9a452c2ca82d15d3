import { IconTrash } from '@tabler/icons-react';
import type { PricedLine } from '../../api/records/sales.ts';
import type { BasketLine } from '../../basket/basket.ts';
import { removeComboInstance, setComboQuantity, type TicketEntry } from '../../basket/combos.ts';
import { kitchenNoteOf } from '../../basket/options.ts';
import { useLocale } from '../../format/locale.ts';
import { formatDecimal, formatQuantity, fromMinorUnits, toMinorUnits } from '../../format/money.ts';
import { withQuantitySuffix } from '../../kitchen-ticket/quantity-suffix.ts';
import { localizedComboTitle } from '../../language/localized-names.ts';
import { localizedName, translate } from '../../language/translate.ts';
import type { Ticket } from '../../selling/ticket/use-ticket.ts';
import { bringIntoView } from '../../ui/bring-into-view.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Stepper } from '../../ui/forms/stepper.tsx';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { LineTag } from '../../ui/values/tags.tsx';

/** "Grand, Dose ×2" */
export function modifiersText(
  options: readonly { nameFr: string; nameAr?: string | null; quantity?: number }[],
): string {
  return options.map((option) => withQuantitySuffix(localizedName(option), option)).join(', ');
}

/** The options of a line, one tag for each question, and its note. */
export function LineModifiersText({ line }: { line: BasketLine }) {
  const { modifiers = [] } = line;
  const note = kitchenNoteOf(line);
  if (modifiers.length === 0 && note === '') return null;
  const groups = new Map(
    modifiers.map(({ groupId, groupNameFr: nameFr, groupNameAr: nameAr }) => [
      groupId,
      localizedName({ nameFr, nameAr }),
    ]),
  );
  return (
    <span className="mt-1 flex flex-wrap gap-1">
      {[...groups].map(([groupId, name]) => (
        <LineTag key={groupId}>
          {name} : {modifiersText(modifiers.filter((modifier) => modifier.groupId === groupId))}
        </LineTag>
      ))}
      {note && (
        <LineTag>
          <i>{note}</i>
        </LineTag>
      )}
    </span>
  );
}

/** The lines of one combo, which are counted and removed together. */
export function ComboRow({
  entry: { combo, instanceId, items },
  priced,
  disabled,
  setBasket,
}: {
  entry: Extract<TicketEntry, { kind: 'combo' }>;
  priced: (line: BasketLine) => PricedLine | undefined;
  disabled: boolean;
  setBasket: Ticket['setBasket'];
}) {
  const { scale } = useLocale();
  const totals = items.flatMap(({ line }) => priced(line)?.lineTotal ?? []);
  const total = totals.reduce((sum, amount) => sum + toMinorUnits(amount, scale), 0n);
  const quantity = items[0]?.line.quantity || '1';
  return (
    <div ref={bringIntoView} className="border-line border-b px-3 py-2.5">
      <p className="flex items-baseline justify-between gap-3 font-semibold">
        <span className="min-w-0 break-words">{localizedComboTitle(combo)}</span>
        <LeftToRight className="shrink-0 text-lg">
          {totals.length === items.length ? formatDecimal(fromMinorUnits(total, scale)) : '…'}
        </LeftToRight>
      </p>
      <ul className="my-1 space-y-1 border-line border-s-2 ps-3 text-sm">
        {items.map(({ line }) => (
          <li key={line.key}>
            <bdi>{localizedName(line.product)}</bdi>
            <LineModifiersText line={line} />
          </li>
        ))}
      </ul>
      <fieldset disabled={disabled} className="flex items-center justify-between">
        <Stepper
          value={Number.parseInt(quantity, 10)}
          onChange={(count) => setBasket((basket) => setComboQuantity(basket, instanceId, String(count)))}
        >
          {formatQuantity(quantity)}
        </Stepper>
        <Button
          variant="ghost"
          size="touch"
          className="px-0 text-bad"
          aria-label={translate('Retirer la formule')}
          onClick={() => setBasket((basket) => removeComboInstance(basket, instanceId))}
        >
          <IconTrash aria-hidden size={20} />
        </Button>
      </fieldset>
    </div>
  );
}
