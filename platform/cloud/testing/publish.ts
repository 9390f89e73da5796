import tls from 'node:tls';
import { vi } from 'vitest';
import type { Cloud } from '..';

/**
 * Puts the services where all public addresses lead, until mocks are restored. Answers the addresses that connections
 * were made to, by host name.
 */
export function publish({ servicesHost, certificateAuthority }: Cloud): Record<string, string[]> {
  const reached: Record<string, string[]> = {};
  const connect = tls.connect.bind(tls) as (options: tls.ConnectionOptions) => tls.TLSSocket;
  const spy = vi.spyOn(tls, 'connect') as unknown as { mockImplementation(run: typeof connect): void };
  spy.mockImplementation((options) => {
    const { host = '', lookup } = options;
    if (host !== '127.0.0.1') {
      lookup?.(host, { all: true }, (_, addresses) => {
        reached[host] = [addresses].flat().map((each) => (typeof each === 'string' ? each : each.address));
      });
    }
    const [address = '', port] = servicesHost.split(':');
    const trust = { ca: certificateAuthority, checkServerIdentity: () => undefined };
    return connect({ ...options, host: address, port: Number(port), ...trust });
  });
  return reached;
}
