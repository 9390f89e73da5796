import { once } from 'node:events';
import { createServer } from 'node:net';
import { LOOPBACK } from '../http';

/** Below those that the system lends. Each process begins at another one, so that tests beside it don't take the same. */
let next = 20_000 + (process.pid % 2_500) * 4;

/** A port for services that end and start again. */
export async function freePort(): Promise<number> {
  for (;;) {
    const port = next++;
    const server = createServer().listen(port, LOOPBACK);
    const isFree = await once(server, 'listening').then(
      () => true,
      () => false,
    );
    server.close();
    if (isFree) return port;
  }
}
