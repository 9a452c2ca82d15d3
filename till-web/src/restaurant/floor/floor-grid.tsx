import { GRID_COLS, GRID_ROWS, type TableStatus } from '@kavru/domain/cafe/table-service';
import type { ComponentProps, ReactNode, Ref } from 'react';
import type { Area, DiningTable, TableState } from '../../api/records/restaurant.ts';
import { amountToPay } from '../../cafe/order/order-payment.ts';
import { dotted, TABLE_STATE_LABELS, tableName } from '../../cafe/service-texts.ts';
import { currencyUnit } from '../../format/locale.ts';
import { formatDecimal, fromMinorUnits, toMinorUnits } from '../../format/money.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { initialsOf } from '../../staff/person.tsx';
import { Tabs } from '../../ui/tabs.tsx';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';

export type TileState = Pick<TableState, 'status' | 'checks' | 'longStay'>;
export const FREE_TABLE: TileState = { status: 'libre', checks: [], longStay: false };

export const STATE_TONES: Record<TableStatus, string> = {
  libre: 'border-line-strong bg-paper text-ink',
  ouverte: 'border-brand-deep bg-brand-wash text-brand-deep',
  suite: 'border-warn bg-warn-wash text-warn',
  en_cuisine: 'border-ok bg-ok-wash text-ok',
  addition: 'border-night bg-night text-on-night',
};
export const LONG_STAY_OUTLINE = 'ring-3 ring-signal-warn';

export function AreaTabs({
  areas,
  current,
  ...tabs
}: {
  areas: readonly Area[];
  current: Area;
  onChange: (areaId: string) => void;
  aside?: ReactNode;
  children: ReactNode;
}) {
  const zones = areas.map((area) => ({ value: area.areaId, label: localizedName(area) }));
  return <Tabs label={translate('Zones')} tabs={zones} value={current.areaId} {...tabs} />;
}

const CELLS = {
  gridTemplate: `repeat(${GRID_ROWS}, minmax(0, 1fr)) / repeat(${GRID_COLS}, minmax(0, 1fr))`,
  aspectRatio: `${GRID_COLS} / ${GRID_ROWS}`,
  backgroundImage: 'radial-gradient(circle, var(--color-line) 1.5px, transparent 2px)',
  backgroundSize: `${100 / GRID_COLS}% ${100 / GRID_ROWS}%`,
};

/** One zone from above. A narrow screen scrolls sideways: the tables stay large enough to read. */
export function FloorGrid({
  label,
  className = '',
  ref,
  children,
}: {
  label: string;
  className?: string;
  ref?: Ref<HTMLUListElement>;
  children: ReactNode;
}) {
  return (
    <div className="min-w-0 overflow-x-auto rounded-panel border border-line bg-paper-dim p-1">
      <ul
        ref={ref}
        aria-label={label}
        style={CELLS}
        className={`isolate mx-auto grid select-none [:where(&)]:min-w-180 ${className}`}
      >
        {children}
      </ul>
    </div>
  );
}

/** So many characters fit a table of two cells in large type. */
const SHORT_LABEL = 6;

export function TableTile({
  table,
  state = FREE_TABLE,
  className = '',
  ...button
}: { table: DiningTable; state?: TileState } & ComponentProps<'button'>) {
  const { x, y, w, h, label, shape } = table;
  const { status, checks, longStay } = state;
  const small = w < 2 || h < 2;
  const labelSize = small || label.length > SHORT_LABEL ? 'tracking-tighter' : 'text-sm leading-[1.15]';
  // A small table can be touched on the free floor around it as well.
  const reach = small ? 'before:absolute before:-inset-2.5 before:-z-1' : '';
  return (
    <li className="min-h-0 min-w-0 p-px" style={{ gridArea: `${y + 1} / ${x + 1} / span ${h} / span ${w}` }}>
      <button
        type="button"
        aria-label={tileLabel(table, state)}
        className={`relative flex size-full flex-col items-center justify-center whitespace-nowrap border text-[0.75rem] leading-[1.1] shadow-key ${shape === 'round' ? 'rounded-full' : 'rounded-key'} ${STATE_TONES[status]} ${longStay ? LONG_STAY_OUTLINE : ''} ${reach} ${className}`}
        {...button}
      >
        <bdi
          className={`max-w-full font-bold ${labelSize} ${small || checks.length > 0 ? 'truncate' : 'whitespace-normal break-words'}`}
        >
          {label}
        </bdi>
        {!small &&
          (checks.length > 0 ? <Guests checks={checks} /> : translate('{n} pl.', { n: table.seats }))}
        {!small && checks.length > 1 && (
          <LeftToRight className="absolute -end-1 -top-1 z-1 rounded-full border border-paper bg-brand-deep px-1 py-px font-bold text-paper">
            ×{checks.length}
          </LeftToRight>
        )}
      </button>
    </li>
  );
}

function Guests({ checks }: Pick<TileState, 'checks'>) {
  const covers = checks.reduce((sum, check) => sum + (check.covers ?? 0), 0);
  const { serverName = null, minutesSeated = null } = checks[0] ?? {};
  return (
    <>
      <span>{dotted(String(covers || '—'), initialsOf(serverName ?? ''))}</span>
      <LeftToRight className="font-bold">{totalOf(checks)}</LeftToRight>
      {minutesSeated !== null && <span>{translate('{n} min', { n: minutesSeated })}</span>}
    </>
  );
}

function totalOf(checks: TileState['checks']): string {
  return formatDecimal(
    fromMinorUnits(checks.reduce((sum, check) => sum + toMinorUnits(amountToPay(check)), 0n)),
  );
}

function tileLabel(table: DiningTable, { status, checks, longStay }: TileState): string {
  const facts = [
    tableName(table),
    TABLE_STATE_LABELS[status],
    translate('{n} places', { n: table.seats }),
    checks.length > 1 && translate('{n} additions', { n: checks.length }),
    checks.length > 0 && `${totalOf(checks)} ${currencyUnit()}`,
    longStay && translate('Table longue'),
  ];
  return facts.filter(Boolean).join(', ');
}
