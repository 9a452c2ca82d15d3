import { sizeOf } from '@kavru/checkout-engine/slices';

// The ustar format, as far as plain files with short names need it.

export interface TarEntry {
  name: string;
  data: readonly Uint8Array[];
  mtime?: Date;
}

const BLOCK = 512;
const MAX_NAME_BYTES = 100;
const CHECKSUM_AT = 148;

/** Files and archive are in pieces, and none is copied. */
export function writeTar(entries: readonly TarEntry[]): Uint8Array[] {
  const members = entries.flatMap(({ name, data, mtime = new Date() }) => {
    const size = sizeOf(data);
    return [header(name, size, mtime), ...data, Buffer.alloc((BLOCK - (size % BLOCK)) % BLOCK)];
  });
  return [...members, Buffer.alloc(2 * BLOCK)];
}

function header(name: string, size: number, mtime: Date): Buffer {
  if (Buffer.byteLength(name) > MAX_NAME_BYTES) throw new RangeError(`tar member name too long: ${name}`);
  const block = Buffer.alloc(BLOCK);
  block.write(name, 0);
  const [mode, owner, group] = [octal(0o644, 8), octal(0, 8), octal(0, 8)];
  block.write(mode + owner + group + octal(size, 12) + octal(Math.floor(mtime.getTime() / 1000), 12), 100);
  // The checksum counts its own place as blanks. The "0" behind it says "a plain file".
  block.write(`${' '.repeat(8)}0`, CHECKSUM_AT);
  block.write('ustar\u000000', 257);
  const checksum = block.reduce((sum, byte) => sum + byte, 0);
  block.write(octal(checksum, 7), CHECKSUM_AT);
  return block;
}

function octal(n: number, width: number): string {
  return `${n.toString(8).padStart(width - 1, '0')}\0`;
}
