/*
 * Compares a mobile money statement, chosen as a CSV file, with the payments that the till holds
 * for the same range. The card reads the file, sends its text together with the range, and keeps
 * the answer in its state. The file choice runs through useActions, which supplies the running
 * state that blocks the button and the refusal shown below it. Lines that could not be read are
 * listed first, then the answer is laid out in four sections.
 */
import { IconUpload } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { tillApi } from '../api/calls/till-api.ts';
import type { MobileMoneyRange, StatementMatch } from '../api/records/reports.ts';
import { markTranslatable, translate } from '../language/translate.ts';
import { readCsvText } from '../spreadsheets/csv-text.ts';
import { FileButton } from '../ui/forms/fields.tsx';
import { TableCard } from '../ui/lists/table-card.tsx';
import { Alert, Badge, Loading, type Tone } from '../ui/notices.tsx';
import { useActions } from '../ui/sending/use-actions.ts';
import { LongTable, MobileMoneyPaymentsTable, referenceColumn } from './mobile-money-payments.tsx';

/** The till closes the connection on a larger request, and nobody would learn why. */
const STATEMENT_MAX_BYTES = 2 * 1024 * 1024;
/**
 * Limits the list only, not the number in its heading: with 35 unread lines the heading says 35
 * and 20 are listed.
 */
const ERRORS_SHOWN = 20;

/**
 * Keyed by the reason in the answer of the till, so a further reason needs an entry here. The
 * texts are only marked at this point; translate runs when a row is drawn.
 */
const MISMATCH_REASON_LABELS = markTranslatable({
  amount: 'Montant différent',
  duplicate_in_statement: 'Référence en double dans le relevé',
});

export function StatementCard({ range, disabled }: { range: MobileMoneyRange; disabled: boolean }) {
  const [match, setMatch] = useState<StatementMatch>();
  const { running, refusal, refuse, run } = useActions();

  // The size is tested twice. The first test keeps a file that is too large from being read at
  // all; the second measures the request as it will be sent. A text of 2,097,000 bytes with 200
  // quotes passes the first, but its escaped form exceeds the limit of 2,097,152.
  async function compare(file: File): Promise<void> {
    // The old result goes first. Otherwise, after a refusal or a failed call, the sections of the
    // previous file would seem to belong to the new one.
    setMatch(undefined);
    const request = file.size <= STATEMENT_MAX_BYTES && { ...range, csvText: await readCsvText(file) };
    // Every quote and line break of the file takes one more byte on its way.
    if (request && new Blob([JSON.stringify(request)]).size <= STATEMENT_MAX_BYTES) {
      setMatch(await tillApi.matchMobileMoney(request));
    } else refuse(translate('Relevé trop volumineux : 2 Mo au plus.'));
  }

  return (
    <TableCard
      title={translate('Rapprocher avec un relevé')}
      sub={translate(
        "Exportez le relevé de l'opérateur en CSV (colonnes date, montant, référence) pour la même période. Rien n'est modifié : la caisse compare seulement les références.",
      )}
    >
      <div className="space-y-3 px-4 pb-4">
        <FileButton
          accept=".csv,text/csv"
          disabled={disabled || running !== null}
          onFile={(file) => run('compare', () => compare(file))}
        >
          <IconUpload aria-hidden size={18} />
          {translate('Choisir le relevé (.csv)')}
        </FileButton>
        {running && <Loading />}
        {refusal && <Alert>{refusal}</Alert>}
        {match && match.errors.length > 0 && <UnreadLines errors={match.errors} />}
      </div>
      {match && <MatchResultView match={match} />}
    </TableCard>
  );
}

/**
 * The messages are shown as the till words them, marked as English, and each takes its direction
 * from its own text.
 */
function UnreadLines({ errors }: { errors: StatementMatch['errors'] }) {
  return (
    <Alert tone="warn">
      <p className="font-bold">{translate('Lignes du relevé non lues : {n}', { n: errors.length })}</p>
      <ul lang="en">
        {errors.slice(0, ERRORS_SHOWN).map(({ line, message }) => (
          <li key={`${line} ${message}`} dir="auto">
            {message}
          </li>
        ))}
      </ul>
    </Alert>
  );
}

/**
 * Missing and extra are seen from the till: missing rows stand only in the statement, extra ones
 * only in the till. For matched pairs the till's side alone is drawn. Among the mismatches an
 * outgoing payment of 50.00 is written -50.00.
 */
function MatchResultView({ match: { matched, missing, extra, mismatched } }: { match: StatementMatch }) {
  return (
    <>
      <MatchSection title={translate('Rapprochés')} count={matched.length} tone="ok">
        <MobileMoneyPaymentsTable rows={matched.map(({ till }) => till)} />
      </MatchSection>
      <MatchSection title={translate('Dans le relevé seulement')} count={missing.length} tone="warn">
        <LongTable
          rows={missing}
          columns={(column) => [
            column.figure(translate('Ligne'), (row) => row.line, { right: false }),
            column.figure(translate('Date'), (row) => row.date, { right: false, secondary: true }),
            referenceColumn((row) => row.reference),
            column.money(translate('Montant'), (row) => row.amount, { strong: true }),
          ]}
        />
      </MatchSection>
      <MatchSection title={translate('Dans la caisse seulement')} count={extra.length} tone="warn">
        <MobileMoneyPaymentsTable rows={extra} />
      </MatchSection>
      <MatchSection title={translate('Écarts')} count={mismatched.length} tone="bad">
        <LongTable
          rows={mismatched}
          columns={(column) => [
            referenceColumn((row) => row.statement.reference),
            column.text(translate('Écart'), (row) => translate(MISMATCH_REASON_LABELS[row.reason])),
            column.money(translate('Caisse'), ({ till }) =>
              till.direction === 'out' ? `-${till.amount}` : till.amount,
            ),
            column.money(translate('Relevé'), (row) => row.statement.amount),
          ]}
        />
      </MatchSection>
    </>
  );
}

/** The tone is that of a section with rows. */
function MatchSection({
  title,
  count,
  tone,
  children,
}: {
  title: string;
  count: number;
  tone: Tone;
  children: ReactNode;
}) {
  // A section without rows keeps its heading, with a 0 in the ok tone, so an empty result is
  // visible as such.
  return (
    <section className="border-line border-t">
      <h3 className="flex items-center gap-2 px-4 py-3 font-bold">
        {title} <Badge tone={count > 0 ? tone : 'ok'}>{count}</Badge>
      </h3>
      {count > 0 && children}
    </section>
  );
}
