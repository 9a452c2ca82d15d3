/*
 * Keeps a tenant's LAN identity, which is a private key, its certificate and the certificate's
 * fingerprint. `getLanIdentity` reads the stored row, or makes and stores one if there is none.
 * Issuing a pairing code calls it within a transaction that is already open, while `lanIdentity`
 * opens one for callers that have none.
 */
import { createPrivateKey } from 'node:crypto';
import type { Db } from '../../store/db.ts';
import { withTransaction } from '../../store/transaction.ts';
import { instantAt } from '../till-action.ts';
import { type LanIdentity, newLanIdentity } from './till-certificate.ts';

const SELECT_IDENTITY = `SELECT private_key_pem AS privateKeyPem, cert_der_b64 AS certificate, fingerprint
  FROM lan_identity WHERE tenant_id = ?`;
const INSERT_IDENTITY = `INSERT INTO lan_identity (tenant_id, private_key_pem, cert_der_b64, fingerprint, created_at)
  VALUES (?, ?, ?, ?, ?)`;

/** Inside the caller's transaction. Made on first use and never replaced: every paired device has pinned it. */
export function getLanIdentity(db: Db, tenantId: string, now: number = Date.now()): LanIdentity {
  const row = db.get<Omit<LanIdentity, 'certDer'> & { certificate: string }>(SELECT_IDENTITY, tenantId);
  if (!row) {
    const made = newLanIdentity(now);
    const certificate = made.certDer.toString('base64');
    // The certificate is stored as base64 text and decoded again on reading, so both paths return
    // the same shape.
    db.run(INSERT_IDENTITY, tenantId, made.privateKeyPem, certificate, made.fingerprint, instantAt(now));
    return made;
  }
  const { privateKeyPem, certificate, fingerprint } = row;
  // A damaged key fails here, and not at every connection.
  createPrivateKey(privateKeyPem);
  return { privateKeyPem, certDer: Buffer.from(certificate, 'base64'), fingerprint };
}

export function lanIdentity(db: Db, tenantId: string): LanIdentity {
  return withTransaction(db, () => getLanIdentity(db, tenantId));
}
