import { once } from 'node:events';
import { createServer as createHttpServer } from 'node:http';
import { createConnection, createServer } from 'node:net';
import type { AddressInfo } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { LOOPBACK, close, listen } from './http';

it('waits for a port that the system has lent to a connection, and for none on which a program listens', async () => {
  const other = createServer((socket) => socket.on('error', () => undefined)).listen(0, LOOPBACK);
  await once(other, 'listening');
  const { port: taken } = other.address() as AddressInfo;
  const connection = createConnection(taken, LOOPBACK);
  await once(connection, 'connect');
  const lent = connection.localPort ?? 0;

  const server = createHttpServer();
  const port = listen(server, lent);
  expect(await Promise.race([port, wait(300, 'waits')])).toBe('waits');
  await expect(listen(createHttpServer(), taken)).rejects.toMatchObject({ code: 'EADDRINUSE' });
  connection.resetAndDestroy();
  expect(await port).toBe(lent);
  await close(server);
  other.close();
});
