import { createHash } from 'node:crypto';
import type { Sliced } from '@kavru/checkout-engine/slices';
import type { CsvDelimiter } from '@kavru/domain/csv';
import { EXPORT_KINDS, type ExportFile, exportCsv } from './export-files.ts';
import type { ExportSource } from './export-source.ts';
import { writeTar } from './tar.ts';

/**
 * Every file of a period in one, behind a manifest by which each can be checked. The manifest comes first and
 * knows all digests, so nothing can be sent before the last file is written: the archive is held in memory, once.
 */
export function* exportArchive(
  source: ExportSource,
  delimiter: CsvDelimiter,
  { storeName, generatedAt }: { storeName: string; generatedAt: Date },
): Sliced<ExportFile> {
  const { tenantId, registerId, from, to } = source;
  const members: (ExportFile & { rows: number; sha256: string })[] = [];
  for (const kind of EXPORT_KINDS) {
    const file = yield* exportCsv(kind, source, delimiter);
    if (kind === 'tips' && !source.tipsOn && file.rows === 0) continue;
    members.push({ ...file, sha256: yield* digestOf(file.data) });
  }
  const manifest = {
    kind: 'kavru-archive',
    version: 1,
    store: storeName,
    tenantId,
    registerId,
    range: { from, to },
    generatedAt: generatedAt.toISOString(),
    delimiter,
    files: members.map(({ name, rows, sha256 }) => ({ name, rows, sha256 })),
  };
  const first = { name: 'manifest.json', data: [Buffer.from(`${JSON.stringify(manifest, null, 2)}\n`)] };
  const data = writeTar([first, ...members].map((member) => ({ ...member, mtime: generatedAt })));
  return { name: `kavru-archive-${from}_${to}.tar`, data };
}

function* digestOf(pieces: readonly Uint8Array[]): Sliced<string> {
  const hash = createHash('sha256');
  for (const piece of pieces) {
    hash.update(piece);
    yield;
  }
  return hash.digest('hex');
}
