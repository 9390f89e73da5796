/*
 * Runs Pickers against shell scripts that stand in for `zenity` and `wmctrl`, found first because
 * their folder leads the PATH. Tests and scripts talk through files in that folder: one holds what
 * the dialog prints, one collects its arguments, one receives the resize command. Both scripts are
 * written anew before each test, so a test may replace them.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, beforeEach, expect, it, vi } from 'vitest';
import { Pickers } from './pickers';

const programs = mkdtempSync(join(tmpdir(), 'pickers-'));
afterAll(() => rmSync(programs, { recursive: true }));

const [asked, answer, moved] = ['asked', 'answer', 'moved'].map((name) => join(programs, name)) as [
  string,
  string,
  string,
];
const program = (name: string, ...lines: string[]) =>
  writeFileSync(join(programs, name), ['#!/bin/sh', ...lines, ''].join('\n'), { mode: 0o755 });

beforeEach(() => {
  vi.stubEnv('PATH', `${programs}:${process.env['PATH']}`);
  program('zenity', `echo "$*" >> '${asked}'`, `cat '${answer}'`);
  // Finds no window, so dialogs keep their size unless a test replaces this script.
  program('wmctrl', 'exit 1');
});

it('asks for a folder where the same question was answered last', async () => {
  const pickers = new Pickers();
  const startOf = async (title: string, picked: string): Promise<string | undefined> => {
    writeFileSync(answer, picked);
    writeFileSync(asked, '');
    expect(await pickers.folder(title)).toBe(picked);
    return /--filename=(\S+)\//.exec(readFileSync(asked, 'utf8'))?.[1];
  };

  expect(await startOf('Documents', '/d/letters')).toBe(homedir());
  // Nothing was picked under this title yet, so the folder picked last under any title is the
  // start.
  expect(await startOf('Results', '/d/done')).toBe('/d/letters');
  // The title's own answer wins over the more recent pick, /d/done.
  expect(await startOf('Documents', '/d/scans')).toBe('/d/letters');
  expect(await startOf('Results', '/d/done')).toBe('/d/done');
});

it('gives a saved file its extension, and asks again before that replaces another file', async () => {
  const filters = [{ name: 'Workflow files', extensions: ['json'] }];
  const save = async (name: string, more: typeof filters = []) => {
    writeFileSync(answer, join(programs, name));
    return basename((await new Pickers().saveTarget('', [...filters, ...more])) ?? '');
  };
  // In "Letters v1.2" the ending ".2" belongs to no filter, so it counts as part of the name.
  expect([await save('Letters'), await save('Letters v1.2'), await save('Letters.JSON')]).toEqual([
    'Letters.json',
    'Letters v1.2.json',
    'Letters.JSON',
  ]);
  const any = [{ name: 'All files', extensions: ['*'] }];
  expect([await save('Letters', any), await save('Letters.txt', any)]).toEqual(['Letters.json', 'Letters.txt']);
  writeFileSync(join(programs, 'Taken.json'), '');
  // Cancels once the arguments name Taken.json: the first dialog answers "Taken", and only the
  // second one, which asks about the existing file, is refused.
  program('zenity', `echo "$*" >> '${asked}'`, `case "$*" in *Taken.json*) exit 1 ;; esac`, `cat '${answer}'`);
  expect(await save('Taken')).toBe('');
  expect(readFileSync(asked, 'utf8')).toContain(
    `--filename=${join(programs, 'Taken.json')} --save --confirm-overwrite`,
  );
});

it('keeps the buttons of a dialog on a small screen', async () => {
  program(
    'wmctrl',
    'case $1 in',
    "  -lG) echo '0x01 -1 0 0 1280 800 pc Desktop'; echo '0x02  0 97 85 1096 822  pc Results' ;;",
    "  -d) echo '0  * DG: 1280x800  VP: 0,0  WA: 0,27 1280x773  Workspace 1' ;;",
    `  *) echo "$*" > '${moved}' ;;`,
    'esac',
  );
  // Stays open until the resize command is written, since the end of the dialog also ends the
  // attempts to fit it.
  program('zenity', `until [ -s '${moved}' ]; do sleep 0.1; done`);
  await new Pickers().folder('Results');
  // The work area is 773 high, less 40 for the title bar: 733. The width stays, and -1 leaves the
  // position alone.
  expect(readFileSync(moved, 'utf8')).toBe('-ir 0x02 -e 0,-1,-1,1096,733\n');
});
