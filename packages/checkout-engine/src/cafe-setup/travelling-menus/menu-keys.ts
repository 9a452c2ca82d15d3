import { createHash, createPublicKey, generateKeyPairSync, verify } from 'node:crypto';
import type { Db } from '../../store/db.ts';

/** The key that signs this till's menu files. Only its public half ever leaves the database. */
interface MenuKey {
  /** SPKI DER in base64. */
  publicKey: string;
  /** PKCS#8 PEM. */
  privateKey: string;
}

const KEY =
  'SELECT public_key AS publicKey, private_key AS privateKey FROM cafe_menu_key WHERE tenant_id = ?';
const INSERT_KEY =
  'INSERT INTO cafe_menu_key (tenant_id, public_key, private_key, created_at) VALUES (?, ?, ?, ?)';

/** Made at the first export, and never replaced. */
export function menuKeyInTx(db: Db, tenantId: string): MenuKey {
  const stored = db.get<MenuKey>(KEY, tenantId);
  if (stored) return stored;
  const pair = generateKeyPairSync('ed25519');
  const publicKey = pair.publicKey.export({ type: 'spki', format: 'der' }).toString('base64');
  const privateKey = pair.privateKey.export({ type: 'pkcs8', format: 'pem' }).toString();
  db.run(INSERT_KEY, tenantId, publicKey, privateKey, new Date().toISOString());
  return { publicKey, privateKey };
}

/** Short enough for two people to compare, such as "3F2A-91C0-7B44-E8D1". */
export function menuKeyFingerprint(publicKey: string): string {
  const digest = createHash('sha256').update(publicKey, 'base64').digest('hex').toUpperCase();
  return [0, 4, 8, 12].map((start) => digest.slice(start, start + 4)).join('-');
}

/** Null before the till's first export. */
export function ownMenuKeyFingerprint(db: Db, tenantId: string): string | null {
  const key = db.get<MenuKey>(KEY, tenantId);
  return key ? menuKeyFingerprint(key.publicKey) : null;
}

/** The public key (PEM) that the cloud's menus must be signed with, as the host handed it on; null without one. */
export function pinnedCloudMenuKey(): string | null {
  return process.env.KAVRU_CLOUD_MENU_KEY || null;
}

/** False too for a key that cannot be read, and for one of another kind, which `verify` alone would accept. */
export function isSignedWith(
  publicKey: Parameters<typeof createPublicKey>[0],
  message: Uint8Array,
  signature: Uint8Array,
): boolean {
  try {
    const key = createPublicKey(publicKey);
    return key.asymmetricKeyType === 'ed25519' && verify(null, message, key, signature);
  } catch {
    return false;
  }
}
