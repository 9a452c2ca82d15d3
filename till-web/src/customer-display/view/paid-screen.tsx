/*
 * Thanks the customer after payment and shows the total, the method, the change and the receipt
 * number. It draws one PaidState and keeps no state or timer, so how long it stays is decided by
 * the view that renders it.
 */
import { IconCheck } from '@tabler/icons-react';
import type { PaidState } from '../../api/records/customer-display.ts';
import { isZeroDecimal } from '../../format/money.ts';
import { LargeAmount } from './display-parts.tsx';
import { TEXTS } from './display-texts.ts';
import { MethodIcon, MethodName } from './payment-methods.tsx';
import { Inline, Stacked } from './two-languages.tsx';

const BOX = 'flex min-w-0 flex-1 flex-col rounded-panel p-6 text-xl';
const CONFETTI_COLOURS = ['#ffffff', '#a7f3d0', '#bae6fd'];
/**
 * Worked out once at load, so a redraw does not move the pieces. Steps of 53 modulo 100 scatter
 * them without chance: 0%, 53%, 6%, 59% and so on. As 53 and 100 share no factor, the 18 positions
 * all differ, which is what lets left serve as the React key. Delays run from 0 to 0.9 seconds in
 * six steps.
 */
const CONFETTI = Array.from({ length: 18 }, (_, piece) => ({
  left: `${(piece * 53) % 100}%`,
  animationDelay: `${(piece % 6) * 0.18}s`,
  background: CONFETTI_COLOURS[piece % CONFETTI_COLOURS.length],
}));

export function CustomerDisplayPaid({
  state,
  storeName,
}: {
  state: PaidState;
  /**
   * May be undefined, for a context without a shop name; the footer then holds only the goodbye.
   */
  storeName: string | undefined;
}) {
  const { total, method, change, receiptNumber } = state;
  // A missing change and a zero one are treated alike: the box stays, quiet and showing zero, so
  // the layout is the same for card and cash. Change of '3.50' turns the box light, to catch the
  // customer's eye.
  const hasChange = Boolean(change) && !isZeroDecimal(change);
  return (
    <div className="flex h-full flex-col items-center justify-center gap-7 p-8">
      {CONFETTI.map((piece) => (
        <span
          key={piece.left}
          aria-hidden
          className="display-confetti absolute -top-8 h-4 w-2"
          style={piece}
        />
      ))}
      <IconCheck
        aria-hidden
        stroke={3}
        className="display-rise size-24 shrink-0 rounded-full bg-signal-ok p-5 text-ink"
      />
      <h1 className="text-center font-extrabold text-amount">
        <Stacked words={TEXTS.thanks} className="items-center" />
      </h1>
      <div className="display-rise flex w-full max-w-5xl gap-5 portrait:flex-col">
        <section className={`${BOX} bg-night-raised`}>
          <h2 className="font-bold">
            <Stacked words={TEXTS.totalPaid} />
          </h2>
          <LargeAmount value={total} />
          <p className="mt-auto flex items-center gap-3">
            <MethodIcon method={method} className="size-7" />
            <MethodName method={method} />
          </p>
        </section>
        <section
          className={`${BOX} ${hasChange ? 'bg-on-night text-ink' : 'bg-night-raised text-on-night-soft'}`}
        >
          <h2 className="font-bold">
            <Stacked words={TEXTS.change} />
          </h2>
          <LargeAmount value={hasChange ? change : '0.00'} />
          {receiptNumber && (
            <p className="mt-auto flex flex-wrap justify-between gap-x-4">
              <Inline words={TEXTS.receipt} />{' '}
              <span dir="ltr" className="numeric font-semibold">
                {receiptNumber}
              </span>
            </p>
          )}
        </section>
      </div>
      <footer className="text-center text-xl">
        {storeName && (
          <p dir="auto" className="font-bold">
            {storeName}
          </p>
        )}
        <Inline words={TEXTS.seeYou} className="text-on-night-soft" />
      </footer>
    </div>
  );
}
