import { EVIDENCE_YEARS_MIN, INACTIVE_YEARS_MAX } from '@kavru/domain/input-limits';
import { isWholeNumber } from '@kavru/domain/json-values';
import { IconArchive } from '@tabler/icons-react';
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { RetentionFlag } from '../api/records/office.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { formatShortDateTime } from '../format/dates.ts';
import { markTranslatable, translate, translatedTable } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { CheckField, Field, Input } from '../ui/forms/fields.tsx';
import { ButtonRow } from '../ui/forms/setting-card.tsx';
import { Card, SectionHeader, SubsectionTitle } from '../ui/headers.tsx';
import { Alert } from '../ui/notices.tsx';
import { InputProblem } from '../ui/sending/input-problem.ts';
import { useActions } from '../ui/sending/use-actions.ts';
import { TitleWithIcon } from '../ui/title-with-icon.tsx';
import { useToast } from '../ui/toasts.tsx';
import { Money } from '../ui/values/money.tsx';

const RETENTION_FLAG_LABELS = translatedTable(
  markTranslatable({
    inactive_customer: 'Client inactif, solde nul',
    inactive_customer_with_balance: 'Client inactif avec un solde',
    evidence_past_retention: 'Pièces comptables au-delà de la durée de conservation',
  }),
);

/** How long the shop keeps its customers' data, and what waits for somebody's decision. */
export function RetentionCard() {
  const mayEdit = sessionHas(useSession().me, 'privacy.policy');
  const policy = useApiData(tillApi.privacyPolicy);
  const flags = useApiData(tillApi.retentionFlags);
  const [typedYears, setTypedYears] = useState<string>();
  const [ticked, setTicked] = useState<boolean>();
  const { running, refusal, run } = useActions();
  const toast = useToast();
  const years = typedYears ?? String(policy.data?.inactiveCustomerYears ?? '');
  const autoAnonymizeInactive = ticked ?? policy.data?.autoAnonymizeInactive;

  async function save(): Promise<void> {
    const inactiveCustomerYears = Number(years);
    if (!isWholeNumber(inactiveCustomerYears, 1, INACTIVE_YEARS_MAX))
      throw new InputProblem(translate("Durée d'inactivité invalide (1 à 30 ans)."));
    // A box that is empty only because the policy could not be read must not switch anything off.
    await tillApi.setPrivacyPolicy({
      inactiveCustomerYears,
      ...(autoAnonymizeInactive !== undefined && { autoAnonymizeInactive }),
    });
    toast(translate('Politique de conservation enregistrée.'));
    await policy.reload();
  }

  async function review(): Promise<void> {
    const { flagged: n, anonymized: a } = await tillApi.runRetentionReview();
    toast(translate('Revue terminée : {n} signalement(s), {a} client(s) anonymisé(s).', { n, a }));
    await flags.reload();
  }

  const resolve = (flagId: string) =>
    run(flagId, () =>
      tillApi.resolveRetentionFlag(flagId, translate('Revu et conservé')).finally(flags.reload),
    );

  return (
    <Card>
      <SectionHeader
        title={<TitleWithIcon icon={IconArchive}>{translate('Conservation des données')}</TitleWithIcon>}
        sub={translate(
          "Rien n'est supprimé automatiquement : les pièces comptables sont conservées au moins {n} ans.",
          { n: policy.data?.evidenceRetentionYears ?? EVIDENCE_YEARS_MIN },
        )}
      />
      <div className="mb-4 grid grid-cols-1 gap-3">
        <Field label={translate('Client inactif après (années)')}>
          <Input
            mono
            inputMode="numeric"
            className="w-28"
            disabled={!mayEdit}
            value={years}
            onChange={({ target }) => setTypedYears(target.value)}
          />
        </Field>
        <CheckField
          disabled={!mayEdit}
          checked={autoAnonymizeInactive ?? false}
          onChange={({ target }) => setTicked(target.checked)}
        >
          {translate('Anonymiser automatiquement les clients inactifs dont le solde est nul')}
        </CheckField>
        {!mayEdit && (
          <p className="text-ink-soft text-sm">
            {translate('Seul le propriétaire peut modifier cette politique.')}
          </p>
        )}
        {refusal && <Alert>{refusal}</Alert>}
        <ButtonRow>
          {mayEdit && (
            <Button
              variant="primary"
              size="touch"
              loading={running === 'save'}
              disabled={running === 'review'}
              onClick={() => run('save', save)}
            >
              {translate('Enregistrer')}
            </Button>
          )}
          <Button size="touch" disabled={running !== null} data-sends onClick={() => run('review', review)}>
            {translate('Lancer la revue maintenant')}
          </Button>
        </ButtonRow>
      </div>
      <FlagsToReview flags={flags.data?.flags} onResolve={resolve} />
    </Card>
  );
}

function FlagsToReview({
  flags,
  onResolve,
}: {
  flags: readonly RetentionFlag[] | undefined;
  onResolve: (flagId: string) => void;
}) {
  return (
    <>
      <SubsectionTitle>{translate('À revoir')}</SubsectionTitle>
      {flags?.length === 0 && (
        <p className="text-ink-soft text-sm">{translate('Aucun signalement en attente.')}</p>
      )}
      <ul>
        {flags?.map((flag) => (
          <FlagRow key={flag.flagId} flag={flag} onResolve={() => onResolve(flag.flagId)} />
        ))}
      </ul>
    </>
  );
}

function FlagRow({ flag, onResolve }: { flag: RetentionFlag; onResolve: () => void }) {
  const { balance } = (flag.detail ?? {}) as { balance?: unknown };
  return (
    <li className="flex flex-wrap items-center justify-between gap-x-4 border-line border-t py-2">
      <p className="min-w-0">
        {RETENTION_FLAG_LABELS[flag.kind]}{' '}
        <span className="text-ink-soft text-sm">
          <bdi>{flag.customerName ?? flag.subjectId}</bdi>
          {typeof balance === 'string' && (
            <>
              {' '}
              · <Money value={balance} />
            </>
          )}{' '}
          · {formatShortDateTime(flag.flaggedAt)}
        </span>
      </p>
      <Button variant="ghost" onClick={onResolve}>
        {translate('Marquer comme revu')}
      </Button>
    </li>
  );
}
