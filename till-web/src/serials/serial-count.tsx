/*
 * Shows the numbered units of a product in stock and lets staff with the right permission replace
 * that list by a count. The section loads the numbers and hands them to the count form as its
 * starting text, which is why counting waits until the list is known. The list is sent whole:
 * numbers left out leave the stock, and new ones enter it. After a successful save the form
 * closes, the section reads the stock again, and the caller is told.
 */
import { imeiUnverified } from '@kavru/domain/check-digits';
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { SerialKind } from '../api/records/catalogue.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { serialWord } from '../basket/serials.ts';
import { divideHalfUp, parseScaled } from '../format/exact-numbers.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { ActionForm } from '../ui/forms/action-form.tsx';
import { SubsectionTitle } from '../ui/headers.tsx';
import { useLongList } from '../ui/lists/long-list.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Alert } from '../ui/notices.tsx';
import { InputProblem } from '../ui/sending/input-problem.ts';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { useToast } from '../ui/toasts.tsx';
import { useImeiOverride } from './imei-override.tsx';
import { SerialChips } from './serial-chips.tsx';
import { parseSerialEntry, SerialListField } from './serial-list-field.tsx';

interface TrackedProduct {
  productId: string;
  kind: SerialKind;
  onChanged: () => void;
}

/** The units of a product that are in stock, and their count. */
export function SerialStockSection({ productId, kind, onChanged }: TrackedProduct) {
  const { me } = useSession();
  const { data, error, loading, reload } = useApiData(() => tillApi.productSerials(productId), [productId]);
  const [counting, setCounting] = useState(false);
  // A count begins with this list, and takes out of stock what it lacks: an unread list must not pass for an empty one.
  const known = data !== undefined && error === undefined && !loading;
  // Also empty while nothing is loaded, so check `known` before taking it for an empty stock.
  const serials = data?.serials.map(({ serial }) => serial) ?? [];
  // Units on hand that have no number. With `onHand` at '5.000' and three serials this is 5 - 3 =
  // 2, and the warning appears. More serials than units make it negative, hence the tests against
  // 0n below.
  const unnumbered = data ? wholeUnits(data.onHand) - BigInt(serials.length) : 0n;
  const title = translate('{word} en stock ({n})', {
    word: serialWord(kind),
    n: known ? serials.length : '…',
  });
  // Called before the branches below because hooks must run in the same order on every render.
  // Only the chips use the shortened list; the title and the count form use the full one.
  const { shown, more } = useLongList(serials);

  return (
    <section className="grid grid-cols-1 gap-2">
      <SubsectionTitle
        action={
          sessionHas(me, 'serial.adjust') && (
            <Button disabled={!known} aria-expanded={counting} onClick={() => setCounting(!counting)}>
              {translate('Compter les numéros')}
            </Button>
          )
        }
      >
        {title}
      </SubsectionTitle>
      {unnumbered > 0n && (
        <Alert tone="warn">
          {translate(
            '{n} unité(s) en stock sans numéro (reçues avant le suivi) : comptez-les avec leurs numéros pour pouvoir les vendre.',
            { n: unnumbered },
          )}
        </Alert>
      )}
      {counting ? (
        <CountForm
          productId={productId}
          kind={kind}
          inStock={serials}
          expected={serials.length + Number(unnumbered > 0n ? unnumbered : 0n)}
          onChanged={() => {
            // Closing unmounts the form. It reads its starting list only when it mounts, so the
            // next count begins with the reloaded numbers and not with the old text.
            setCounting(false);
            void reload();
            onChanged();
          }}
        />
      ) : !known ? (
        <LoadState data={undefined} error={error} />
      ) : serials.length === 0 ? (
        <p className="text-ink-soft text-sm">{translate('Aucun numéro en stock pour ce produit.')}</p>
      ) : (
        <>
          <SerialChips
            label={title}
            serials={shown}
            isUnverified={(serial) => imeiUnverified(serial, kind)}
          />
          {more}
        </>
      )}
    </section>
  );
}

/** While a full shelf is being scanned, most of it is missing. */
const MOST_NAMED = 10;

/**
 * Quantities come as decimal text and are scaled to thousandths: '12.000' becomes 12000n, then
 * 12n. The result is a bigint, which does not mix with plain numbers in arithmetic.
 */
const wholeUnits = (quantity: string) => divideHalfUp(parseScaled(quantity, 3), 1000n);

/**
 * Keeps the count as a single text and derives the parsed entry and the missing numbers from it on
 * each render, so they cannot drift apart. `expected` includes the units without a number: three
 * serials and two unnumbered units make 5.
 */
function CountForm({
  productId,
  kind,
  inStock,
  expected,
  onChanged,
}: TrackedProduct & { inStock: readonly string[]; expected: number }) {
  const toast = useToast();
  // The next scan begins on a line of its own.
  const [text, setText] = useState(() => inStock.map((serial) => `${serial}\n`).join(''));
  const { run, dialog } = useImeiOverride();
  const entry = parseSerialEntry(text, kind);
  // An entry with an error has no usable list, so the stock stands in for it and nothing is
  // reported missing. With A, B and C in stock, a text of A and C gives B as missing, while A
  // typed twice is an error and gives none.
  const listed = new Set('error' in entry ? inStock : entry.serials);
  const missing = inStock.filter((serial) => !listed.has(serial));
  const form = useSubmit(async () => {
    // Thrown before the request, so a malformed or repeated number is not sent. It also narrows
    // `entry` to the variant that has `serials`.
    if ('error' in entry) throw new InputProblem(entry.error);
    const count = await run((override) =>
      tillApi.countSerials(productId, entry.serials, undefined, override),
    );
    // Without a count there is nothing to announce. Returning here skips the toast and
    // `onChanged`, so the form stays open with its text.
    if (!count) return false;
    toast(
      translate('Comptage enregistré : {added} ajouté(s), {removed} retiré(s), stock {after}.', {
        added: count.added.length,
        removed: count.removed.length,
        after: wholeUnits(count.onHandAfter),
      }),
    );
    // Comes last because the section answers it by unmounting this form.
    onChanged();
  });
  return (
    <>
      <ActionForm action={translate('Enregistrer le comptage')} {...form}>
        <p className="text-ink-soft text-sm">
          {translate(
            'Scannez chaque appareil présent en rayon. Les numéros absents de la liste sortent du stock, les nouveaux y entrent ; le stock devient le nombre de numéros.',
          )}
        </p>
        <SerialListField kind={kind} value={text} onChange={setText} expected={expected} beginsAnew />
        {missing.length > 0 && (
          <Alert tone="warn">
            {translate('Absents de la liste, ces numéros sortiront du stock : {list}', {
              list: missing.slice(0, MOST_NAMED).join(', ') + (missing.length > MOST_NAMED ? '…' : ''),
            })}
          </Alert>
        )}
      </ActionForm>
      {dialog}
    </>
  );
}
