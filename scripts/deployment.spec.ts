import { afterEach, expect, it, vi } from 'vitest';
import { readDeployment } from './deployment.mjs';

afterEach(() => void vi.restoreAllMocks());

it('gives each account of a computer services at ports of their own, and leaves the maker’s addresses alone', () => {
  const as = (account: number, name: string): string => {
    vi.spyOn(process, 'getuid').mockReturnValue(account);
    return JSON.stringify(readDeployment(name));
  };
  const portsOf = (account: number) => new Set(as(account, 'local').match(/(?<=127\.0\.0\.1:)\d+/g));
  // Accounts 1000, 1001 and 1002 add 0, 2 and 4 to the ports, so two each must make six different
  // ones.
  const ports = [1000, 1001, 1002].flatMap((account) => [...portsOf(account)]);
  expect([ports.length, new Set(ports).size]).toEqual([6, 6]);
  expect(as(1001, 'production')).toBe(as(1000, 'production'));
});
