import { crc32 } from '@kavru/domain/xlsx/zip';
import { XlsxError } from './xlsx-error.ts';

const LOCAL_HEADER = 0x04034b50;
const CENTRAL_HEADER = 0x02014b50;
const END_RECORD = 0x06054b50;
const END_RECORD_BYTES = 22;
const COMMENT_BYTES_MAX = 0xffff;
const STORED = 0;
const DEFLATED = 8;

type Bytes = Uint8Array<ArrayBuffer>;

export interface ZipLimits {
  maxEntries: number;
  /** For all the parts that are read, together: a small file must not claim the device's memory. */
  maxInflatedBytes: number;
}

interface Entry {
  flags: number;
  method: number;
  crc: number;
  compSize: number;
  size: number;
  localOffset: number;
}

const viewOf = (bytes: Bytes) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
const corrupt = (message: string) => new XlsxError('corrupt', message);
const inflatesTooFar = () => new XlsxError('too_large', 'the workbook inflates beyond the size limit');

export function isZip(bytes: Bytes): boolean {
  return bytes.length >= 4 && viewOf(bytes).getUint32(0, true) === LOCAL_HEADER;
}

/** Gives the text of a part by its name, or nothing when the archive has none of that name. */
export function openZip(bytes: Bytes, limits: ZipLimits): (name: string) => Promise<string | undefined> {
  const directory = readZipDirectory(bytes, limits.maxEntries);
  let budget = limits.maxInflatedBytes;
  return async (name) => {
    const entry = directory.get(name);
    if (!entry) return undefined;
    const data = packedBytes(bytes, name, entry);
    const output = entry.method === STORED ? data : await inflateRawLimited(data, budget);
    budget -= output.length;
    if (budget < 0) throw inflatesTooFar();
    if (output.length !== entry.size || crc32(output) !== entry.crc) throw corrupt(`${name} is damaged`);
    return new TextDecoder().decode(output);
  };
}

function readZipDirectory(bytes: Bytes, maxEntries: number): Map<string, Entry> {
  const view = viewOf(bytes);
  const u16 = (at: number) => view.getUint16(at, true);
  const u32 = (at: number) => view.getUint32(at, true);

  let end = bytes.length - END_RECORD_BYTES;
  const earliest = Math.max(0, end - COMMENT_BYTES_MAX);
  while (end >= earliest && u32(end) !== END_RECORD) end -= 1;
  if (end < earliest) throw corrupt('no end of central directory');

  const count = u16(end + 10);
  let at = u32(end + 16);
  if (count === 0xffff || at === 0xffffffff)
    throw new XlsxError('unsupported', 'ZIP64 workbooks are not supported');
  if (count > maxEntries) throw new XlsxError('too_large', `more than ${maxEntries} entries`);
  if (at + u32(end + 12) > end) throw corrupt('central directory out of bounds');

  const entries = new Map<string, Entry>();
  for (let read = 0; read < count; read += 1) {
    if (at + 46 > end || u32(at) !== CENTRAL_HEADER) throw corrupt('bad central directory entry');
    const nameEnd = at + 46 + u16(at + 28);
    if (nameEnd > end) throw corrupt('entry name out of bounds');
    const name = new TextDecoder().decode(bytes.subarray(at + 46, nameEnd));
    entries.set(name.replaceAll('\\', '/').replace(/^\/+/, ''), {
      flags: u16(at + 8),
      method: u16(at + 10),
      crc: u32(at + 16),
      compSize: u32(at + 20),
      size: u32(at + 24),
      localOffset: u32(at + 42),
    });
    at = nameEnd + u16(at + 30) + u16(at + 32);
  }
  return entries;
}

/** The sizes are the directory's: a local header may leave its own empty. */
function packedBytes(bytes: Bytes, name: string, { flags, method, compSize, localOffset }: Entry): Bytes {
  if (flags & 1) throw new XlsxError('unsupported', 'password-protected workbooks are not supported');
  const view = viewOf(bytes);
  if (localOffset + 30 > bytes.length || view.getUint32(localOffset, true) !== LOCAL_HEADER) {
    throw corrupt(`bad local header for ${name}`);
  }
  const start =
    localOffset + 30 + view.getUint16(localOffset + 26, true) + view.getUint16(localOffset + 28, true);
  if (start + compSize > bytes.length) throw corrupt(`${name} is truncated`);
  if (method !== STORED && method !== DEFLATED)
    throw new XlsxError('unsupported', `compression method ${method} is not supported`);
  return bytes.subarray(start, start + compSize);
}

async function inflateRawLimited(data: Bytes, limit: number): Promise<Bytes> {
  const reader = new Blob([data]).stream().pipeThrough(rawDeflateDecoder()).getReader();
  const chunks: Bytes[] = [];
  let total = 0;
  while (total <= limit) {
    const { done, value } = await reader.read().catch(() => {
      throw corrupt('a part of the workbook could not be decompressed');
    });
    if (done) return new Uint8Array(await new Blob(chunks).arrayBuffer());
    chunks.push(value);
    total += value.length;
  }
  await reader.cancel();
  throw inflatesTooFar();
}

function rawDeflateDecoder(): DecompressionStream {
  try {
    return new DecompressionStream('deflate-raw');
  } catch {
    throw new XlsxError('unsupported', 'this browser cannot read Excel files');
  }
}
