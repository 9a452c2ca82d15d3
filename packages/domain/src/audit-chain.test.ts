/*
 * Checks that the hash of an audit row covers its detail as stored, and that `verifyAuditChain`
 * tells where a history was changed. `soundChain` links its rows with the same `auditChainHash`
 * that is under test, so the first test writes out the hashed text by hand. The later cases each
 * start from a fresh chain of five.
 */
import { describe, expect, it } from 'vitest';
import {
  AUDIT_GENESIS_HASH,
  auditChainHash,
  type StoredAuditChainRow,
  verifyAuditChain,
} from './audit-chain.ts';
import { sha256Hex } from './ids-and-hashes.ts';

function soundChain(length: number): StoredAuditChainRow[] {
  const rows: StoredAuditChainRow[] = [];
  for (let seq = 1; seq <= length; seq++) {
    // The keys of `detail` are out of alphabetical order and it holds an accent, so sorting or
    // escaping it anew would change the hash.
    const row = {
      seq,
      auditId: `a-${seq}`,
      tenantId: 't-1',
      deviceId: 'd-1',
      staffId: null,
      action: 'sale.posted',
      subjectType: 'sale',
      subjectId: `s-${seq}`,
      detail: '{"z":1,"a":"é"}',
      occurredAt: '2026-03-07T10:00:00.000Z',
    };
    const prevHash = rows.at(-1)?.hash ?? AUDIT_GENESIS_HASH;
    rows.push({ ...row, prevHash, hash: auditChainHash(prevHash, row) });
  }
  return rows;
}

it('hashes the detail as it is stored', () => {
  const row = soundChain(3)[2]!;
  const text = String.raw`[3,"a-3","t-1","d-1",null,"sale.posted","sale","s-3","{\"z\":1,\"a\":\"é\"}","2026-03-07T10:00:00.000Z"]`;
  expect(row.hash).toBe(sha256Hex(`${row.prevHash}\n${text}`));
  // A missing detail and an empty one must not share a hash.
  const withoutDetail = auditChainHash(row.prevHash, { ...row, detail: null });
  expect(withoutDetail).not.toBe(auditChainHash(row.prevHash, { ...row, detail: '' }));
});

describe('a changed history shows', () => {
  const edit = (row: StoredAuditChainRow) => ({ ...row, detail: '{"total":"0.00"}' });
  const rehash = (row: StoredAuditChainRow) => ({ ...row, hash: auditChainHash(row.prevHash, row) });

  // The number is the last `seq` up to which the chain holds. An edited row keeps its old hash and
  // fails itself; with a fresh hash it passes, and row 4 fails because its `prevHash` is still the
  // old one. Deleting row 3 shows at row 4 as a gap alone, without a broken link besides.
  it.each<[string, (rows: StoredAuditChainRow[]) => StoredAuditChainRow[], number, object[]]>([
    ['no row', () => [], 0, []],
    ['a sound chain', (rows) => rows, 5, []],
    [
      'a deleted row',
      (rows) => rows.toSpliced(2, 1),
      2,
      [{ seq: 4, kind: 'gap', missingFrom: 3, missingTo: 3 }],
    ],
    [
      'the first row deleted',
      (rows) => rows.slice(1),
      0,
      [{ seq: 2, kind: 'gap', missingFrom: 1, missingTo: 1 }],
    ],
    ['an edited row', (rows) => rows.with(2, edit(rows[2]!)), 2, [{ seq: 3, kind: 'hash_mismatch' }]],
    [
      'an edited row with a fresh hash',
      (rows) => rows.with(2, rehash(edit(rows[2]!))),
      3,
      [{ seq: 4, kind: 'link_mismatch' }],
    ],
    [
      'a chain with another beginning',
      (rows) => rows.with(0, rehash({ ...rows[0]!, prevHash: 'f'.repeat(64) })).slice(0, 1),
      0,
      [{ seq: 1, kind: 'link_mismatch' }],
    ],
  ])('%s', (_, tamper, verifiedThrough, breaks) => {
    expect(verifyAuditChain(tamper(soundChain(5)))).toEqual({ verifiedThrough, breaks });
  });
});
