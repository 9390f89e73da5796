import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it, vi } from 'vitest';
import { Pickers } from './pickers';

const programs = mkdtempSync(join(tmpdir(), 'pickers-'));
afterAll(() => rmSync(programs, { recursive: true }));

it('asks for a folder where the same question was answered last', async () => {
  vi.stubEnv('PATH', `${programs}:${process.env['PATH']}`);
  const [asked, answer] = [join(programs, 'asked'), join(programs, 'answer')];
  writeFileSync(join(programs, 'zenity'), `#!/bin/sh\necho "$*" > '${asked}'\ncat '${answer}'\n`, { mode: 0o755 });
  const pickers = new Pickers();
  const startOf = async (title: string, picked: string): Promise<string | undefined> => {
    writeFileSync(answer, picked);
    expect(await pickers.folder(title)).toBe(picked);
    return /--filename=(\S+)\//.exec(readFileSync(asked, 'utf8'))?.[1];
  };

  expect(await startOf('Documents', '/d/letters')).toBe(homedir());
  expect(await startOf('Results', '/d/done')).toBe('/d/letters');
  expect(await startOf('Documents', '/d/scans')).toBe('/d/letters');
  expect(await startOf('Results', '/d/done')).toBe('/d/done');
});
