/*
 * Shows the audit journal as a table with a text filter, a choice of how many events to load, and
 * a refresh button. The chosen limit goes into the request, and the filter then narrows the loaded
 * events in the browser without asking the till again. Rows turn action and subject codes into
 * translated labels and flatten the free-form detail into one line of text. A code without a label
 * is shown as it is, so an unknown event still appears.
 */
import { foldText } from '@kavru/domain/text-folds';
import { IconList } from '@tabler/icons-react';
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { AuditEvent } from '../api/records/device.ts';
import { formatShortDateTime } from '../format/dates.ts';
import { translate } from '../language/translate.ts';
import { RefreshButton } from '../ui/buttons/refresh-button.tsx';
import { Select } from '../ui/forms/fields.tsx';
import { SearchField } from '../ui/forms/search-field.tsx';
import { Card, PageHeader } from '../ui/headers.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { EmptyState } from '../ui/notices.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { AUDIT_ACTION_LABELS, AUDIT_SUBJECT_LABELS } from './audit-labels.ts';

/**
 * The starting limit of the page must be one of these, since the select can only show a value that
 * has an option.
 */
const LIMITS = [100, 200, 500];

/** Who did what, and when. The filter looks only at what is loaded. */
export default function AuditPage() {
  const [limit, setLimit] = useState(200);
  const [filter, setFilter] = useState('');
  // The request reads `limit`, so `limit` also stands in the list beside it.
  const { data, error, loading, reload } = useApiData(() => tillApi.audit(limit), [limit]);
  const wanted = foldText(filter);
  // An event stays when its raw code, its translated label or the person's name contains the
  // wanted text; both sides are folded, so they are compared in the same form. `text &&` skips a
  // missing label and the null name of a system event. Before anything is loaded `shown` is
  // undefined, which differs from an empty list.
  const shown = data?.filter(({ action, staffName }) =>
    [action, labelIn(AUDIT_ACTION_LABELS, action), staffName].some(
      (text) => text && foldText(text).includes(wanted),
    ),
  );

  // An error takes the place of the table even when rows are loaded. An empty list has two titles,
  // depending on whether a filter is set. The refresh button shows its loading state only once
  // there is data, because `LoadState` covers the first load. The options have no `value` of their
  // own, so the select hands back their text and `Number` turns it into the limit.
  return (
    <>
      <PageHeader
        title={translate("Journal d'audit")}
        sub={translate('Qui a fait quoi, et quand. Le journal ne peut être ni modifié ni effacé.')}
      />
      <Card className="p-0">
        <div className="flex flex-wrap items-center gap-x-4 gap-y-2 p-3">
          <SearchField
            className="w-full sm:me-auto sm:w-80"
            aria-label={translate('Filtrer')}
            placeholder={translate('Filtrer : action ou personne')}
            value={filter}
            onChange={setFilter}
          />
          <span className="flex items-center gap-2 text-sm">
            {translate('Afficher')}
            <Select
              aria-label={translate('Afficher')}
              className="w-24"
              value={limit}
              onChange={({ target }) => setLimit(Number(target.value))}
            >
              {LIMITS.map((count) => (
                <option key={count}>{count}</option>
              ))}
            </Select>
          </span>
          <RefreshButton variant="ghost" loading={loading && data !== undefined} onClick={reload} />
        </div>
        {error !== undefined || !shown ? (
          <LoadState data={shown} error={error} className="m-3" />
        ) : shown.length === 0 ? (
          <EmptyState
            icon={<IconList size={28} />}
            title={filter ? translate('Aucun événement ne correspond') : translate('Aucun événement')}
          />
        ) : (
          <Table>
            <thead>
              <tr>
                <TableHeaderCell>{translate('Date')}</TableHeaderCell>
                <TableHeaderCell>{translate('Personne')}</TableHeaderCell>
                <TableHeaderCell>{translate('Action')}</TableHeaderCell>
                <TableHeaderCell secondary>{translate('Objet')}</TableHeaderCell>
                <TableHeaderCell secondary>{translate('Détails')}</TableHeaderCell>
              </tr>
            </thead>
            <tbody>
              {shown.map((event) => (
                <EventRow key={event.auditId} event={event} />
              ))}
            </tbody>
          </Table>
        )}
      </Card>
    </>
  );
}

/**
 * The detail cell cuts long text off, so the same text is also its `title` and can be read whole
 * by hovering. A null name means that no person acted, and is shown as the system.
 */
function EventRow({ event: { occurredAt, staffName, action, subjectType, detail } }: { event: AuditEvent }) {
  const details = auditDetailText(detail);
  return (
    <TableRow>
      <TableCell mono className="min-w-22 sm:whitespace-nowrap">
        {formatShortDateTime(occurredAt)}
      </TableCell>
      <TableCell>
        {staffName === null ? (
          <span className="text-ink-soft">{translate('Système')}</span>
        ) : (
          <bdi>{staffName}</bdi>
        )}
      </TableCell>
      <TableCell className="font-semibold">
        {labelIn(AUDIT_ACTION_LABELS, action) ?? (
          <LeftToRight className="wrap-anywhere text-xs">{action}</LeftToRight>
        )}
      </TableCell>
      <TableCell secondary>{labelIn(AUDIT_SUBJECT_LABELS, subjectType) ?? subjectType}</TableCell>
      <TableCell secondary>
        <div dir="ltr" title={details} className="w-72 truncate text-ink-soft text-xs rtl:text-right">
          {details || '—'}
        </div>
      </TableCell>
    </TableRow>
  );
}

/**
 * Translates while rendering, as the maps hold untranslated labels. An unknown code gives
 * undefined, so that callers can fall back with `??`.
 */
function labelIn(labels: ReadonlyMap<string, string>, code: string): string | undefined {
  const label = labels.get(code);
  return label && translate(label);
}

/**
 * Turns a detail of unknown shape into one line: `{ quantity: 2, tags: ['a'] }` becomes `quantity:
 * 2 · tags: ["a"]`. Nothing, or an object without entries, gives an empty text, for which the row
 * shows a dash.
 */
function auditDetailText(detail: unknown): string {
  if (detail === null || detail === undefined) return '';
  // Becoming text here keeps a detail of 0 or false visible: `"0"` is truthy, so the row's `||`
  // does not replace it with the dash.
  if (typeof detail !== 'object') return String(detail);
  // Nested values go through JSON, since a template would print them as `[object Object]`. A null
  // value also counts as an object and comes out as `null`.
  return Object.entries(detail)
    .map(([key, value]) => `${key}: ${typeof value === 'object' ? JSON.stringify(value) : value}`)
    .join(' · ');
}
