/*
 * Tests looking at folders through a helper process and directly in this one. The real helper,
 * bundled once, must agree with looksFromHere; a small scripted helper then plays a silent drive,
 * to show how questions are asked again or given up. The remaining tests cover the time limit for
 * a single call and listings with unusual or vanishing files.
 */
import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { unlink } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import { bundleForTest } from '../../scripts/bundle.mjs';
import { logger } from '../tools/logger';
import { eventually } from '../testing/eventually';
import { useTempFolder } from '../testing/temp-folder';
import { FolderLooks, inTime, looksFromHere } from './index';
import { askForEach } from './listing';

const at = useTempFolder();

describe('the process that looks at folders', () => {
  // Keeps the log quiet and records each lost helper process, which the test of replacement
  // counts.
  const warn = vi.spyOn(logger, 'warn').mockReturnValue();
  let program: Awaited<ReturnType<typeof bundleForTest>>;
  let looks: FolderLooks;

  beforeAll(async () => {
    program = await bundleForTest(['host/folder-looks/folder-looks.worker.ts']);
  });
  // Each test here starts its own helper process, which would otherwise live on until its idle
  // time is over.
  afterEach(() => {
    looks.close();
    warn.mockClear();
  });
  afterAll(() => program.remove());

  const isRunning = (pid: string): boolean => {
    try {
      // Signal 0 ends nothing: it only asks whether the process exists, and throws if it doesn't.
      return process.kill(Number(pid), 0);
    } catch {
      return false;
    }
  };

  it('finds what this one would find, and fails where this one fails', async () => {
    looks = new FolderLooks(join(program.folder, 'folder-looks.worker.js'));
    mkdirSync(at('in/below'), { recursive: true });
    for (const name of ['in/a.pdf', 'in/b.txt', 'in/below/c.pdf']) writeFileSync(at(name), name);
    symlinkSync(at('in'), at('link'));
    // The failure is turned into text, so that the messages can be compared too and Promise.all
    // doesn't reject as a whole.
    const ask = (by: typeof looksFromHere) =>
      Promise.all([
        by.place(at('link', 'new.pdf')),
        by.entry(at('in')),
        by.entry(at('gone')),
        by.documents(at('in')),
        by.countFiles(at('link')),
        by.tree(at('in')),
        by.canList(at('in')),
        by.fileStates(at('in'), ['a.pdf', 'gone.pdf']),
        by.pausedFiles(at('in'), ['a.pdf', 'b.txt', 'gone.pdf']),
        by.documents(at('gone')).catch((error: unknown) => String(error)),
      ]);
    expect(await ask(looks)).toEqual(await ask(looksFromHere));
  });

  it.each([
    ['falls silent', ''],
    ['gives itself up', 'process.kill(process.pid, "SIGKILL")'],
  ])('is replaced when it %s, and only a drive that stays silent has no answer', async (_, end) => {
    // The first helper process stops at the question about the silent drive; later ones answer all others.
    const script = at('silent.mjs');
    // Each helper process adds its id to a file when it starts; the one that finds only its own id
    // there is the first.
    writeFileSync(
      script,
      `import { appendFileSync, readFileSync } from 'node:fs';
      appendFileSync(${JSON.stringify(at('pids'))}, process.pid + ' ');
      const isFirst = readFileSync(${JSON.stringify(at('pids'))}, 'utf8').trim() === String(process.pid);
      process.on('message', ({ id, path }) => {
        if (path === '/silent') return void (isFirst && (${end || 'undefined'}));
        if (!isFirst) process.send({ id, found: true });
      });`,
    );
    // The short idle time lets the last helper process end while the test is still watching.
    looks = new FolderLooks(script, { stuckAfterMs: 3_000, idleMs: 500 });
    // The first helper process is lost with all three questions open. The second answers
    // "/another" and "/other" but not "/silent", and is lost with that one; as this was its second
    // try, it is rejected.
    const answers = await Promise.allSettled(['/other', '/silent', '/another'].map((path) => looks.canList(path)));
    expect(answers.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled']);
    const lost = 'The process that looks at folders was lost';
    expect(warn.mock.calls).toEqual([
      [lost, { questions: 3 }],
      [lost, { questions: 1 }],
    ]);

    expect(await looks.canList('/fine')).toBe(true);
    const pids = readFileSync(at('pids'), 'utf8').trim().split(' ');
    // The third helper process was started by "/fine", since no question was left to ask again
    // after the second loss.
    expect(new Set(pids).size).toBe(3);
    await eventually(() => expect(pids.filter(isRunning)).toEqual([]));
  });
});

it('waits for no call that the system leaves unanswered', async () => {
  await expect(inTime(new Promise(() => undefined), 10)).rejects.toThrow('does not answer');
  expect(await inTime(Promise.resolve('answer'), 10)).toBe('answer');
});

describe('a listing', () => {
  it('leads back to documents with names in an old encoding', async () => {
    // Built from bytes, because a string path would be written as UTF-8: "é" would become two
    // bytes instead of the single byte E9, and name another file.
    const path = (name: string): Buffer => Buffer.concat([Buffer.from(at('/')), Buffer.from(name, 'latin1')]);
    writeFileSync(path('caf\xe9.pdf'), 'x');
    symlinkSync(path('caf\xe9.pdf'), path('link-\xe9.pdf'));
    const found = await looksFromHere.documents(at());
    expect(found).toHaveLength(2);
    const names = found.map((file) => basename(file));
    // The names go back just as the listing gave them, so both must still lead to their files.
    expect(await looksFromHere.fileStates(at(), names)).toEqual([
      expect.stringMatching(/^1 /),
      expect.stringMatching(/^1 /),
    ]);
  });

  it('leaves out what vanishes meanwhile, also where each entry has to be asked for its kind', async () => {
    const files = Array.from({ length: 1_000 }, (_, index) => at(`${index}.pdf`));
    for (const file of [...files, at('kept.pdf')]) writeFileSync(file, 'x');
    // The listing starts first and the deletions run alongside it. How many of the 1,000 files it
    // still finds is open, so only the file that stays is checked; an error about a vanished one
    // would fail the test here.
    const [entries] = await Promise.all([askForEach(at()), ...files.map((file) => unlink(file))]);
    expect(entries.map(({ name }) => name.toString())).toContain('kept.pdf');
  });
});
