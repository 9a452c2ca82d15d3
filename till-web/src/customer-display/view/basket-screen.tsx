/*
 * Draws the customer's side of a sale in progress: the basket lines on one side and the amount to
 * pay on the other, stacked in portrait. Everything comes from one BasketState passed down from
 * the top component; nothing is computed here beyond choosing what to show. The line list keeps
 * its own end in view through a ref and an effect. Language and currency are not passed along,
 * because the text and amount parts read them from LookContext, so this screen has to be rendered
 * inside that context's provider to follow the till's settings.
 */
import { MINUS_SIGN } from '@kavru/domain/money';
import { IconDiscount } from '@tabler/icons-react';
import { type ReactNode, useEffect, useRef } from 'react';
import type { BasketState, DisplayLine } from '../../api/records/customer-display.ts';
import { formatQuantity } from '../../format/money.ts';
import { Amount, LargeAmount, Picture, ProductName } from './display-parts.tsx';
import { itemCountText, TEXTS, UNIT_LABELS, type Words } from './display-texts.ts';
import { MethodIcon, MethodName } from './payment-methods.tsx';
import { Inline, Stacked } from './two-languages.tsx';

/** The ticket as it grows, and while it is being paid. */
export function CustomerDisplayBasket({ state }: { state: BasketState }) {
  // The totals are drawn even with no lines, as when only the total of an order is known; the list
  // and its heading are then left out and the totals take the room.
  return (
    <div className="flex h-full portrait:flex-col">
      {state.lines.length > 0 && (
        <section className="flex min-h-0 min-w-0 grow flex-col gap-4 p-8 portrait:p-4">
          <header>
            <h1 className="font-extrabold text-2xl">
              <Inline words={TEXTS.basket} />
            </h1>
            <Inline words={itemCountText(state.itemCount)} className="text-lg text-on-night-soft" />
          </header>
          <Lines lines={state.lines} />
        </section>
      )}
      <Totals state={state} />
    </div>
  );
}

function Lines({ lines }: { lines: readonly DisplayLine[] }) {
  const list = useRef<HTMLUListElement>(null);
  // Undefined for an empty list. The highlight follows position and not the latest edit: raising
  // the quantity of an earlier line leaves the mark on the last one.
  const lastKey = lines.at(-1)?.key;
  // Also when a saving has made a line higher, or the tablet was turned.
  useEffect(() => {
    // scrollHeight is more than the list can scroll, and the browser stops at the end, so the
    // visible height need not be subtracted. The ref is looked up at each call, so a resize after
    // the list is gone does nothing.
    const showEnd = () => list.current?.scrollTo({ top: list.current.scrollHeight });
    if (lines.length > 0) showEnd();
    // The very same function must be handed to removeEventListener, or each new lines array would
    // leave one more listener behind.
    window.addEventListener('resize', showEnd);
    return () => window.removeEventListener('resize', showEnd);
  }, [lines]);
  return (
    <ul
      ref={list}
      className="flex min-h-0 flex-col gap-2 overflow-y-auto [scrollbar-width:none] motion-safe:scroll-smooth"
    >
      {lines.map((line) => (
        <CustomerDisplayLine key={line.key} line={line} newest={line.key === lastKey} />
      ))}
    </ul>
  );
}

/**
 * The key on each row lets React keep a line's element while its quantity or saving changes, so a
 * row is updated in place and not built anew.
 */
function CustomerDisplayLine({ line, newest }: { line: DisplayLine; newest: boolean }) {
  // unitLabel falls back to the shared labels only when it is undefined, and unit has to stand
  // before it in the pattern because the default reads it. A unit 'litre' without its own label
  // shows 'L'; a unit missing from the map shows no label at all. The saving is tested as a
  // string, so a line without one must carry no value: '0.00' would still draw the badge.
  const { quantity, unit, unitLabel = UNIT_LABELS.get(unit), saving, promotionName } = line;
  return (
    <li
      className={`flex items-center gap-4 rounded-panel border-2 p-3 ${newest ? 'display-rise border-on-night-soft bg-night-raised' : 'border-transparent'}`}
    >
      <Picture url={line.image} className="size-20 shrink-0 portrait:size-14" />
      <div className="min-w-0 grow">
        <ProductName product={line} />
        <p className="flex flex-wrap items-center gap-x-3 text-on-night-soft text-xl">
          <span className="numeric">
            {formatQuantity(quantity)} {unitLabel && <bdi>{unitLabel}</bdi>} ×{' '}
            <Amount value={line.unitPrice} />
          </span>{' '}
          {saving && (
            <span className="flex items-center gap-2 rounded-panel bg-signal-ok/15 px-3 font-semibold text-lg text-signal-ok">
              {promotionName ? <bdi>{promotionName}</bdi> : <IconDiscount aria-hidden className="size-5" />}{' '}
              <span className="whitespace-nowrap">
                {MINUS_SIGN}
                <Amount value={saving} />
              </span>
            </span>
          )}
        </p>
      </div>
      <p className="font-extrabold text-2xl">
        <Amount value={line.lineTotal} />
      </p>
    </li>
  );
}

function Totals({
  state: { phase, lines, taxAdded, total, subtotal, taxTotal, saving, method },
}: {
  state: BasketState;
}) {
  // Without lines there is no breakdown to explain, so the subtotal and tax rows go and the
  // section grows to fill the screen; a saving is still shown if there is one. The tax note at the
  // bottom gives way to the payment method while phase is 'paying'.
  const alone = lines.length === 0;
  return (
    <section
      className={`flex shrink-0 flex-col gap-4 bg-night-raised p-8 portrait:gap-2 portrait:p-6 ${alone ? 'grow' : 'landscape:w-2/5'}`}
    >
      <h2 className="font-bold text-2xl">
        <Stacked words={TEXTS.toPay} />
      </h2>
      <LargeAmount value={total} />
      <dl className="flex grow flex-col gap-1 text-xl">
        {!alone && (
          <>
            <Row words={TEXTS.subtotal}>
              <Amount value={subtotal} />
            </Row>
            <Row words={TEXTS.vat}>
              <Amount value={taxTotal} />
            </Row>
          </>
        )}
        {saving && (
          <Row words={TEXTS.saving} className="-mx-3 rounded-panel bg-signal-ok px-3 font-bold text-ink">
            <Amount value={saving} withMark />
          </Row>
        )}
      </dl>
      <div className="flex min-h-28 items-end text-xl">
        {phase === 'paying' ? (
          <div className="display-pulse -mx-3 flex grow items-center gap-4 self-stretch rounded-panel bg-brand-deep px-5 py-2">
            <MethodIcon method={method} className="size-12" />
            <div>
              <Stacked words={TEXTS.paying} className="items-start font-bold" />
              <MethodName method={method} />
            </div>
          </div>
        ) : (
          <Stacked
            words={taxAdded ? TEXTS.totalWithVat : TEXTS.vatIncluded}
            className="items-start text-on-night-soft"
          />
        )}
      </div>
    </section>
  );
}

/**
 * A div around each dt and dd pair is allowed inside a dl, and lets the pair be laid out and
 * coloured as one row.
 */
function Row({ words, className = '', children }: { words: Words; className?: string; children: ReactNode }) {
  return (
    <div className={`flex items-center justify-between gap-4 py-2 ${className}`}>
      <dt>
        <Stacked words={words} />
      </dt>
      <dd className="font-bold text-2xl">{children}</dd>
    </div>
  );
}
