/*
 * Does three everyday jobs in one application, by mouse alone and then by keyboard alone:
 * redacting words, converting mixed files and converting whatever arrives in a folder. A worker
 * object finds buttons and fields by their visible names and passes each action to the chosen
 * device, while the screen shared by both rounds answers the system's folder dialogs. The jobs run
 * one after another and save into the same results folder, so later checks have to allow for
 * earlier files.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { useTempFolder } from '../../host/testing/temp-folder';
import { drawnDocument } from '../../platform/cloud/documents/testing/drawn-document';
import { paragraph, wordFile } from '../../platform/cloud/documents/testing/office-files';
import { openPdf } from '../runs/opened-pdf';
import { eventually } from './application';
import { barriers } from './barriers';
import type { Hands } from './hands';
import { keyboard, mouse } from './hands';
import { afterSetup, signIn } from './ready-application';
import { Screen } from './screen';
import { useServices } from './use-services';

/**
 * Both names must match the window's wording exactly, since they are used to find the buttons that
 * add the steps and also appear in the expected advice.
 */
const WORD = 'Word, Excel or PowerPoint to PDF';
const IMAGE = 'Image to PDF';
/**
 * The text goes into the document's XML as it is, so it must not contain characters such as & or
 * <.
 */
const letter = (text: string) => wordFile(paragraph(`<w:t>${text}</w:t>`));

const inHome = useTempFolder();
useServices();
let screen: Screen;
beforeAll(async () => {
  screen = await Screen.open();
});
afterAll(async () => {
  screen.close();
});

/** A person with a task, who uses only what the window shows. */
class Worker {
  constructor(
    readonly page: Page,
    private readonly hands: Hands,
  ) {}

  /**
   * A narrower area is needed where several buttons share a name, such as "Delete step", which
   * each step has.
   */
  press(name: string, within: Pick<Page, 'getByRole'> = this.page): Promise<void> {
    return this.hands.press(within.getByRole('button', { name, exact: true }));
  }

  type(field: string, text: string): Promise<void> {
    return this.hands.type(this.page.getByRole('textbox', { name: field }), text);
  }

  /**
   * The same text may stand in several places, and without first() the wait would fail on more
   * than one match. For a pattern, exact has no effect, so those carry their own anchors.
   */
  see(text: string | RegExp): Promise<void> {
    return this.page.getByText(text, { exact: true }).first().waitFor();
  }

  /**
   * Starting from Home makes each job independent of the page on which the last one ended.
   */
  async begin(...steps: string[]): Promise<void> {
    await this.hands.press(this.page.getByRole('link', { name: 'Home', exact: true }));
    await this.press('Blank workflow Add steps yourself');
    for (const step of steps) {
      await this.press('Add step');
      await this.press(`Add ${step}`);
    }
  }

  async chooseDocuments(folder: string): Promise<void> {
    await this.press('Change documents folder');
    await screen.pick('Choose the folder with your documents', folder);
    // The dialog is gone a moment before the window has its answer.
    await this.page.getByText(basename(folder)).first().waitFor();
  }

  switchOn(): Promise<void> {
    return this.hands.press(this.page.getByRole('switch', { name: 'Turn on automatic runs' }));
  }
}

/** Creates a folder with these documents. */
function folderWith(files: Readonly<Record<string, Buffer>>): string {
  // A random ending makes each folder's name unique, so waiting for that name in the window can't
  // match the folder of an earlier job.
  const folder = mkdtempSync(inHome('Documents '));
  for (const [name, content] of Object.entries(files)) writeFileSync(join(folder, name), content);
  return folder;
}

/** The results folder of all workflows in these tests. */
const results = () => inHome('Results');

async function blackOutContract(worker: Worker): Promise<void> {
  const texts = ['Between Margaret Ellison and the Harbour Office', 'Signed in Rotterdam'];
  // Puts the two lines at 80 and 100, so the second, which has nothing to redact, stands apart
  // from the first.
  const contract = await drawnDocument([{ texts: texts.map((text, line) => [50, 80 + line * 20, text]) }]);
  const annex = await drawnDocument([{ texts: [[50, 80, 'Annex: dues of the Harbour Office']] }]);
  const documents = folderWith({ 'Contract.pdf': contract, 'Annex.pdf': annex });
  await worker.begin('Redact specific words');
  // The comma separates two phrases, which are looked for on their own.
  await worker.type('Words and phrases', 'Margaret Ellison,Harbour Office');
  await worker.press('Save');
  await worker.chooseDocuments(documents);
  await worker.press('Run workflow');
  await worker.see(/^2 documents processed · Saved to /);
  // The annex names the Harbour Office but not Margaret Ellison, so one phrase is missing in one
  // document, and the window has to say so.
  await worker.see('Not found: “Margaret Ellison” in Annex.pdf. Check before you share them.');
  const { text } = await openPdf(join(results(), 'Contract.pdf'));
  expect(text).not.toMatch(/Margaret|Ellison|Harbour/);
  // The rest of the text must survive, so a page that was simply emptied would fail here.
  expect(text).toContain('Signed in Rotterdam');
}

/** Converts letters and photographs to PDFs. This needs two workflows, as the checklist says. */
async function collectForClass(worker: Worker): Promise<void> {
  const photograph = sharp({ create: { width: 80, height: 60, channels: 3, background: '#6a8' } });
  const files = {
    'Ada.docx': letter('Ada'),
    'Ben.docx': letter('Ben'),
    'Trip.jpg': await photograph.jpeg().toBuffer(),
  };
  const documents = folderWith(files);
  await worker.begin(WORD, IMAGE);
  const advice = 'Remove one of them, and build another workflow for it.';
  await worker.see(`“${IMAGE}” and “${WORD}” can't stand in one workflow. ${advice}`);
  expect(await barriers(worker.page)).toEqual([]);
  // The image step was added second, so removing step 2 leaves a workflow for Word files.
  await worker.press('Delete step', worker.page.getByRole('group', { name: /^Step 2/ }));
  await worker.chooseDocuments(documents);
  await worker.press('Run workflow');
  // The folder still holds all three files. The two letters are converted here and the photograph
  // is left for the second workflow, which reports 1 of 3.
  await worker.see(/^2 of 3 documents processed/);

  await worker.begin(IMAGE);
  await worker.chooseDocuments(documents);
  await worker.press('Run workflow');
  await worker.see(/^1 of 3 documents processed/);
  // The folder also holds Contract.pdf and Annex.pdf from the job before, so the list is not
  // compared as a whole.
  expect(readdirSync(results())).toEqual(expect.arrayContaining(['Ada.pdf', 'Ben.pdf', 'Trip.pdf']));
}

async function convertWhatComes(worker: Worker): Promise<void> {
  const inbox = folderWith({});
  await worker.begin(WORD);
  await worker.chooseDocuments(inbox);
  // This note moves everything below it.
  await worker.see(/has no supported files/);
  // The mouse moves to the button first and then presses where it stands, so a button that shifted
  // in between would be missed.
  await worker.press('Automatic');
  await worker.switchOn();
  // The letter is written only after automatic runs are on, so it arrives as a new file in a
  // watched folder.
  await worker.see('Runs automatically');
  writeFileSync(join(inbox, 'News.docx'), letter('The first letter'));
  const result = join(results(), 'News.pdf');
  await eventually(() => existsSync(result), result);
  expect((await openPdf(result)).text).toContain('The first letter');
}

it.each([
  ['mouse', mouse],
  ['keyboard', keyboard],
])('does three jobs by %s alone, without a detour', async (_, hands) => {
  // The results folder is already set here, which is why the jobs choose only the folder with
  // their documents.
  const application = afterSetup(inHome(), { ...screen.env, ORVEND_HEADLESS: '' }, { destFolder: results() });
  mkdirSync(results());
  try {
    const page = await application.open();
    await signIn(application, page, hands);
    const worker = new Worker(page, hands);
    await blackOutContract(worker);
    await collectForClass(worker);
    await convertWhatComes(worker);
  } finally {
    await application.quit();
  }
});
