import { type RawBody, RawResponse } from '../http/raw-response.ts';

export const CSV_TYPE = 'text/csv; charset=utf-8';
export const JSON_TYPE = 'application/json; charset=utf-8';

/** A file that the browser saves instead of showing it. */
export function attachment(body: RawBody, filename: string, contentType: string): RawResponse {
  return new RawResponse(body, {
    'content-type': contentType,
    'content-disposition': `attachment; filename="${filename.replace(/[^A-Za-z0-9_.-]/gu, '_')}"`,
    'cache-control': 'no-store',
    'x-content-type-options': 'nosniff',
  });
}
