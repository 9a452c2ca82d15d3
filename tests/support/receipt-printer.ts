import { once } from 'node:events';
import { createServer, type Server, type Socket } from 'node:net';
import { freePort } from './free-port.ts';

export interface PrinterBehaviour {
  /** Takes the connection but not one byte, like a printer with a full buffer. */
  hang?: boolean;
  /** Waits this long before each piece that it reads. */
  slowMs?: number;
  /** Sent to the till as soon as it connects, as printers with automatic status do. */
  status?: Uint8Array;
  /** Resets the connection when the first bytes arrive. */
  reset?: boolean;
  /** Never closes its side after the till has closed its own. */
  keepOpen?: boolean;
}

/** A network printer on loopback: every connection is one ticket, kept as the bytes that arrived. */
export interface ReceiptPrinter {
  readonly host: string;
  readonly port: number;
  /** Whole tickets, in the order in which their connections ended. */
  readonly tickets: Buffer[];
  /** How many connections were made so far. */
  readonly connections: number;
  /** Changes how the next connections are treated. */
  behave(behaviour: PrinterBehaviour): void;
  /** Resolves with the tickets once there are `count` of them. */
  waitForTickets(count: number, timeoutMs?: number): Promise<Buffer[]>;
  /** Stops listening, so that connections are refused; the port can be opened again with `turnOn`. */
  turnOff(): Promise<void>;
  turnOn(): Promise<void>;
}

const HOST = '127.0.0.1';
const TICKET_TIMEOUT_MS = 5000;
const LOOK_AGAIN_MS = 5;

export async function startReceiptPrinter(behaviour: PrinterBehaviour = {}): Promise<ReceiptPrinter> {
  const tickets: Buffer[] = [];
  const open = new Set<Socket>();
  let current = behaviour;
  let connections = 0;
  let server: Server;
  const port = await freePort();

  const accept = (socket: Socket): void => {
    connections += 1;
    open.add(socket);
    socket.on('error', () => {});
    socket.on('close', () => open.delete(socket));
    if (current.reset) socket.once('data', () => socket.resetAndDestroy());
    if (current.status) socket.write(current.status);
    if (!current.hang) record(socket, current, tickets);
  };

  const turnOn = async (): Promise<void> => {
    server = createServer({ allowHalfOpen: true }, accept);
    await once(server.listen(port, HOST), 'listening');
  };
  await turnOn();

  return {
    host: HOST,
    port,
    get connections() {
      return connections;
    },
    tickets,
    behave(next) {
      current = next;
    },
    async waitForTickets(count, timeoutMs = TICKET_TIMEOUT_MS) {
      const deadline = Date.now() + timeoutMs;
      while (tickets.length < count) {
        if (Date.now() > deadline) throw new Error(`${tickets.length} of ${count} tickets were printed`);
        await pause(LOOK_AGAIN_MS);
      }
      return tickets;
    },
    async turnOff() {
      for (const socket of open) socket.destroy();
      await new Promise<void>((resolve) => server.close(() => resolve()));
    },
    turnOn,
  };
}

function record(socket: Socket, behaviour: PrinterBehaviour, tickets: Buffer[]): void {
  const pieces: Buffer[] = [];
  socket.on('data', (piece: Buffer) => {
    pieces.push(piece);
    if (!behaviour.slowMs) return;
    socket.pause();
    setTimeout(() => socket.resume(), behaviour.slowMs);
  });
  socket.on('end', () => {
    if (!behaviour.keepOpen) socket.end();
  });
  // A till that goes away in the middle of a ticket leaves on paper what has arrived.
  const print = (): void => {
    tickets.push(Buffer.concat(pieces));
    socket.off('end', print).off('error', print);
  };
  socket.once('end', print).once('error', print);
}

function pause(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
