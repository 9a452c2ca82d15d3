import { deflateRawSync, inflateRawSync } from 'node:zlib';
import { toCsv } from '@kavru/domain/csv';
import { xlsxFromCsv } from '@kavru/domain/xlsx/workbook';
import { expect, it, test } from 'vitest';
import { RawResponse } from '../http/raw-response.ts';
import { attachment } from './attachment.ts';
import { maybeXlsx, XLSX_CONTENT_TYPE } from './workbook.ts';

const ROWS = [
  ['été', '-12.50'],
  ['x', '1,5'],
];
const NAME = 'kavru-customer-ledger-2026-01-01_2026-01-31.csv';
const CSV_TYPE = 'text/csv; charset=utf-8';
const asWorkbook = new URLSearchParams({ format: 'xlsx' });

it('sends a file under a name that every system takes', () => {
  const { headers } = attachment('', 'reçu du "15"/01.csv', 'text/csv');
  expect(headers['content-disposition']).toBe('attachment; filename="re_u_du__15__01.csv"');
});

it.each([',', ';'])('gives a file with "%s" between its columns as a workbook too', async (delimiter) => {
  const csv = toCsv(['nom', 'montant'], ROWS, delimiter);
  const file = attachment(Buffer.from(csv), NAME, CSV_TYPE);
  const answer = await maybeXlsx(new RawResponse(file.body, { ...file.headers, 'x-rows': '2' }), asWorkbook);
  expect(answer.headers).toEqual({
    ...file.headers,
    'content-type': XLSX_CONTENT_TYPE,
    'content-disposition': `attachment; filename="${NAME.replace('.csv', '.xlsx')}"`,
    'x-rows': '2',
  });
  const workbook = Buffer.concat(answer.body as Uint8Array[]);
  expect(workbook.subarray(0, 2).toString()).toBe('PK');
  expect(workbook.length).toBeLessThan(xlsxFromCsv(csv, delimiter, 'x').length);
  expect(workbook.includes('xl/worksheets/sheet1.xml')).toBe(true);
});

test.each([
  ['nobody asked for a workbook', attachment('a', 'a.csv', CSV_TYPE), 'XLSX'],
  ['it is no table', attachment('a', 'a.tar', 'application/x-tar'), 'xlsx'],
  ['it is an error', new RawResponse('a', { 'content-type': CSV_TYPE }, 404), 'xlsx'],
])('the file stays as it is when %s', async (_why, answer, format) => {
  expect(await maybeXlsx(answer, new URLSearchParams({ format }))).toBe(answer);
});

it('converts a long file piece by piece into the sheet that it would be in one go', async () => {
  const rows = Array.from({ length: 3000 }, (_, index) => [
    `é "${index}"\n${'\n'.repeat(30)};`,
    `-${index}.50`,
  ]);
  const csv = toCsv(['nom', 'montant'], rows);
  expect(await sheetFrom(csv)).toEqual(sheetOf(xlsxFromCsv(csv, ';', 'a', { deflateRaw: deflateRawSync })));
});

it.each([
  ['telephone', '771234567', '<t xml:space="preserve">771234567</t>'],
  ['code_barres', '40170725', '<t xml:space="preserve">40170725</t>'],
  ['ca_ht', '-1234567890', '<v>-1234567890</v>'],
  ['sku', '1.10', '<t xml:space="preserve">1.10</t>'],
  ['ticket', '1234567890', '<t xml:space="preserve">1234567890</t>'],
])('takes a number for what the title says: %s %s', async (title, cell, written) => {
  expect((await sheetFrom(toCsv(['nom', title], [['x', cell]]))).xml).toContain(written);
});

async function sheetFrom(csv: string) {
  const { body } = await maybeXlsx(attachment(csv, 'a.csv', CSV_TYPE), asWorkbook);
  return sheetOf(Buffer.concat(body as Uint8Array[]));
}

function sheetOf(workbook: Uint8Array) {
  const bytes = Buffer.from(workbook);
  const name = 'xl/worksheets/sheet1.xml';
  const at = bytes.indexOf(name);
  const xml = inflateRawSync(bytes.subarray(at + name.length)).toString();
  return { xml, crc: bytes.readUInt32LE(at - 16), size: bytes.readUInt32LE(at - 8) };
}
