import { once } from 'node:events';
import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';

/** Opens the server to this device alone. Gives the port that it got: with port 0 that is any free one. */
export async function listen(server: Server, port: number): Promise<number> {
  const listening = once(server, 'listening');
  server.listen(port, '127.0.0.1');
  await listening;
  return (server.address() as AddressInfo).port;
}

/** The second is how Windows refuses a port that it keeps for itself. */
const PORT_TAKEN = ['EADDRINUSE', 'EACCES'];

/** `listen`, but any free port will do when the wanted one is taken. */
export async function listenNear(server: Server, port: number): Promise<number> {
  try {
    return await listen(server, port);
  } catch (error) {
    if (!PORT_TAKEN.includes((error as NodeJS.ErrnoException).code ?? '')) throw error;
    return listen(server, 0);
  }
}
