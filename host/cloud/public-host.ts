import { lookup as systemLookup } from 'node:dns/promises';
import { BlockList, isIP } from 'node:net';
import { RequestError } from '../tools/error-message';

export interface HostAddress {
  address: string;
  family: number;
}

/** Answers every address of a name, of both families. */
export type HostLookup = (hostName: string) => Promise<HostAddress[]>;

export const lookupEveryAddress: HostLookup = (hostName) => systemLookup(hostName, { all: true });

const IPV4_RANGES: [network: string, prefix: number][] = [
  ['0.0.0.0', 8], // "this network"
  ['10.0.0.0', 8],
  ['100.64.0.0', 10], // shared by the customers of a provider
  ['127.0.0.0', 8],
  ['169.254.0.0', 16], // link-local, where clouds keep their machine data
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
];
const IPV6_RANGES: [network: string, prefix: number][] = [
  ['::', 128],
  ['::1', 128],
  ['fc00::', 7], // unique-local
  ['fe80::', 10], // link-local
];

const BLOCKED_RANGES = new BlockList();
// The IPv4 ranges also block the same addresses written as IPv6 (IPv4-mapped).
for (const [network, prefix] of IPV4_RANGES) BLOCKED_RANGES.addSubnet(network, prefix, 'ipv4');
for (const [network, prefix] of IPV6_RANGES) BLOCKED_RANGES.addSubnet(network, prefix, 'ipv6');

/** True for every text that is no public address. */
export function isBlockedAddress(address: string): boolean {
  const family = isIP(address);
  return family === 0 || BLOCKED_RANGES.check(address, family === 6 ? 'ipv6' : 'ipv4');
}

const LOCAL_NAMES = ['localhost', 'local', 'internal', 'home.arpa'];

export function isBlockedHostname(hostName: string): boolean {
  const name = hostName.toLowerCase().replace(/\.$/, '');
  return name === 'localhost' || LOCAL_NAMES.some((local) => name.endsWith(`.${local}`));
}

/**
 * Fails unless all addresses of the URL's host are public. Answers them, so that the connection goes to a checked
 * address and not to the result of another lookup; the list is empty for a host that is an address itself. `isRedirect`
 * says that the network has just let an answer through.
 */
export async function assertPublicHost(url: URL, lookup: HostLookup, isRedirect = false): Promise<HostAddress[]> {
  const hostName = url.hostname;
  const literal = hostName.replace(/^\[|\]$/g, '');
  if (isIP(literal)) {
    if (isBlockedAddress(literal)) throw new Error(`Blocked host: ${hostName} is a private or reserved address`);
    return [];
  }
  if (isBlockedHostname(hostName)) throw new Error(`Blocked host: ${hostName}`);

  const addresses = await lookup(hostName).catch(() => []);
  if (addresses.length === 0) throw new RequestError('no-connection', `Could not resolve host: ${hostName}`);
  if (addresses.some(({ address }) => isBlockedAddress(address))) {
    const refusal = `Blocked host: ${hostName} resolves to a private or reserved address`;
    // In a hotel's network, every name leads to its own page until somebody has signed in there.
    throw isRedirect ? new Error(refusal) : new RequestError('no-connection', refusal);
  }
  return addresses;
}
