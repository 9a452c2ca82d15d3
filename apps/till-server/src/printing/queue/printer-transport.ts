import { connect, type Socket } from 'node:net';

export type PrinterErrorCode =
  'printer_unreachable' | 'printer_connect_timeout' | 'printer_write_failed' | 'printer_timeout';

export class PrinterError extends Error {
  readonly code: PrinterErrorCode;

  constructor(code: PrinterErrorCode, message: string) {
    super(message);
    this.name = 'PrinterError';
    this.code = code;
  }
}

export interface SendOptions {
  /** Called once, when the connection stands and before any byte goes out. */
  onConnect?: () => void;
}

export const PRINT_TIMEOUT_MS = 4000;

/** A timer that comes later than this has waited for the till's own work. */
const TILL_HELD_UP_MS = 100;

/** How long a printer may keep the connection after it has taken everything. */
const FAREWELL_MS = 5000;

/**
 * Sends one document to a network printer. Nothing is read back: success means that every byte was handed
 * over in time, and says nothing about paper, cover or cutter.
 */
export function sendToPrinter(
  host: string,
  port: number,
  bytes: Uint8Array,
  timeoutMs = PRINT_TIMEOUT_MS,
  options: SendOptions = {},
): Promise<void> {
  return new Promise((resolve, reject) => {
    const printer = `printer ${host}:${port}`;
    let connected = false;
    let settled = false;

    const socket = connect({ host: socketHost(host), port });
    const stopWaiting = onTimeout(timeoutMs, () => {
      fail(
        connected
          ? new PrinterError('printer_timeout', `${printer} did not accept the data within ${timeoutMs} ms`)
          : new PrinterError('printer_connect_timeout', `${printer} did not answer within ${timeoutMs} ms`),
      );
    });

    const settle = (): boolean => {
      if (settled) return false;
      settled = true;
      stopWaiting();
      return true;
    };
    const fail = (error: unknown): void => {
      if (!settle()) return;
      socket.destroy();
      reject(error);
    };
    const failOnNetwork = (error: Error): void => {
      const code = connected ? 'printer_write_failed' : 'printer_unreachable';
      fail(new PrinterError(code, `${printer}: ${systemMessage(error)}`));
    };

    socket.on('error', failOnNetwork);
    socket.once('connect', () => {
      connected = true;
      try {
        options.onConnect?.();
      } catch (error) {
        fail(error);
        return;
      }
      // Status bytes that nobody reads would make the system reset the connection when it closes.
      socket.resume();
      socket.end(bytes, (error?: Error | null) => {
        if (error) {
          failOnNetwork(error);
        } else if (settle()) {
          letPrinterFinish(socket);
          resolve();
        }
      });
    });
  });
}

/**
 * Runs the action after the time, unless it is called off. When the till itself was busy meanwhile, it has not yet read
 * what the printer answered, and waits once more.
 */
function onTimeout(timeoutMs: number, action: () => void): () => void {
  const due = performance.now() + timeoutMs;
  const check = (): void => {
    if (performance.now() - due < TILL_HELD_UP_MS) action();
    else timer = setTimeout(action, timeoutMs);
  };
  let timer = setTimeout(check, timeoutMs);
  return () => clearTimeout(timer);
}

/** Settings keep an IPv6 address in brackets, which a name look-up would not understand. */
export function socketHost(host: string): string {
  return host.replace(/^\[(.*)\]$/, '$1');
}

/**
 * The bytes are with the operating system, not yet on paper: closing now could cut the ticket off. The
 * printer closes its side when it is done; one that never does is cut off after a while.
 */
function letPrinterFinish(socket: Socket): void {
  const timer = setTimeout(() => socket.destroy(), FAREWELL_MS).unref();
  socket.once('close', () => clearTimeout(timer));
  socket.unref();
}

/** A name with several addresses fails with one error for all of them, whose own message is empty. */
function systemMessage(error: Error): string {
  if (error.message === '' && error instanceof AggregateError) {
    return error.errors.map((cause: Error) => cause.message).join(', ');
  }
  return error.message;
}
