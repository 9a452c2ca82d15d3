import type { Icon } from '@tabler/icons-react';
import { type KeyboardEvent, type ReactNode, useId } from 'react';

export interface Tab<Value extends string> {
  value: Value;
  label: ReactNode;
  icon?: Icon;
}

/** The views of one page or dialog, and below them the one that is chosen. */
export function Tabs<Value extends string>({
  label,
  tabs,
  value,
  onChange,
  aside,
  children,
}: {
  /** What the tabs divide, for screen readers. */
  label: string;
  tabs: readonly Tab<Value>[];
  value: Value;
  onChange: (value: Value) => void;
  /** Stands at the end of the tabs' line, or below it where there is no room: a search, a period. */
  aside?: ReactNode;
  children: ReactNode;
}) {
  const id = useId();

  function choose(tab: Tab<Value>): void {
    const button = document.getElementById(id + tab.value);
    button?.focus();
    button?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    onChange(tab.value);
  }

  function onKeyDown(event: KeyboardEvent): void {
    const place = tabs.findIndex((tab) => tab.value === value);
    const next = placeAfterKey(event.key, place);
    const tab = next === undefined ? undefined : tabs.at(next % tabs.length);
    if (!tab) return;
    event.preventDefault();
    choose(tab);
  }

  return (
    <div className="min-w-0">
      <div className="mb-4 flex flex-wrap items-end gap-x-4 gap-y-3">
        <div
          ref={startAtChosenTab}
          role="tablist"
          aria-label={label}
          onKeyDown={onKeyDown}
          className="sideways-row grow shadow-[inset_0_-1px_var(--color-line-strong)]"
        >
          {tabs.map((tab) => (
            <button
              key={tab.value}
              id={id + tab.value}
              type="button"
              role="tab"
              aria-selected={tab.value === value}
              aria-controls={id}
              tabIndex={tab.value === value ? 0 : -1}
              onClick={() => choose(tab)}
              className="flex h-11 shrink-0 items-center gap-2 whitespace-nowrap border-transparent border-y-3 px-3 font-semibold text-ink-soft -outline-offset-3 hover:text-ink aria-selected:border-b-brand-deep aria-selected:text-brand-deep sm:px-4"
            >
              {tab.icon && <tab.icon aria-hidden size={20} stroke={1.75} className="max-sm:hidden" />}
              {tab.label}
            </button>
          ))}
        </div>
        {aside && <div className="min-w-0 max-sm:w-full">{aside}</div>}
      </div>
      <div id={id} role="tabpanel" aria-labelledby={id + value}>
        {children}
      </div>
    </div>
  );
}

/** A page may open on the tab that was last used, beyond the edge of a telephone. Only the row moves, never the page. */
export function startAtChosenTab(row: HTMLElement | null): void {
  const chosen = row?.querySelector('[aria-selected=true]');
  if (row && chosen) row.scrollLeft += middleOf(chosen) - middleOf(row);
}

function middleOf(element: Element): number {
  const { left, width } = element.getBoundingClientRect();
  return left + width / 2;
}

/** -1 is the last tab. An arrow goes the way it points: in Arabic the next tab stands to the left. */
function placeAfterKey(key: string, place: number): number | undefined {
  const toTheRight = document.documentElement.dir === 'rtl' ? -1 : 1;
  if (key === 'ArrowRight') return place + toTheRight;
  if (key === 'ArrowLeft') return place - toTheRight;
  if (key === 'Home') return 0;
  return key === 'End' ? -1 : undefined;
}
