/*
 * Checks how the way of a workflow's results is followed through other watches until it comes back
 * to the watched folder. Short texts such as "a b" become watch records over real folders, and
 * `wayBack` looks at these through the disk, so links count by their targets. The order of the
 * texts matters, since a watch is only stopped by those saved before it.
 */
import { mkdirSync, symlinkSync } from 'node:fs';
import type { WatchFolderConfig } from '@orvend/bridge-contract';
import { beforeEach, expect, it } from 'vitest';
import { looksFromHere } from '../folder-looks';
import { useTempFolder } from '../testing/temp-folder';
import { wayBack } from './circles';

const at = useTempFolder();

/** "a b" is a workflow that watches the folder "a" and saves into "b"; all are saved one after another. */
const watches = (...ways: string[]): WatchFolderConfig[] =>
  ways.map((way, index) => {
    const [from = '', to = ''] = way.split(' ');
    // An empty target stays empty; `at('')` would name a folder instead.
    const folders = { watchPath: at(from), destPath: to && at(to) };
    const record = { id: `${index}`, workflowId: `${index}`, workflowName: way, enabled: true, debounceMs: 0 };
    return { ...record, ...folders, createdAt: `2026-01-0${index + 1}` };
  });
const wayBackOf = (id: string, all: readonly WatchFolderConfig[]) =>
  wayBack(
    all.find((watch) => watch.id === id)!,
    all,
    looksFromHere,
  );

beforeEach(() => {
  for (const folder of ['a', 'b', 'c', 'd', 'a/below']) mkdirSync(at(folder));
  symlinkSync('b', at('link'));
});

// For "three", the results of "c a" land in a; "a b" takes them to b and "b c" to c, where they
// began, which gives both names. Beside a circle, the search ends once a and b are reached,
// without meeting c.
it.each<[string, string[], string[] | null]>([
  ['a workflow with one folder for both', ['a a'], []],
  ['two that feed each other', ['a b', 'b a'], ['a b']],
  ['two that do so through a link', ['a b', 'link a'], ['a b']],
  ['three', ['a b', 'b c', 'c a'], ['a b', 'b c']],
  ['one beside a circle of others', ['a b', 'b a', 'c a'], null],
  ['a chain', ['a b', 'b c', 'c d'], null],
  ['results in a folder below the watched one, which nobody looks into', ['a b', 'b a/below'], null],
  ['a workflow that saves nowhere yet', ['a ', 'b a'], null],
])('finds the way back of the last of %s', async (_, ways, expected) => {
  const all = watches(...ways);
  expect(await wayBackOf(`${ways.length - 1}`, all)).toEqual(expected);
});

it('lets all but the last workflow of a circle go on, unless their folders change', async () => {
  const all = watches('a b', 'b c', 'c a');
  expect([await wayBackOf('0', all), await wayBackOf('1', all)]).toEqual([null, null]);
  const [first, second, third] = all as [WatchFolderConfig, WatchFolderConfig, WatchFolderConfig];
  // With another target the record no longer equals the saved one, so all other enabled watches
  // count as earlier: from c, "c a" leads straight back to a.
  const changed = { ...first, destPath: at('c') };
  expect(await wayBack(changed, all, looksFromHere)).toEqual(['c a']);
  // Without "b c" the results of "c a" stop at b.
  expect(await wayBackOf('2', [first, { ...second, enabled: false }, third])).toBe(null);
});
