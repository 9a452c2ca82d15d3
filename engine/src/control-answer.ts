import type { ServerResponse } from 'node:http';

/** What the control service answers to the host application. */
export interface ControlAnswer {
  status: number;
  body: object;
}

export function refusal(status: number, error: string): ControlAnswer {
  return { status, body: { error } };
}

export function send(response: ServerResponse, { status, body }: ControlAnswer): void {
  // After a request that was refused unread, the connection is of no more use.
  const headers = { 'content-type': 'application/json', 'cache-control': 'no-store', connection: 'close' };
  response.writeHead(status, headers).end(JSON.stringify(body));
}
