import { createServer } from 'node:http';
import { base32Decode, hotp, STEP_SECONDS } from '@kavru/checkout-engine/staff/one-time-codes';
import { sha256Hex } from '@kavru/domain/ids-and-hashes';
import { listenNear } from '@kavru/till-server/http/listen';
import { namesOwnHost } from '@kavru/till-server/http/request-gate';

/**
 * Stands in for the app on the owner's telephone: a page with the code of the moment. Backup codes would be used up
 * after ten sign-ins. Gives the page's address, which nobody can guess and which is the same at every start.
 */
export async function startAuthenticator(secret: string, port: number): Promise<string> {
  const path = `/${sha256Hex(`page of ${secret}`).slice(0, 16)}`;
  const server = createServer((request, response) => {
    if (request.url !== path || !namesOwnHost(request)) return void response.writeHead(404).end();
    const now = Date.now() / 1000;
    response
      .writeHead(200, {
        'content-type': 'text/plain; charset=utf-8',
        'cache-control': 'no-store',
        'x-content-type-options': 'nosniff',
        'x-frame-options': 'DENY',
        refresh: String(Math.ceil(STEP_SECONDS - (now % STEP_SECONDS))),
      })
      .end(pageText(secret, Math.floor(now / STEP_SECONDS)));
  });
  return `http://127.0.0.1:${await listenNear(server, port)}${path}`;
}

function pageText(secret: string, step: number): string {
  return `The owner's code: ${hotp(base32Decode(secret), step)}

The till takes each code once. This page shows a new one every ${STEP_SECONDS} seconds.

For the same codes in an authenticator app, add an account there with this key:
${secret.replace(/.{4}(?=.)/g, '$& ')}
`;
}
