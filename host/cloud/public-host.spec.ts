/*
 * Checks the rules that decide which hosts may be reached, first for plain addresses and names,
 * then for whole URLs with a made-up lookup, so no test asks a real name server.
 */
import { describe, expect, it } from 'vitest';
import { assertPublicHost, isBlockedAddress, isBlockedHostname } from './public-host';

describe('public hosts', () => {
  it('knows the addresses that are not public, in every notation', () => {
    const blocked = [
      ...['127.255.255.255', '10.0.0.5', '172.16.0.1', '172.31.255.254', '192.168.1.1', '169.254.169.254'],
      ...['100.64.0.1', '100.127.255.255', '0.0.0.0', '0.0.0.5', '::', '::1', 'fe80::1', 'febf::1', 'fc00::1'],
      ...['fdff:ffff::1', '::ffff:127.0.0.1', '::ffff:0.0.0.0', '::ffff:a00:5'],
      ...['not-an-ip', ''],
    ];
    const open = [
      ...['11.0.0.1', '172.15.255.255', '172.32.0.1', '100.63.255.255', '100.128.0.1', '1.0.0.1', '93.184.216.34'],
      ...['2606:4700:4700::1111', '::ffff:8.8.8.8'],
    ];
    expect(blocked.filter((address) => !isBlockedAddress(address))).toEqual([]);
    expect(open.filter(isBlockedAddress)).toEqual([]);
  });

  it('knows the names that stay inside a network', () => {
    const blocked = ['LocalHost', 'a.b.localhost', 'printer.local', 'db.internal', 'nas.home.arpa', 'localhost.'];
    // A bare local stays open because, apart from localhost itself, a name needs a dot before the
    // ending.
    const open = ['mylocalhost.com', 'internal.example.com', 'localhost.example.com', 'local'];
    expect(blocked.filter((name) => !isBlockedHostname(name))).toEqual([]);
    expect(open.filter(isBlockedHostname)).toEqual([]);
  });

  it.each([
    ['https://169.254.169.254/', [], 'Blocked host: 169.254.169.254 is a private or reserved address'],
    ['https://0x7f.1/', [], 'Blocked host: 127.0.0.1 is a private or reserved address'],
    ['https://[::1]:8443/', [], 'Blocked host: [::1] is a private or reserved address'],
    ['https://localhost/', ['93.184.216.34'], 'Blocked host: localhost'],
    ['https://a.example/', ['10.0.0.5'], 'Blocked host: a.example resolves to a private or reserved address'],
    [
      'https://a.example/',
      ['93.184.216.34', '10.0.0.5'],
      'Blocked host: a.example resolves to a private or reserved address',
    ],
    ['https://a.example/', ['fd12:3456::1'], 'Blocked host: a.example resolves to a private or reserved address'],
    ['https://a.example/', [], 'Could not resolve host: a.example'],
  ])('refuses %s at %j', async (url, addresses, refusal) => {
    const lookup = async () => addresses.map((address) => ({ address, family: address.includes(':') ? 6 : 4 }));
    await expect(assertPublicHost(new URL(url), lookup)).rejects.toMatchObject({ message: refusal });
  });

  it('asks nobody about an address, and answers what a name stands for', async () => {
    // Rejects for every name, so the empty list for the literal address below can only come
    // without a lookup.
    const unknown = async () => Promise.reject(new Error('ENOTFOUND'));
    await expect(assertPublicHost(new URL('https://a.example'), unknown)).rejects.toThrow('Could not resolve host');
    await expect(assertPublicHost(new URL('https://93.184.216.34/'), unknown)).resolves.toEqual([]);
    const addresses = [{ address: '93.184.216.34', family: 4 }];
    expect(await assertPublicHost(new URL('https://a.example'), async () => addresses)).toEqual(addresses);
  });
});
