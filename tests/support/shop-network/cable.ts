import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { onTestFinished } from 'vitest';

/** The way from one till to another, until the end of the test. Each call over it is a TLS connection of its own. */
export interface Cable {
  /** Where the caller is told that the other till listens. */
  port: number;
  isCut: boolean;
  /** Also ends the calls that are under way. */
  cut(): void;
  mend(): void;
  /** The `call`th from now reaches the other till and is carried out. Its answer is lost, and the cable is cut. */
  loseAnswerOf(call: number): void;
}

export async function layCable(toPort: number): Promise<Cable> {
  const callers = new Set<Socket>();
  let callsLeft = 0;
  /** Whose answer is being lost. */
  let unlucky: Socket | undefined;

  const server = createServer((caller) => {
    if (cable.isCut) return void caller.destroy();
    callsLeft -= 1;
    if (callsLeft === 0) unlucky = caller;
    const callee = connect(toPort, '127.0.0.1');
    callers.add(caller);
    // The caller speaks a second time when it has the other's half of the handshake, and needs no more to send.
    let spoken = 0;
    caller.on('data', (bytes) => {
      spoken += 1;
      callee.write(bytes);
    });
    callee.on('data', (bytes) => {
      if (caller !== unlucky || spoken < 2) caller.write(bytes);
    });
    callee.on('error', () => {}).on('close', () => (caller === unlucky ? cable.cut() : caller.end()));
    caller
      .on('error', () => {})
      .on('close', () => {
        callers.delete(caller);
        callee.destroy();
      });
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');

  const cable: Cable = {
    port: (server.address() as AddressInfo).port,
    isCut: false,
    cut() {
      cable.isCut = true;
      for (const caller of callers) caller.destroy();
    },
    mend() {
      cable.isCut = false;
      callsLeft = 0;
      // A call that is still under way would cut the cable again when it ends.
      unlucky?.destroy();
      unlucky = undefined;
    },
    loseAnswerOf(call) {
      callsLeft = call;
    },
  };
  onTestFinished(() => {
    cable.cut();
    server.close();
  });
  return cable;
}
