/*
 * Occupies a port with a plain server and checks that startLocalServices rejects when its services
 * are sent there.
 */
import { once } from 'node:events';
import { createServer } from 'node:net';
import type { AddressInfo } from 'node:net';
import { expect, it } from 'vitest';
import { startLocalServices } from './local-services.mjs';

it('starts no application when somebody else has taken the place of its services', async () => {
  const other = createServer().listen(0, '127.0.0.1');
  await once(other, 'listening');
  const { port } = other.address() as AddressInfo;
  // The extra issuer follows the usual one among the arguments; an exit before the first message
  // causes the rejection.
  await expect(startLocalServices(['--issuer', `http://127.0.0.1:${port}`])).rejects.toThrow(
    'without its local services',
  );
  other.close();
});
