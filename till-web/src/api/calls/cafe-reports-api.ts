import type { Period } from '../periods.ts';
import { addressOf, tillRequests } from '../request.ts';

const call = tillRequests({ sessionAware: false, announcing: false });

export const cafeReportsApi = {
  get: ({ from, to }: Period, sections: readonly string[], compare?: 'previous') =>
    call('GET /api/reports/cafe', { from, to, sections: sections.join(), compare }),
  restaurant: ({ from, to }: Period) => call('GET /api/reports/restaurant', { from, to }),
};

export type FileFormat = 'xlsx' | 'semicolon' | 'comma';

export function cafeReportFileUrl(
  kind: string,
  period: Period,
  format: FileFormat,
  compare?: 'previous',
): string {
  return addressOf('GET /api/reports/cafe/:file', { ...fileFields(kind, period, format), compare });
}

export function restaurantReportFileUrl(kind: string, period: Period, format: FileFormat): string {
  return addressOf('GET /api/reports/restaurant/:file', fileFields(kind, period, format));
}

function fileFields(kind: string, { from, to }: Period, format: FileFormat) {
  const delimiter = format === 'xlsx' ? 'semicolon' : format;
  return { file: `${kind}.csv`, from, to, delimiter, ...(format === 'xlsx' && { format }) };
}
