/*
 * Gives report tables their download links and lets the user pick the file format. The period and
 * format travel through the ReportFiles context, so a card deep in a tab only has to name its kind
 * of file. ReportDownload reads them and builds the address; FileCard and SummaryLine place that
 * link beside a table or below the key figures.
 */
import { createContext, type ReactNode, useContext } from 'react';
import {
  cafeReportFileUrl,
  type FileFormat,
  restaurantReportFileUrl,
} from '../../api/calls/cafe-reports-api.ts';
import type { Period } from '../../api/periods.ts';
import { translate } from '../../language/translate.ts';
import { DownloadLink } from '../../ui/buttons/download-link.tsx';
import { Select } from '../../ui/forms/fields.tsx';
import { ReportCard, type ReportCardProps } from '../report-parts.tsx';

/** For which days, and in which form, the tables on the screen are downloaded. */
export const ReportFiles = createContext<{ period: Period; format: FileFormat }>({
  period: { from: '', to: '' },
  format: 'semicolon',
});

/**
 * The prefix is more than a name: ReportDownload uses it to choose which function builds the
 * address.
 */
type FileKind = `cafe-${string}` | `restaurant-${string}`;

export function FileFormatSelect({
  value,
  onChange,
}: {
  value: FileFormat;
  /**
   * The chosen format is held by the parent, which must pass it back as value for the list to
   * change. The cast in the handler checks nothing, so the option values have to match FileFormat
   * exactly.
   */
  onChange: (format: FileFormat) => void;
}) {
  const hint = translate('Pour Excel, prenez plutôt le format Excel.');
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the list is a select.
    <label title={hint} className="flex items-center gap-2 whitespace-nowrap font-semibold text-sm">
      {translate('Format des fichiers')}
      <Select
        className="w-auto grow font-normal text-sm"
        aria-description={hint}
        value={value}
        onChange={(event) => onChange(event.target.value as FileFormat)}
      >
        <option value="xlsx">{translate('Excel (.xlsx)')}</option>
        <option value="semicolon">{translate('Point-virgule (;)')}</option>
        <option value="comma">{translate('Virgule (,)')}</option>
      </Select>
    </label>
  );
}

export function ReportDownload({
  kind,
  label,
  compare,
  children,
}: {
  kind: FileKind;
  /** What the file holds, for screen readers. */
  label: string;
  /**
   * Used for café files only; the restaurant address is built without it.
   */
  compare?: 'previous' | undefined;
  /** In place of the format's name. */
  children?: ReactNode;
}) {
  const { period, format } = useContext(ReportFiles);
  // A kind has one of two prefixes, so whatever isn't a café file is a restaurant file.
  const href = kind.startsWith('cafe-')
    ? cafeReportFileUrl(kind, period, format, compare)
    : restaurantReportFileUrl(kind, period, format);
  // Given children are the visible text, and the label alone is then read aloud. Otherwise the
  // link shows a short name, "CSV" for both the semicolon and the comma format, and the spoken
  // label says what is downloaded.
  return (
    <span className="shrink-0 print:hidden">
      <DownloadLink href={href} aria-label={children ? label : `${translate('Télécharger')} — ${label}`}>
        {children ?? (format === 'xlsx' ? 'Excel' : 'CSV')}
      </DownloadLink>
    </span>
  );
}

/** A table of the report, with its file. */
export function FileCard<Row>({ kind, ...card }: Omit<ReportCardProps<Row>, 'action'> & { kind: FileKind }) {
  return <ReportCard {...card} action={<ReportDownload kind={kind} label={card.title} />} />;
}

/** The sentences below the key figures, and the file of those figures. */
export function SummaryLine({
  kind,
  compare,
  children,
}: {
  kind: FileKind;
  compare?: 'previous' | undefined;
  children: ReactNode;
}) {
  // Serves both as the text beside the link and as the link's spoken label.
  const label = translate('CSV résumé');
  return (
    <div className="flex flex-wrap items-center justify-between gap-x-6 gap-y-2 text-ink-soft text-sm">
      <div className="min-w-0 grow basis-80 space-y-1">{children}</div>
      <div className="flex items-center gap-2 print:hidden">
        {label}
        <ReportDownload kind={kind} label={label} compare={compare} />
      </div>
    </div>
  );
}
