import { parseScaled } from '../../format/exact-numbers.ts';

/** How far something has come, or how large a share is. */
export function ProgressBar({
  label,
  value,
  max = 100,
  className = '',
}: {
  /** For screen readers. Left out where the figure stands beside the bar, which then only illustrates it. */
  label?: string;
  value: number;
  max?: number;
  className?: string;
}) {
  const percent = max > 0 ? Math.min(100, Math.max(0, Math.round((value / max) * 100))) : 0;
  return (
    <div
      role="progressbar"
      aria-hidden={label === undefined || undefined}
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={max}
      aria-valuenow={value}
      className={`h-2 overflow-hidden rounded-full bg-counter-deep [print-color-adjust:exact] ${className}`}
    >
      <div className="h-full rounded-full bg-brand" style={{ width: `${percent}%` }} />
    </div>
  );
}

export interface Bar {
  /** Stands below the bar; no two are alike. */
  label: string;
  /** An amount, quantity or count as the engine writes it. */
  value: string;
}

/**
 * Values over time, from left to right in Arabic too. The first of the highest bars stands out. It is a picture:
 * the page gives the figures in a table as well, if only in one for screen readers (`sr-only`).
 */
export function BarChart({
  label,
  bars,
  labelEvery = 1,
}: {
  /** What the picture says, for screen readers. */
  label: string;
  bars: readonly Bar[];
  /** With 3, every third bar has its label. */
  labelEvery?: number;
}) {
  const heights = barHeights(bars.map((bar) => bar.value));
  const peak = heights.indexOf(100);
  return (
    <div role="img" aria-label={label} dir="ltr" className="flex [print-color-adjust:exact]">
      {bars.map((bar, place) => (
        <div key={bar.label} className="min-w-0 flex-1">
          <div className="flex h-36 items-end justify-center border-line-strong border-b">
            <div
              className={`w-4/5 max-w-16 rounded-t-[3px] ${place === peak ? 'bg-brand' : 'bg-brand/40'}`}
              style={{ height: `${heights[place]}%` }}
            />
          </div>
          <div className="numeric mt-1 flex justify-center whitespace-nowrap text-ink-soft text-xs">
            {place % labelEvery === 0 && bar.label}
          </div>
        </div>
      ))}
    </div>
  );
}

/** As fine as a cost is kept. */
const VALUE_SCALE = 4;

/** Each value in percent of the highest, to one decimal. Whatever is above zero gets at least 0.1. */
export function barHeights(values: readonly string[]): number[] {
  const units = values.map((value) => parseScaled(value, VALUE_SCALE));
  // biome-ignore lint/complexity/useMathMinMax: Math.max takes no bigint.
  const highest = units.reduce((most, one) => (one > most ? one : most), 0n);
  return units.map((one) => (one > 0n ? Math.max(1, Number((one * 1000n) / highest)) / 10 : 0));
}
