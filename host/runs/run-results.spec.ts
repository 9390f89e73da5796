/*
 * Runs `RunResults` on real temporary folders: results move from `work` to `out`, and notes under
 * `data/run-results` tell the next start which documents are done. The usual path is to save,
 * change the files or the notes as a crash or a person might, call `startAgain`, and ask
 * `documentsDone`. That question also cleans up, so the results folder is read after it. The notes
 * can lag behind a save, which is why some tests wait for "saved" to appear in them first.
 */
import { existsSync, mkdirSync, readFileSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import type { RunResult } from '@orvend/bridge-contract';
import { beforeEach, describe, expect, it } from 'vitest';
import { useRunFixture } from '../../libs/workflow/utils/runner/testing/run-fixture';
import { Drives } from '../files/drives';
import { errorCode } from '../tools/error-message';
import { looksFromHere } from '../folder-looks';
import type { Looks } from '../folder-looks';
import { RunResults } from './run-results';
import { withDriveAt } from '../testing/drive';
import { eventually } from '../testing/eventually';
import { useTempFolder } from '../testing/temp-folder';

const at = useTempFolder();
const yes = () => Promise.resolve(true);
/**
 * Permits every path, so a refusal in these tests comes from `RunResults` itself.
 */
const guard = { allows: yes, allowsEntry: yes, covers: yes };
let results: RunResults;

/** Starts as after a kill, when only the notes on disk are left. */
const startAgain = (looks: Looks = looksFromHere, mayBeOutdated = false): void => {
  // Only the memory of the earlier instance is lost; the new one works on the same data folder and
  // finds its notes there.
  results = new RunResults(at('data'), guard, looks, { mayBeOutdated });
};

beforeEach(() => {
  // The results folder has to exist beforehand, because saving never makes it.
  for (const folder of ['work', 'out']) mkdirSync(at(folder));
  startAgain();
});

type Saved = Partial<RunResult> & { readonly as?: string };

/** Moves a finished file into the results folder; the file contains its own name. */
const save = async (name: string, { as = name, ...more }: Saved = {}): Promise<void> => {
  // Known contents let a test put back an identical file, or one that differs, under the same
  // name.
  writeFileSync(at('work', name), name);
  const result = { runId: 'run', resultsFolder: at('out'), set: 0, ...more };
  await results.save(result, at('work', name), at('out', as));
};
const notes = (): string => readFileSync(at('data/run-results/run'), 'utf8');
/** Removes the last lines of the notes, as if the process had ended before writing them. */
const cutNotes = (lines: number): void =>
  writeFileSync(
    at('data/run-results/run'),
    notes()
      .split('\n')
      .slice(0, -1 - lines)
      .join('\n'),
  );
/**
 * Asking isn't a mere read: it ends the run for this instance, and a later save for it is rejected
 * until `startAgain`.
 */
const done = async (): Promise<unknown> => (await results.documentsDone(['run']))['run'];

describe('a run that was cut off', () => {
  it('has done what it saved, whatever became of the results since', async () => {
    await save('a.pdf', { set: 0, completes: ['/in/a.pdf'] });
    await save('merged.pdf', { set: 1, completes: ['/in/b.pdf', '/in/c.pdf'] });
    await eventually(() => expect(notes().match(/"saved"/g)).toHaveLength(2));
    // The note alone decides here. A result that the person has moved away since still counts, so
    // its document isn't processed again.
    renameSync(at('out/a.pdf'), at('taken away.pdf'));
    startAgain();
    expect(await done()).toEqual(['/in/a.pdf', '/in/b.pdf', '/in/c.pdf']);
  });

  it('while a result moved has done that document if the result is there', async () => {
    await save('a.pdf', { set: 0, completes: ['/in/a.pdf'] });
    await eventually(() => expect(notes()).toContain('"saved"'));
    // Without the last line, the notes tell of a move that began but not that it ended, so the
    // files themselves have to settle it.
    cutNotes(1);
    const [, unfinished = ''] = /"unfinished":"([^"]+)"/.exec(notes()) ?? [];
    writeFileSync(at('out', unfinished), 'copied half-way from another disk');
    startAgain();
    expect(await done()).toEqual(['/in/a.pdf']);
    expect(readdirSync(at('out'))).toEqual(['a.pdf']);
    // Now the other way round: the whole content is under the unfinished name and the final name
    // holds an empty file. The document isn't done, and both files are removed.
    writeFileSync(at('out', unfinished), 'a.pdf');
    writeFileSync(at('out/a.pdf'), '');
    expect([await done(), readdirSync(at('out'))]).toEqual([[], []]);
  });

  it('has no result in the file that somebody else has saved under its name since, which stays', async () => {
    await save('a.pdf', { completes: ['/in/a.pdf'] });
    for (const name of ['b1.pdf', 'b2.pdf']) await save(name, { set: 1 });
    cutNotes(1);
    const others = ['a.pdf', 'b1.pdf'];
    for (const name of others) {
      rmSync(at('out', name));
      // The new file has the same name and content as the result, so neither can tell them apart.
      // The pause lets their times differ.
      await wait(10);
      writeFileSync(at('out', name), name);
    }
    // `replace` with a string changes the first match only, so one result goes back to being named
    // while the others keep their state.
    writeFileSync(at('data/run-results/run'), notes().replace('"state":"saved"', '"state":"naming"'));
    startAgain();
    // Only `b2.pdf` is taken back, as a part of a document that was never completed.
    expect([await done(), readdirSync(at('out')).sort()]).toEqual([[], others]);
  });

  // Set 0 never gets a `completes`, so its parts are taken back, except `a2.pdf`, which was
  // changed after saving. Set 1 is completed by its second part and stays whole. Set 2 has an
  // empty `completes`: it is finished and stays, but adds no document to the answer.
  it('takes back the parts of a document that lacks some, and nothing else', async () => {
    for (const name of ['a1.pdf', 'a2.pdf', 'a3.pdf']) await save(name);
    await save('b1.pdf', { set: 1 });
    await save('b2.pdf', { set: 1, completes: ['/in/b.pdf'] });
    await save('row.pdf', { set: 2, completes: [] });
    await eventually(() => expect(notes().match(/"saved"/g)).toHaveLength(6));
    writeFileSync(at('out/a2.pdf'), 'with a remark');
    startAgain();
    expect(await done()).toEqual(['/in/b.pdf']);
    expect(readdirSync(at('out')).sort()).toEqual(['a2.pdf', 'b1.pdf', 'b2.pdf', 'row.pdf']);
  });

  it('takes them back later if their drive is missing, however many starts that takes', async () => {
    const looks = new Drives(
      at('data'),
      withDriveAt(at('out'), () => isMounted),
    ).looks;
    // The function above reads this variable only when it is called. A call before this line would
    // throw a ReferenceError, so building `Drives` must not ask for the drive yet.
    let isMounted = true;
    startAgain(looks);
    for (const name of ['a1.pdf', 'a2.pdf']) await save(name);
    isMounted = false;
    for (let start = 0; start < 2; start++) {
      startAgain(looks);
      expect(await done()).toEqual([]);
      // Forgetting the run must not lose track of the parts that still have to be taken back once
      // the drive returns.
      await results.forget('run');
    }
    // Reads the disk directly, past the pretended drive, so the files are seen although the drive
    // counts as missing.
    expect(readdirSync(at('out'))).toHaveLength(2);
    isMounted = true;
    // Beginning another run is enough to take back what was left over.
    await results.begin('next', ['/in/a.pdf'], at('out'));
    expect(readdirSync(at('out'))).toEqual([]);
  });

  it('keeps its results when its notes are from a backup: it may have made all of them since', async () => {
    for (const name of ['a1.pdf', 'a2.pdf']) await save(name);
    startAgain(looksFromHere, true);
    // With current notes, both files would be removed as parts of an unfinished document. Notes
    // that may be outdated can lack the line that completes it, so nothing is deleted.
    expect([await done(), readdirSync(at('out')).sort()]).toEqual([[], ['a1.pdf', 'a2.pdf']]);
  });

  it('isn’t misled by a name that was taken, nor by a document that failed', async () => {
    // Has the same content as the result would have, so a check of the content alone would wrongly
    // count the document as done.
    writeFileSync(at('out/a.pdf'), 'a.pdf');
    await expect(save('a.pdf', { completes: ['/in/a.pdf'] })).rejects.toThrow('Destination already exists');
    startAgain();
    expect(await done()).toEqual([]);
    // Needed because `done` has just cut the run off, and the next save would be rejected.
    startAgain();
    await save('a.pdf', { completes: ['/in/a.pdf'], as: 'a (2).pdf' });
    startAgain();
    expect(await done()).toEqual(['/in/a.pdf']);
    expect(readdirSync(at('out'))).toHaveLength(2);
  });

  it('has its notes, however full the disk has become since its start', async () => {
    // The names grow from none to 19 letters of two bytes each in UTF-8, so space reckoned in
    // characters would be too small.
    const documents = Array.from({ length: 20 }, (_, i) => at('in', `${'ü'.repeat(i)}.pdf`));
    await results.begin('run', documents, at('out'));
    const { size } = statSync(at('data/run-results/run'));
    for (const [i, path] of documents.entries()) await save(`${'ü'.repeat(i)}.pdf`, { set: i, completes: [path] });
    // An unchanged size after 20 saves shows that `begin` had already claimed the space for all
    // the notes.
    expect(statSync(at('data/run-results/run')).size).toBe(size);
    startAgain();
    expect(await done()).toEqual(documents);
    // A plain file where the data folder should be makes the notes impossible to write. `begin`
    // has to fail then, before any result is saved without notes.
    writeFileSync(at('no folder'), '');
    const full = new RunResults(at('no folder'), guard, looksFromHere, { mayBeOutdated: false });
    await expect(full.begin('run', documents, at('out'))).rejects.toThrow('ENOTDIR');
  });

  it('saves nothing more once its page’s successor has asked', async () => {
    expect(await done()).toEqual([]);
    await expect(save('late.pdf', { completes: ['/in/late.pdf'] })).rejects.toThrow('cut off');
    expect(readdirSync(at('out'))).toEqual([]);
  });

  it('is forgotten once History has its end, or nobody asks for it any more', async () => {
    await save('a.pdf');
    await save('b.pdf', { runId: 'other' });
    await eventually(() => expect(notes()).toContain('"saved"'));
    await results.forget('other');
    expect(readdirSync(at('data/run-results'))).toEqual(['run']);
    startAgain();
    // Notes of runs that aren't in the list are deleted, here those of 'run'.
    await results.documentsDone([]);
    expect(readdirSync(at('data/run-results'))).toEqual([]);
  });
});

describe('a run that saves here', () => {
  const fixture = useRunFixture();
  /** Saves the runs' results here until so many are there. */
  const saveUntil = (count: number, atEnd: () => void): void => {
    const { move } = fixture.host.files;
    // Moves without a result go the usual way. The count is checked before each save, so with 2
    // the third result triggers `atEnd`. The run id is replaced so that `done` finds the notes.
    fixture.host.files.move = async (source, target, result) => {
      if (!result) return move(source, target);
      if (Object.keys(fixture.contentOf('out')).length === count) atEnd();
      return results.save({ ...result, runId: 'run' }, source, target);
    };
  };

  it('over the rows of a data file has done those with a result when it is cut off', async () => {
    writeFileSync(fixture.at('rows.csv'), 'name\na\nb\nc\nd\ne\n');
    const values = { dataSourcePath: fixture.at('rows.csv'), namingTemplate: '{{name}}' };
    const run = (dataRows?: number[]) =>
      fixture.run([['import-data', values], 'flatten-pdf'], ['form.pdf'], { executionMode: 'local', dataRows });
    saveUntil(2, () => {
      throw new Error('The application has ended');
    });
    await run([0, 2, 3, 4]);
    startAgain();
    const file = expect.stringMatching(/./);
    // Rows count from 0 without the header, and row 1 wasn't asked for, so the two results belong
    // to rows 0 and 2. `rowCount` covers the whole file, not the four chosen rows.
    expect(await done()).toEqual([
      { row: 0, rowCount: 5, file },
      { row: 2, rowCount: 5, file },
    ]);
  });

  it('fails its other documents with the reason that the results folder is gone', async () => {
    saveUntil(1, () => rmSync(fixture.at('out'), { recursive: true }));
    const { failures } = await fixture.run(['flatten-pdf'], ['a.pdf', 'b.pdf'], { executionMode: 'local' });
    expect(failures).toEqual(['unknown results-folder-missing']);
  });
});

describe('the results folder', () => {
  it('gets folders inside it, and is never made anew', async () => {
    await save('a.pdf', { as: 'Smith/2026/a.pdf' });
    expect(existsSync(at('out/Smith/2026/a.pdf'))).toBe(true);
    rmSync(at('out'), { recursive: true });
    // The nested name matters: making `Smith` along with its missing parents would bring the
    // results folder back. The document must also still be in `work` after the failure.
    for (const as of ['b.pdf', 'Smith/b.pdf']) {
      const failure = await save('b.pdf', { as }).catch((error: unknown) => errorCode(error));
      expect(failure).toBe('results-folder-missing');
    }
    expect([existsSync(at('out')), existsSync(at('work/b.pdf'))]).toEqual([false, true]);
  });

  it('gives the results the rights of every file that is made there, so that colleagues can use them', async () => {
    // `save` writes over this file, which keeps its mode, so the source is open to its owner alone
    // when it is moved.
    writeFileSync(at('work/a.pdf'), '', { mode: 0o600 });
    await save('a.pdf');
    writeFileSync(at('out/other.pdf'), '');
    expect(statSync(at('out/a.pdf')).mode).toBe(statSync(at('out/other.pdf')).mode);
    expect(readdirSync(at('work'))).toEqual([]);
  });

  it('is gone with its drive, though the empty folder that held the drive is there', async () => {
    let isMounted = true;
    const plain = withDriveAt(at('out'), () => isMounted);
    startAgain(new Drives(at('data'), plain).looks);
    await save('a.pdf');
    isMounted = false;
    // The folder still exists on disk, so its mere existence can't be the test; saving would put
    // the file beneath the place of the drive.
    await expect(save('b.pdf')).rejects.toThrow('no longer there');
    expect(readdirSync(at('out'))).toEqual(['a.pdf']);
  });
});
