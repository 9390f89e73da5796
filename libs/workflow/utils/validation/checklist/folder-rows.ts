/*
 * Builds the rows about the folder that documents come from and the one that results go to. Each
 * builder tests its facts from the most basic problem to the most particular and returns the first
 * that applies, or undefined when there is nothing to say. Results rows start as blockers with a
 * button for choosing another output folder, and `asChoice` softens those that a person may
 * accept. An automatic run has nobody to accept them, so there the same situation stays a blocker.
 */
import type { RunFixAction } from '@orvend/core-utils';
import { folderName } from '@orvend/core-utils';
import { documentsProblem } from '../../wording/folder-problems';
import type { RunCheckId, RunCheckItem, RunCheckWorkflow } from './run-checks';

export const chooseFolder = (label: string, target: 'source' | 'output'): RunFixAction => ({
  kind: 'choose-folder',
  label,
  target,
});

/** A folder that nobody has looked at yet has nothing wrong with it, nor has an empty one that files are to come to. */
export function documentsFolderRow(
  { sourceFolder, sourceScan }: RunCheckWorkflow,
  auto: boolean,
): RunCheckItem | undefined {
  const row = (id: RunCheckId, title: string, explanation: string, fixLabel: string): RunCheckItem => ({
    id,
    severity: 'blocker',
    icon: 'documents',
    title,
    explanation,
    fix: chooseFolder(fixLabel, 'source'),
  });
  if (!sourceFolder) return row('documents-folder', 'Documents', 'Choose the folder with the documents.', 'Choose');
  const name = folderName(sourceFolder);
  // Without a scan there is no problem to report, and the test for supported files below finds no
  // count of zero either.
  const problem = sourceScan && documentsProblem(sourceFolder, sourceScan);
  if (problem) return row('documents-folder-missing', problem.title, problem.explanation, 'Choose again');
  if (sourceScan?.supported === 0 && !auto) {
    const explanation = `${name} has no supported files.`;
    return row('no-files-to-process', 'No files to process', explanation, 'Choose another');
  }
  return undefined;
}

export function resultsFolderRow(workflow: RunCheckWorkflow): RunCheckItem | undefined {
  // Only an explicit false makes a row for the two checks on a chosen folder. Testing for falsy
  // values instead would turn null and undefined, which mean unknown, into blockers.
  const { destFolder, destExists, destReadable } = workflow;
  if (!destFolder) {
    const explanation = 'Choose where the processed files go.';
    return resultsRow('results-folder', 'Save results to', explanation, 'Choose');
  }
  const name = folderName(destFolder);
  if (destExists === false) {
    const explanation = 'It may have been moved or renamed, or its drive is disconnected.';
    return resultsRow('results-folder-missing', `Can't find ${name}`, explanation, 'Choose again');
  }
  if (destReadable === false) {
    const explanation = "Ostrel Orvend doesn't have permission to read it. Choose another folder.";
    return resultsRow('results-folder-unreadable', `Can't open ${name}`, explanation, 'Choose again');
  }
  return undefined;
}

const resultsRow = (id: RunCheckId, title: string, explanation: string, fixLabel: string): RunCheckItem => ({
  id,
  severity: 'blocker',
  icon: 'results',
  title,
  explanation,
  fix: chooseFolder(fixLabel, 'output'),
});

/** An automatic run would take its results for new documents. */
export function sameFolderRow(
  { sourceFolder, destFolder, wayBack }: RunCheckWorkflow,
  auto: boolean,
): RunCheckItem | undefined {
  // Letter case is ignored, so "C:/Docs" and "c:/docs" count as one folder. The test for "" keeps
  // two unchosen folders from counting as the same; `resultsFolderRow` already reports the missing
  // one.
  const isSame = destFolder !== '' && sourceFolder.toLowerCase() === destFolder.toLowerCase();
  // Names the workflows that carry the results back: `['A', 'B']` reads "A and B would bring them
  // there". When both folders are the same, the plainer row below says enough.
  if (auto && !isSame && wayBack && wayBack.length > 0) {
    const title = `Results come back to ${folderName(sourceFolder)}`;
    const explanation = `${wayBack.join(' and ')} would bring them there, and each would be processed again. Choose another folder for results.`;
    return resultsRow('results-in-watched-folder', title, explanation, 'Change');
  }
  // For separate folders, a row is due only in an automatic run with a `wayBack`. An empty list
  // still counts as one, but has no names to give, so it gets the general wording below.
  if (!isSame && !(auto && wayBack)) return undefined;
  if (auto) {
    const explanation = 'Every result would be processed again. Choose another folder for results.';
    return resultsRow('results-in-watched-folder', 'Results go into the watched folder', explanation, 'Change');
  }
  // Only a run that a person starts gets this far, so the same folder for both is theirs to
  // accept.
  const title = `Results go into ${folderName(destFolder)}`;
  const explanation = 'Mixed in with the originals, and picked up again if it runs automatically.';
  return asChoice(resultsRow('results-in-source-folder', title, explanation, 'Change'), 'Keep it');
}

export function folderInUseRow({ destFolder, destInUseBy }: RunCheckWorkflow, auto: boolean): RunCheckItem | undefined {
  if (!destFolder || !destInUseBy) return undefined;
  const facts = `${destInUseBy} is running and saving into ${folderName(destFolder)} right now`;
  const row = (explanation: string) =>
    resultsRow('results-folder-in-use', 'Another workflow is saving here', explanation, 'Choose another folder');
  // The same fact ends in different sentences: an automatic run is told to change the folder,
  // while a person hears what would happen and may run anyway.
  return auto
    ? row(`${facts}. Choose another folder for results.`)
    : asChoice(row(`${facts}, so results from both workflows would end up mixed together.`), 'Run anyway');
}

/** Makes a row a choice, which lets the person leave things as they are. */
const asChoice = (row: RunCheckItem, label: string): RunCheckItem => ({
  ...row,
  severity: 'choice',
  alt: { kind: 'keep-as-is', label, choice: row.id },
});
