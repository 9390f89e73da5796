/*
 * Checks that twenty documents each give one result although the disk with the application's own
 * data fills up twice, first before any document is done and then in the middle of the work. Each
 * time the application is killed while that disk is full, gets room again and is restarted. The
 * documents and results lie outside the small disk, so they can still be written.
 */
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { useTempFolder } from '../../host/testing/temp-folder';
import { manyPages } from '../runs/documents';
import { SmallDisk, canMakeDisks } from '../stress/small-disk';
import { eventually } from './application';
import { mouse } from './hands';
import { afterSetup, automatic, signIn } from './ready-application';
import { useServices } from './use-services';

const inHome = useTempFolder();
useServices();

/** As many files as run without a question when they arrived while the application was closed. */
const DOCUMENTS = 20;
const results = () => readdirSync(inHome('Archive')).filter((name) => !name.startsWith('.'));

/** Takes what is left of the disk, down to the last kilobyte. */
function fill(folder: string): void {
  // Starts with files of 1 MiB and halves the size after each failed write, until not even 1 KiB
  // fits. The counter also rises after a failure, so no name is used twice.
  for (let size = 2 ** 20, file = 0; size >= 2 ** 10; file++) {
    try {
      writeFileSync(`${folder}/${size} ${file}`, Buffer.alloc(size));
    } catch {
      size /= 2;
    }
  }
}

it.runIf(canMakeDisks())('does each document once when the disk of its own data is full', async () => {
  for (const folder of ['Incoming', 'Archive', 'home/config']) mkdirSync(inHome(folder), { recursive: true });
  const disk = new SmallDisk(inHome('home/config'));
  const invoices = automatic(['Invoices', inHome('Incoming'), inHome('Archive')]);
  const application = afterSetup(inHome('home'), {}, invoices);
  // The function returned here gives the room back, and it has to be called before the next start.
  const becomeFull = async () => {
    const makeRoom = await disk.full();
    fill(inHome('home/config'));
    return makeRoom;
  };
  try {
    const page = await application.open();
    await signIn(application, page, mouse);
    // A sign-in that can't be stored fails.
    const secrets = () => readdirSync(`${application.dataFolder}/secure-store`);
    // A name ending in .tmp is not yet a stored sign-in, and filling the disk at that point would
    // lose it.
    await eventually(() => secrets().some((name) => !name.endsWith('.tmp')), 'the stored sign-in');
    let makeRoom = await becomeFull();
    const document = await manyPages(80);
    for (let i = 0; i < DOCUMENTS; i++) writeFileSync(inHome('Incoming', `${i}.pdf`), document);
    await page.getByRole('link', { name: 'History' }).click();
    await page.getByRole('button', { name: 'Open run of Invoices' }).click();
    await page.getByText(`${DOCUMENTS} files are waiting. Ostrel Orvend can't save its own data`).waitFor();
    expect(results()).toEqual([]);

    await application.kill();
    await makeRoom();
    await application.open();
    await eventually(() => results().length >= 3, 'the first results');
    makeRoom = await becomeFull();
    const before = results().length;
    // Work already under way goes on although nothing can be saved: with 3 results before, this
    // waits for at least 7.
    await eventually(() => results().length > before + 3, 'results on the other disk');
    await application.kill();
    await makeRoom();
    await application.open();
    await eventually(() => results().length >= DOCUMENTS, 'all results');
    // A document done twice under another name would add an entry here, and a lost one would be
    // missing.
    expect(results().sort()).toEqual(readdirSync(inHome('Incoming')).sort());
  } finally {
    await application.quit();
    disk.remove();
  }
});
