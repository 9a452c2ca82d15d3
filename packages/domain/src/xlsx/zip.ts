/** Compresses bytes as raw deflate. The caller supplies it, so that this writer needs no library. */
export type DeflateRaw = (data: Uint8Array) => Uint8Array;

/** Content that the caller has packed already, with the CRC and size of what it was. */
export interface Deflated {
  deflated: Uint8Array;
  crc: number;
  size: number;
}

export interface ZipEntry {
  name: string;
  data: Uint8Array | Deflated;
}

interface PackedEntry {
  name: Uint8Array;
  content: Uint8Array;
  method: number;
  crc: number;
  size: number;
  offset: number;
}

const LOCAL_HEADER_SIZE = 30;
const CENTRAL_HEADER_SIZE = 46;
const END_RECORD_SIZE = 22;
const STORED = 0;
const DEFLATED = 8;
const VERSION = 20;
/** Every entry bears 1 January 1980, so that equal contents give equal files. */
const DOS_DATE = 0x0021;

let crcTable: Uint32Array | undefined;

/** The CRC-32 that ZIP and zlib use. */
export function crc32(bytes: Uint8Array): number {
  crcTable ??= buildCrcTable();
  let crc = 0xffffffff;
  for (const byte of bytes) crc = (crc >>> 8) ^ crcTable[(crc ^ byte) & 0xff]!;
  return (crc ^ 0xffffffff) >>> 0;
}

function buildCrcTable(): Uint32Array {
  return Uint32Array.from({ length: 256 }, (_, byte) => {
    let crc = byte;
    for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? (crc >>> 1) ^ 0xedb88320 : crc >>> 1;
    return crc;
  });
}

/** Packs the entries in the order given: each with its header, then the directory, then the end record. */
export function writeZip(entries: readonly ZipEntry[], deflateRaw?: DeflateRaw): Uint8Array {
  let offset = 0;
  const packed = entries.map((entry) => {
    const result = packEntry(entry, offset, deflateRaw);
    offset += LOCAL_HEADER_SIZE + result.name.length + result.content.length;
    return result;
  });
  const directorySize = packed.reduce((size, { name }) => size + CENTRAL_HEADER_SIZE + name.length, 0);

  const archive = new Uint8Array(offset + directorySize + END_RECORD_SIZE);
  const view = new DataView(archive.buffer);
  let directoryAt = offset;
  for (const entry of packed) {
    writeLocalHeader(view, entry);
    archive.set(entry.name, entry.offset + LOCAL_HEADER_SIZE);
    archive.set(entry.content, entry.offset + LOCAL_HEADER_SIZE + entry.name.length);
    writeCentralHeader(view, directoryAt, entry);
    archive.set(entry.name, directoryAt + CENTRAL_HEADER_SIZE);
    directoryAt += CENTRAL_HEADER_SIZE + entry.name.length;
  }
  writeEndRecord(view, { at: directoryAt, count: packed.length, directorySize, directoryOffset: offset });
  return archive;
}

function packEntry({ name, data }: ZipEntry, offset: number, deflateRaw?: DeflateRaw): PackedEntry {
  const place = { name: new TextEncoder().encode(name), offset };
  if ('deflated' in data)
    return { ...place, content: data.deflated, method: DEFLATED, crc: data.crc, size: data.size };
  const deflated = deflateRaw?.(data);
  const worthIt = deflated !== undefined && deflated.length < data.length;
  return {
    ...place,
    content: worthIt ? deflated : data,
    method: worthIt ? DEFLATED : STORED,
    crc: crc32(data),
    size: data.length,
  };
}

// All numbers are little-endian. Fields that stay 0 (flags, time, extra field, comment) are not written.

function writeLocalHeader(view: DataView, entry: PackedEntry): void {
  view.setUint32(entry.offset, 0x04034b50, true);
  view.setUint16(entry.offset + 4, VERSION, true);
  writeEntryFields(view, entry.offset + 8, entry);
}

function writeCentralHeader(view: DataView, at: number, entry: PackedEntry): void {
  view.setUint32(at, 0x02014b50, true);
  view.setUint16(at + 4, VERSION, true);
  view.setUint16(at + 6, VERSION, true);
  writeEntryFields(view, at + 10, entry);
  view.setUint32(at + 42, entry.offset, true);
}

/** Both headers describe the entry in the same words, from the compression method to the name's length. */
function writeEntryFields(view: DataView, at: number, entry: PackedEntry): void {
  view.setUint16(at, entry.method, true);
  view.setUint16(at + 4, DOS_DATE, true);
  view.setUint32(at + 6, entry.crc, true);
  view.setUint32(at + 10, entry.content.length, true);
  view.setUint32(at + 14, entry.size, true);
  view.setUint16(at + 18, entry.name.length, true);
}

function writeEndRecord(
  view: DataView,
  end: { at: number; count: number; directorySize: number; directoryOffset: number },
): void {
  view.setUint32(end.at, 0x06054b50, true);
  view.setUint16(end.at + 8, end.count, true);
  view.setUint16(end.at + 10, end.count, true);
  view.setUint32(end.at + 12, end.directorySize, true);
  view.setUint32(end.at + 16, end.directoryOffset, true);
}
