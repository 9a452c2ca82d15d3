import { navigate } from '../base/hash-route.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Card, SectionHeader } from '../ui/headers.tsx';
import { ProgressBar } from '../ui/values/bars.tsx';
import { isFirstDayActive, useFirstDay } from './first-day.tsx';
import { FIRST_DAY_STEP_LABELS } from './first-day-steps.ts';
import { StepStateIcon } from './step-state-icon.tsx';

export function FirstDayProgressCard() {
  const { state } = useFirstDay();
  if (!isFirstDayActive(state)) return null;
  return (
    <Card>
      <SectionHeader
        title={translate('Mise en route')}
        sub={translate('{n} étape(s) sur {total} terminée(s)', { n: state.done, total: state.total })}
        action={
          <Button variant="primary" onClick={() => navigate('/mise-en-route')}>
            {translate('Continuer')}
          </Button>
        }
      />
      <ProgressBar label={translate('Mise en route')} value={state.done} max={state.total} />
      <ul className="mt-3 grid gap-2 text-sm sm:grid-cols-3">
        {state.steps.map(({ id, done }) => (
          <li
            key={id}
            className={`relative flex items-center gap-2 ${done ? 'text-ink-soft' : 'font-semibold'}`}
          >
            <StepStateIcon done={done} size={18} />
            {FIRST_DAY_STEP_LABELS[id]}
            <span className="sr-only">{done ? translate('Fait') : translate('À faire')}</span>
          </li>
        ))}
      </ul>
    </Card>
  );
}
