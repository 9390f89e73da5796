import { once } from 'node:events';
import { createServer } from 'node:net';
import type { AddressInfo, Socket } from 'node:net';
import { text } from 'node:stream/consumers';
import { expect, it } from 'vitest';
import { Connections } from './connections';

/** An answer without a length ends with its connection, so a cut connection must not pass for the end. */
it.each<[string, (socket: Socket) => unknown, string | null]>([
  ['is whole when the connection ends', (socket) => socket.end(), 'half'],
  ['is cut when the connection is reset', (socket) => socket.resetAndDestroy(), null],
])('an answer without a length %s', async (_, end, whole) => {
  const sockets: Socket[] = [];
  const server = createServer((socket) => {
    sockets.push(socket);
    socket.once('data', () => socket.write('HTTP/1.1 200 OK\r\n\r\nhalf'));
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const url = new URL(`http://127.0.0.1:${(server.address() as AddressInfo).port}`);
  const { signal } = new AbortController();
  const connections = new Connections(async () => [], null);
  const { body } = await connections.send(url, false, { method: 'GET', headers: {}, body: null, signal });
  // Not before the answer is on its way, since a reset also takes back what nobody has read yet.
  sockets.forEach(end);
  if (whole === null) await expect(text(body)).rejects.toThrow('ECONNRESET');
  else expect(await text(body)).toBe(whole);
  server.close();
});
