import type { IncomingMessage } from 'node:http';
import { toUSVString } from 'node:util';
import { isRecord, type JsonRecord } from '@kavru/domain/json-values';
import { HttpError } from './http-error.ts';

export const MAX_BODY = 2 * 1024 * 1024;

export async function readBody(req: IncomingMessage): Promise<JsonRecord> {
  const bytes = await readBytes(req, MAX_BODY);
  if (!bytes) throw new HttpError(413, 'payload_too_large', 'request body too large');
  const text = bytes.toString('utf8');
  const body: unknown = text === '' ? {} : parseSentJson(text);
  if (!isRecord(body)) throw new HttpError(400, 'bad_body', 'JSON object expected');
  return body;
}

export function parseSentJson(text: string): unknown {
  return JSON.parse(text, toStorable);
}

/** The store keeps half an emoji as another character. The audit trail would then no longer match what it signed. */
function toStorable(_name: string, value: unknown): unknown {
  return typeof value === 'string' ? toUSVString(value) : value;
}

/** Null for a body of more than `limit` bytes, whose rest stays unread. */
export async function readBytes(req: IncomingMessage, limit: number): Promise<Buffer | null> {
  const chunks: Buffer[] = [];
  let size = 0;
  // Reading stops at the limit, but the connection has to live until the refusal is on its way.
  for await (const chunk of req.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size > limit) return null;
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}
