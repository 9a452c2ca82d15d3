import { deflateRawSync } from 'node:zlib';
import { detectCsvDelimiter } from '@kavru/domain/csv';
import { xlsxFromCsv } from '@kavru/domain/xlsx/workbook';
import { RawResponse } from '../http/raw-response.ts';
import { attachment } from './attachment.ts';

export const XLSX_CONTENT_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';

/** Every CSV file can also be had as a workbook, without its route knowing. Other answers stay as they are. */
export function maybeXlsx(answer: RawResponse, query: URLSearchParams): RawResponse {
  const { body, headers, status } = answer;
  if (query.get('format') !== 'xlsx' || status !== 200) return answer;
  if (!/^text\/csv\b/.test(headers['content-type'] ?? '')) return answer;

  const csv = typeof body === 'string' ? body : Buffer.from(body).toString('utf8');
  const filename = /filename="([^"]*)"/.exec(headers['content-disposition'] ?? '')?.[1] ?? 'export.csv';
  const name = filename.replace(/\.csv$/i, '');
  const bytes = xlsxFromCsv(csv, detectCsvDelimiter(csv), name.replace(/^kavru-/, ''), {
    deflateRaw: deflateRawSync,
  });
  const workbook = attachment(bytes, `${name}.xlsx`, XLSX_CONTENT_TYPE);
  return new RawResponse(workbook.body, { ...headers, ...workbook.headers });
}
