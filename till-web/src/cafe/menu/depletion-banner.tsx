/*
 * Shows a notice for each depleted ingredient that was not put off today, with a way to mark what
 * depends on it as sold out. Dismissals live in local storage as a JSON text, and the same text is
 * held in state so that a dismissal hides its row at once. Both reading and writing filter that
 * text by the business date, so it never has to be cleaned up separately.
 */
import { useState } from 'react';
import type { Depletion } from '../../api/records/cafe.ts';
import { useSession } from '../../api/session.ts';
import { localStore } from '../../base/storage.ts';
import { MarkSoldOutDialog } from '../../cafe-menu/mark-sold-out-dialog.tsx';
import { localizedNameOr } from '../../language/localized-names.ts';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { NoticeRow } from './notice-row.tsx';

/** An ingredient ran out: what is made of it can be taken off today's menu. */
export function DepletionBanner({
  items,
  onChanged,
}: {
  items: readonly Depletion[];
  onChanged: () => void;
}) {
  const { businessDate } = useSession().me;
  const [stored, setStored] = useState(readDepletionDismissals);
  // Holds the item itself, so the open dialog keeps its ingredient even if a refresh drops it from
  // items.
  const [marking, setMarking] = useState<Depletion | null>(null);
  // Worked out on each render, so a change of business date brings the put-off notices back
  // without a new read of the storage.
  const dismissed = dismissedDepletions(stored, businessDate);

  function dismiss(ingredientId: string): void {
    const text = dismissDepletion(stored, ingredientId, businessDate);
    localStore.write('kavru.cafe.depletion.dismissed', text);
    setStored(text);
  }

  return (
    <>
      {items
        .filter((item) => !dismissed.has(item.ingredientId))
        .map((item) => (
          <NoticeRow
            key={item.ingredientId}
            tone="warn"
            text={translate('{name} épuisé : {p} produit(s) et {o} option(s) en dépendent', {
              name: localizedNameOr(item),
              p: item.products.length,
              o: item.options.length,
            })}
          >
            <Button onClick={() => setMarking(item)}>{translate('Marquer épuisé…')}</Button>
            <Button variant="ghost" onClick={() => dismiss(item.ingredientId)}>
              {translate('Plus tard')}
            </Button>
          </NoticeRow>
        ))}
      {marking && (
        <MarkSoldOutDialog
          items={[marking]}
          onClose={() => setMarking(null)}
          onDone={() => {
            setMarking(null);
            // The rows come from the caller's items, so marking something changes nothing here
            // until the caller refreshes them.
            onChanged();
          }}
        />
      )}
    </>
  );
}

/** The ingredients that nobody wants to hear of again today. Each is stored as "id@date". */
function dismissedDepletions(stored: string | null, businessDate: string): Set<string> {
  // With D as today, "flour@D" gives "flour", while "milk@C" from another day and entries that are
  // not strings are dropped.
  const today = `@${businessDate}`;
  try {
    const entries: unknown[] = JSON.parse(stored ?? '[]');
    return new Set(
      entries.flatMap((entry) =>
        typeof entry === 'string' && entry.endsWith(today) ? [entry.slice(0, -today.length)] : [],
      ),
    );
  } catch {
    // Reached by text that is not JSON, and by JSON that is not an array, such as an object.
    // Nothing then counts as dismissed and the notices show again.
    return new Set();
  }
}

function dismissDepletion(stored: string | null, ingredientId: string, businessDate: string): string {
  // Starts from today's ids only, so writing drops the entries of other days. The set keeps a
  // repeated dismissal from being stored twice.
  const ids = dismissedDepletions(stored, businessDate).add(ingredientId);
  return JSON.stringify([...ids].map((id) => `${id}@${businessDate}`));
}

function readDepletionDismissals(): string | null {
  return localStore.read('kavru.cafe.depletion.dismissed');
}
