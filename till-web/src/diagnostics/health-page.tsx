/*
 * Fetches the till's health snapshot and draws one card for each check that healthChecks makes of
 * it. Until a first snapshot is there, or when loading failed, LoadState takes the place of the
 * cards. The header offers two actions: loading the snapshot again, and clearing the onboarding
 * steps before going to the start-up wizard.
 */
import { IconRocket } from '@tabler/icons-react';
import { useApiData } from '../api/api-data.ts';
import { setupApi } from '../api/calls/setup-api.ts';
import { navigate } from '../base/hash-route.ts';
import { formatDateTime } from '../format/dates.ts';
import { useLocale } from '../format/locale.ts';
import { markTranslatable, translate, translatedTable } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { RefreshButton } from '../ui/buttons/refresh-button.tsx';
import { Card, PageHeader, SectionHeader } from '../ui/headers.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Badge } from '../ui/notices.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { TitleWithIcon } from '../ui/title-with-icon.tsx';
import { useToast } from '../ui/toasts.tsx';
import { FigureRow } from '../ui/values/figures.tsx';
import { type HealthCheck, healthChecks } from './health-checks.ts';

/**
 * Has an entry for each HealthLevel, so the badge below can look its label up without a fallback.
 */
const HEALTH_LEVEL_LABELS = translatedTable(
  markTranslatable({ ok: 'OK', warn: 'À surveiller', bad: 'Problème', unknown: 'Non configuré' }),
);

/** How this till is doing. Each load makes it call its printer and the cloud, so nothing reloads by itself. */
export default function HealthPage() {
  // `health` is undefined until the first answer. The refresh button uses this to spin on later
  // loads only, as LoadState covers the first.
  const { data: health, error, loading, reload } = useApiData(setupApi.health);
  const { pack } = useLocale();
  // The wizard opens all the same when its steps could not be cleared.
  const wizard = useSubmit(
    () =>
      setupApi.resetOnboarding().then(
        () => toast(translate('Assistant de démarrage relancé')),
        () => {},
      ),
    {
      // The empty rejection handler above turns a failed reset into a fulfilled promise. This
      // therefore runs in both cases, while the toast appears after a successful reset alone.
      onDone: () => navigate('/demarrage'),
    },
  );
  // The callback above may use this although it is declared later: it runs on a click, when the
  // render has long assigned it.
  const toast = useToast();

  return (
    <>
      <PageHeader
        title={translate('État du poste')}
        sub={
          health
            ? translate('Vérifié {when}', { when: formatDateTime(health.checkedAt) })
            : translate('Versions, stockage, sauvegarde, synchronisation, imprimante et horloge.')
        }
        actions={
          <>
            <RefreshButton loading={loading && health !== undefined} onClick={reload} />
            <Button disabled={wizard.busy} onClick={wizard.submit}>
              <IconRocket aria-hidden size={18} />
              {translate('Assistant de démarrage')}
            </Button>
          </>
        }
      />
      {error !== undefined || !health ? (
        <LoadState data={health} error={error} />
      ) : (
        <div className="grid grid-cols-1 gap-4 lg:grid-cols-2">
          {healthChecks(health, pack).map((check) => (
            <HealthCheckCard key={check.title} {...check} />
          ))}
        </div>
      )}
    </>
  );
}

/**
 * Draws one check. Rows holding null are filtered out, while 0 and empty text stay. Row names
 * serve as React keys, so they must differ within a card. The level doubles as the badge tone,
 * with 'unknown' mapped to neutral, and a note takes the warning colour at 'warn' only.
 */
function HealthCheckCard({ icon, title, level, rows, note }: HealthCheck) {
  return (
    <Card>
      <SectionHeader
        title={<TitleWithIcon icon={icon}>{title}</TitleWithIcon>}
        action={
          <Badge dot tone={level === 'unknown' ? 'neutral' : level}>
            {HEALTH_LEVEL_LABELS[level]}
          </Badge>
        }
      />
      <dl className="grid grid-cols-1 gap-2 text-sm">
        {rows
          .filter(([, value]) => value !== null)
          .map(([name, value]) => (
            <FigureRow key={name} label={name} className="[&>dd]:max-w-3/5">
              <bdi>{value}</bdi>
            </FigureRow>
          ))}
      </dl>
      {note && <p className={`mt-3 text-sm ${level === 'warn' ? 'text-warn' : 'text-ink-soft'}`}>{note}</p>}
    </Card>
  );
}
