import type { IncomingMessage, ServerResponse } from 'node:http';

export const COOKIE = 'kavru_sid';
const ATTRIBUTES = 'HttpOnly; SameSite=Strict; Path=/';

/** The browser keeps the cookie until it closes; the session behind it ends by itself. */
export function setSessionCookie(res: ServerResponse, sessionId: string): void {
  res.setHeader('set-cookie', `${COOKIE}=${sessionId}; ${ATTRIBUTES}`);
}

export function clearSessionCookie(res: ServerResponse): void {
  res.setHeader('set-cookie', `${COOKIE}=; ${ATTRIBUTES}; Max-Age=0`);
}

export function readSessionCookie(req: IncomingMessage): string | null {
  const prefix = `${COOKIE}=`;
  const cookies = (req.headers.cookie ?? '').split(';').map((cookie) => cookie.trim());
  return cookies.find((cookie) => cookie.startsWith(prefix))?.slice(prefix.length) || null;
}
