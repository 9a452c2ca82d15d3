import { useState } from 'react';
import { MAX_PERIOD_DAYS, type Period, rangeProblem } from '../../api/periods.ts';
import { translate } from '../../language/translate.ts';
import { Button } from '../buttons/button.tsx';
import { DateField } from '../forms/date-field.tsx';
import { Alert } from '../notices.tsx';
import { ChipRow, FilterChip } from './filter-chips.tsx';

interface PeriodPreset extends Period {
  label: string;
}

export interface PeriodBarProps {
  period: Period;
  /** Hears only of periods that can be asked for. */
  onChange: (period: Period) => void;
  /** The business date. */
  today: string;
  presets: readonly PeriodPreset[];
  /** For a report that takes its time: typed dates count only once "Afficher" is pressed. */
  confirm?: boolean;
  maxDays?: number;
  className?: string;
}

/** The days that a report or list is about: the usual ones at one touch, any others by their dates. */
export function PeriodBar({
  period,
  onChange,
  today,
  presets,
  confirm = false,
  maxDays = MAX_PERIOD_DAYS,
  className = '',
}: PeriodBarProps) {
  // Typed dates that the page has not got yet. They lapse when the page goes to another period.
  const [typed, setTyped] = useState<{ over: Period; dates: Period }>();
  const shown = typed && isSame(typed.over, period) ? typed.dates : period;
  const problem = rangeProblem(shown, maxDays);

  function apply({ from, to }: Period): void {
    setTyped(undefined);
    onChange({ from, to });
  }

  function edit(end: keyof Period, date: string): void {
    if (date === '') return;
    const dates = { ...shown, [end]: date };
    if (confirm || rangeProblem(dates, maxDays)) setTyped({ over: period, dates });
    else apply(dates);
  }

  return (
    <form
      noValidate
      className={`flex min-w-0 flex-wrap items-center gap-y-1.5 ${className}`}
      onSubmit={(event) => {
        event.preventDefault();
        if (!problem) apply(shown);
      }}
    >
      <ChipRow label={translate('Période')}>
        {presets.map((preset) => (
          <FilterChip key={preset.label} active={isSame(preset, period)} onClick={() => apply(preset)}>
            {preset.label}
          </FilterChip>
        ))}
      </ChipRow>
      <div className="flex flex-wrap gap-2 max-sm:w-full max-sm:*:grow">
        <PeriodEnd
          label={translate('Du')}
          value={shown.from}
          max={shown.to}
          onChange={(date) => edit('from', date)}
        />
        <PeriodEnd
          label={translate('Au')}
          value={shown.to}
          max={today}
          onChange={(date) => edit('to', date)}
        />
        {confirm && (
          <Button type="submit" size="touch" disabled={problem !== null}>
            {translate('Afficher')}
          </Button>
        )}
      </div>
      {problem && (
        <Alert tone="warn" className="w-full">
          {problem === 'order'
            ? translate('La date de début doit précéder la date de fin.')
            : translate('La période ne peut pas dépasser {n} jours.', { n: maxDays })}
        </Alert>
      )}
    </form>
  );
}

function PeriodEnd({
  label,
  ...field
}: {
  label: string;
  value: string;
  max: string;
  onChange: (date: string) => void;
}) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the date field is an input.
    <label className="flex items-center gap-2 font-semibold text-sm">
      {label}
      <DateField {...field} className="h-11 w-34 grow px-2 font-normal text-sm" />
    </label>
  );
}

function isSame(one: Period, other: Period): boolean {
  return one.from === other.from && one.to === other.to;
}
