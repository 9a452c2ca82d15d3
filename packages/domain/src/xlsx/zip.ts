/** Compresses bytes as raw deflate. The caller supplies it, so that this writer needs no library. */
export type DeflateRaw = (data: Uint8Array) => Uint8Array;

/** Content that the caller has packed already, in pieces, with the CRC and size of what it was. */
export interface Deflated {
  deflated: readonly Uint8Array[];
  crc: number;
  size: number;
}

export interface ZipEntry {
  name: string;
  data: Uint8Array | Deflated;
}

interface PackedEntry {
  name: Uint8Array;
  content: readonly Uint8Array[];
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

export function writeZip(entries: readonly ZipEntry[], deflateRaw?: DeflateRaw): Uint8Array {
  return joined(zipPieces(entries, deflateRaw));
}

/**
 * Packs the entries in the order given: each with its header, then the directory, then the end record. What was packed
 * already is not copied.
 */
export function zipPieces(entries: readonly ZipEntry[], deflateRaw?: DeflateRaw): Uint8Array[] {
  let offset = 0;
  const packed = entries.map((entry) => {
    const result = packEntry(entry, offset, deflateRaw);
    offset += LOCAL_HEADER_SIZE + result.name.length + lengthOf(result.content);
    return result;
  });
  const directory = packed.flatMap((entry) => [centralHeader(entry), entry.name]);
  return [
    ...packed.flatMap((entry) => [localHeader(entry), entry.name, ...entry.content]),
    ...directory,
    endRecord({ count: packed.length, directorySize: lengthOf(directory), directoryOffset: offset }),
  ];
}

export function joined(pieces: readonly Uint8Array[]): Uint8Array {
  const whole = new Uint8Array(lengthOf(pieces));
  let at = 0;
  for (const piece of pieces) {
    whole.set(piece, at);
    at += piece.length;
  }
  return whole;
}

function lengthOf(pieces: readonly Uint8Array[]): number {
  return pieces.reduce((length, piece) => length + piece.length, 0);
}

function packEntry({ name, data }: ZipEntry, offset: number, deflateRaw?: DeflateRaw): PackedEntry {
  const place = { name: new TextEncoder().encode(name), offset };
  if ('deflated' in data)
    return { ...place, content: data.deflated, method: DEFLATED, crc: data.crc, size: data.size };
  const deflated = deflateRaw?.(data);
  const worthIt = deflated !== undefined && deflated.length < data.length;
  return {
    ...place,
    content: [worthIt ? deflated : data],
    method: worthIt ? DEFLATED : STORED,
    crc: crc32(data),
    size: data.length,
  };
}

// All numbers are little-endian. Fields that stay 0 (flags, time, extra field, comment) are not written.

function localHeader(entry: PackedEntry): Uint8Array {
  const view = new DataView(new ArrayBuffer(LOCAL_HEADER_SIZE));
  view.setUint32(0, 0x04034b50, true);
  view.setUint16(4, VERSION, true);
  writeEntryFields(view, 8, entry);
  return new Uint8Array(view.buffer);
}

function centralHeader(entry: PackedEntry): Uint8Array {
  const view = new DataView(new ArrayBuffer(CENTRAL_HEADER_SIZE));
  view.setUint32(0, 0x02014b50, true);
  view.setUint16(4, VERSION, true);
  view.setUint16(6, VERSION, true);
  writeEntryFields(view, 10, entry);
  view.setUint32(42, entry.offset, true);
  return new Uint8Array(view.buffer);
}

/** Both headers describe the entry in the same words, from the compression method to the name's length. */
function writeEntryFields(view: DataView, at: number, entry: PackedEntry): void {
  view.setUint16(at, entry.method, true);
  view.setUint16(at + 4, DOS_DATE, true);
  view.setUint32(at + 6, entry.crc, true);
  view.setUint32(at + 10, lengthOf(entry.content), true);
  view.setUint32(at + 14, entry.size, true);
  view.setUint16(at + 18, entry.name.length, true);
}

function endRecord(end: { count: number; directorySize: number; directoryOffset: number }): Uint8Array {
  const view = new DataView(new ArrayBuffer(END_RECORD_SIZE));
  view.setUint32(0, 0x06054b50, true);
  view.setUint16(8, end.count, true);
  view.setUint16(10, end.count, true);
  view.setUint32(12, end.directorySize, true);
  view.setUint32(16, end.directoryOffset, true);
  return new Uint8Array(view.buffer);
}
