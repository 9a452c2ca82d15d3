/*
 * Checks, stores and returns the photo of an expense receipt. Reading the input touches no
 * database, so it can be done before a transaction opens; the insert then runs inside the
 * caller's.
 */
import { type ImageType, productImageType } from '@kavru/domain/product-image';
import type { Db } from '../store/db.ts';
import { getExpense } from './expense-records.ts';

/** The picture of the paper that an expense came with. It never leaves the till. */
export interface ReceiptPhoto {
  /** Told by the bytes, whatever the sender declared. */
  contentType: ImageType;
  bytes: Uint8Array;
}

const EXPENSE_RECEIPT_MAX_BYTES = 512 * 1024;
/**
 * Base64 writes 3 bytes as 4 characters: 524,288 bytes take 174,763 groups, or 699,052 characters,
 * and the spare 4 make 699,056. Longer text is refused before it is decoded.
 */
const MAX_BASE64_LENGTH = Math.ceil(EXPENSE_RECEIPT_MAX_BYTES / 3) * 4 + 4;

/** Takes base64, bare or as a data URL. */
export function readReceiptPhoto(value: unknown): ReceiptPhoto | null {
  if (value === undefined || value === null || value === '') return null;
  if (typeof value !== 'string') throw new RangeError('receipt must be a base64 image');
  // Without a comma, indexOf gives -1 and the slice starts at 0; the colon of "data:" then fails
  // the base64 test.
  const base64 = value.startsWith('data:') ? value.slice(value.indexOf(',') + 1) : value;
  if (base64.length > MAX_BASE64_LENGTH) throw new RangeError('receipt photo larger than 512 KB');
  // Buffer.from does not throw on characters outside the alphabet, so bad text has to be caught
  // here.
  if (!/^[A-Za-z0-9+/]*={0,2}$/.test(base64)) throw new RangeError('receipt is not valid base64');
  const bytes = Buffer.from(base64, 'base64');
  const contentType = productImageType(bytes);
  if (contentType === null) throw new RangeError('receipt photo must be JPEG, PNG or WebP');
  return { contentType, bytes };
}

const INSERT_PHOTO = 'INSERT INTO expense_receipt (expense_id, content_type, bytes) VALUES (?, ?, ?)';
const PHOTO = 'SELECT content_type AS contentType, bytes FROM expense_receipt WHERE expense_id = ?';

export function keepReceiptPhotoInTx(db: Db, expenseId: string, photo: ReceiptPhoto): void {
  db.run(INSERT_PHOTO, expenseId, photo.contentType, photo.bytes);
}

export function getExpenseReceipt(db: Db, tenantId: string, expenseId: string): ReceiptPhoto | null {
  // Called for its refusal only. The photo is queried by expense id alone, and this lookup is what
  // ties it to the tenant.
  getExpense(db, tenantId, expenseId);
  return db.get<ReceiptPhoto>(PHOTO, expenseId) ?? null;
}
