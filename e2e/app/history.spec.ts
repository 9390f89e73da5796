/*
 * Checks that each kind of failure shown in History can be mended from there and then gives a
 * result. The failed runs are written into the settings and never really happened, but their
 * documents and folders exist, so running them again is real work. One application handles all
 * five stories in turn, and a shell script answers its file dialogs.
 */
import { chmodSync, existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import type { PersistedStep, RunReasonId } from '@orvend/core-utils';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { useTempFolder } from '../../host/testing/temp-folder';
import { protectedDocument } from '../../platform/cloud/documents/testing/samples';
import { letter } from '../runs/documents';
import { eventually } from './application';
import { mouse } from './hands';
import { afterSetup, signIn } from './ready-application';
import { useServices } from './use-services';

const inHome = useTempFolder();
useServices();

const FLATTEN: PersistedStep = { blockMethod: 'flatten', blockName: 'Flatten PDF', parameterValues: {} };
/**
 * The wrong password is on purpose: the story "Mistyped" replaces it with the right one.
 */
const UNPROTECT: PersistedStep = {
  blockMethod: 'unprotect',
  blockName: 'Unprotect PDF',
  parameterValues: { password: 'wrong' },
};
/**
 * The naming template takes the result's name from the client column of the data file, so the
 * document Gaps.pdf becomes Brandt.pdf.
 */
const importData = (dataSourcePath: string): PersistedStep => ({
  blockMethod: 'import-data',
  blockName: 'Import data',
  parameterValues: { dataSourcePath, namingTemplate: '{{client}}' },
});
/**
 * The password comes from the code column, so a row without a code leaves this step with nothing
 * to fill in.
 */
const PROTECT: PersistedStep = {
  blockMethod: 'protect',
  blockName: 'Protect PDF',
  parameterValues: { ownerPassword: '{{code}}' },
};

/** A workflow with its own folders, and a run in History in which its only document failed at the first step. */
function failedRun(name: string, reasonId: RunReasonId, document: Buffer, ...steps: PersistedStep[]) {
  // The name serves as workflow id, run label, folder and file name. It links the run to its
  // workflow through workflowId, so two stories must not share one.
  const sourceFolder = inHome(name, 'documents');
  const destFolder = inHome(name, 'results');
  [sourceFolder, destFolder].forEach((folder) => mkdirSync(folder, { recursive: true }));
  const fileName = `${name}.pdf`;
  writeFileSync(join(sourceFolder, fileName), document);
  const now = new Date().toISOString();
  const folders = { sourceFolder, destFolder };
  // The failure always points at the first step, so the step that is to blame has to be passed
  // first.
  const failure = { stepIndex: 0, stepName: steps[0]?.blockName, kind: 'local_engine', reasonId, error: '' };
  return {
    workflow: {
      ...folders,
      id: name,
      name,
      stepCount: steps.length,
      lastSavedAt: now,
      mode: 'manual',
      document: { id: name, name, steps, schemaVersion: 3 },
    },
    run: {
      ...folders,
      id: `run of ${name}`,
      workflowId: name,
      workflowName: name,
      startedAt: now,
      filesProcessed: 1,
      succeeded: 0,
      failed: 1,
      unfinishedFiles: { fileNames: [fileName], count: 1 },
      fileResults: [{ fileIndex: 0, fileName, outcome: 'failed', outputPaths: [], failure }],
    },
  };
}

/** Replaces the system's dialogs with a program that returns these paths. Returns the folder of that program. */
function pick(pickedFolder: string, file: string): string {
  const folder = inHome('programs');
  mkdirSync(folder, { recursive: true });
  // The script sees all its arguments as one string and answers with the folder if --directory is
  // among them, otherwise with the file. The single quotes keep paths with spaces whole, so the
  // paths themselves must not contain one.
  const answer = `case "$*" in *--directory*) echo '${pickedFolder}';; *) echo '${file}';; esac`;
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\n${answer}\n`);
  // Without the executable bit the search through PATH would pass over the script.
  chmodSync(join(folder, 'zenity'), 0o755);
  return folder;
}

it('leads from a failed document to its result, by whatever mends it', async () => {
  const pdf = await letter('a');
  const locked = protectedDocument(pdf);
  const gaps = inHome('gaps.csv');
  const whole = inHome('whole.csv');
  // The row has a client but no code, while the second file completes it with 4711.
  writeFileSync(gaps, 'client,code\nBrandt,\n');
  writeFileSync(whole, 'client,code\nBrandt,4711\n');
  const stories = [
    failedRun('Late', 'ostrel-timeout', pdf, FLATTEN),
    failedRun('Locked', 'password-protected', locked, FLATTEN),
    failedRun('Mistyped', 'wrong-password', locked, UNPROTECT, FLATTEN),
    failedRun('Full', 'folder-not-writable', pdf, FLATTEN),
    failedRun('Gaps', 'unresolved-variable', pdf, importData(gaps), PROTECT),
  ];
  const otherFolder = inHome('other results');
  mkdirSync(otherFolder);
  // The script's folder comes first, so it is found before an installed zenity.
  const PATH = [pick(otherFolder, whole), process.env['PATH']].join(delimiter);
  const settings = {
    executionMode: 'local',
    savedWorkflows: stories.map(({ workflow }) => workflow),
    runHistory: stories.map(({ run }) => run),
  };
  const application = afterSetup(inHome(), { PATH }, settings);

  try {
    const page = await application.open();
    await signIn(application, page, mouse);
    const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
    const openRun = async (name: string) => {
      await page.getByRole('link', { name: 'History' }).click();
      await page.getByRole('tab', { name: /^Needs attention/ }).click();
      await press(`Open run of ${name}`);
    };
    // Mending ends on another page than the run, so this goes back to the run through History
    // first.
    const runAgain = async (name: string) => {
      await openRun(name);
      await press('Run again for the failed file');
    };
    const expectResult = (path: string) => eventually(() => existsSync(path), path);

    // Nothing is wrong with this workflow, so trying again is enough.
    await openRun('Late');
    await press('Retry this one');
    await expectResult(inHome('Late/results/Late.pdf'));

    await openRun('Locked');
    await press('Add Unprotect PDF');
    await enterPassword(page);
    await runAgain('Locked');
    await expectResult(inHome('Locked/results/Locked.pdf'));

    await openRun('Mistyped');
    await press('Change the password');
    await enterPassword(page);
    await runAgain('Mistyped');
    await expectResult(inHome('Mistyped/results/Mistyped.pdf'));

    await openRun('Full');
    await press('Choose another folder');
    // The new folder has to show up before the run is repeated, or the result could still go to
    // the old one.
    await page.getByText('other results').first().waitFor();
    await runAgain('Full');
    await expectResult(join(otherFolder, 'Full.pdf'));
    // The result must have moved to the other folder, not have been saved in both.
    expect(existsSync(inHome('Full/results/Full.pdf'))).toBe(false);

    await openRun('Gaps');
    await press('Open the data file');
    await press('Change');
    // The dialog answers with whole.csv, and saving before it is shown could keep the old file.
    await page.getByText('whole.csv').waitFor();
    await press('Save');
    await runAgain('Gaps');
    await expectResult(inHome('Gaps/results/Brandt.pdf'));
  } finally {
    await application.quit();
  }
});

async function enterPassword(page: Page): Promise<void> {
  const settings = page.getByRole('dialog');
  // Filling replaces what the field holds, which matters for "Mistyped", where a password is
  // already set. Typing would add to it.
  await settings.getByRole('textbox').first().fill('owner');
  await settings.getByRole('button', { name: 'Save' }).click();
  // The dialog closes after saving, so the rerun that follows uses the new password.
  await settings.waitFor({ state: 'detached' });
}
