import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { DocumentReport, RunReport } from '../../apps/orvend-wizard/src/testing/run-handle';
import { connectControl } from '../../platform/cloud';
import { readDeployment } from '../../scripts/deployment.mjs';
import type { Documents, Kind } from './documents';
import { titleOf, writeMixedFolder } from './documents';
import { openPdf } from './opened-pdf';
import { OtherProgram } from './other-program';
import type { RunWindow } from './run-window';
import { WORKFLOWS } from './workflows';

const { issuer } = readDeployment('local') as { issuer: string };
/** About as long as the runs take on a machine without other load. */
const SAVING_MS = 10_000;

const OUTCOMES: Readonly<Record<Kind, DocumentReport['outcome']>> = {
  sound: 'succeeded',
  protected: 'failed',
  damaged: 'failed',
  other: 'skipped',
};

/**
 * Runs a workflow in each mode over the same mixed folder, all at once and with the same results folder, to which
 * another program writes files of the same names. Fails unless each run reports each document once, all results are
 * correct, and no file was replaced. Returns the number of results.
 */
export async function runMixedFolder(window: RunWindow, folder: string): Promise<number> {
  const sourceFolder = join(folder, 'documents');
  const destFolder = join(folder, 'results');
  mkdirSync(sourceFolder, { recursive: true });
  mkdirSync(destFolder);
  const documents = await writeMixedFolder(sourceFolder);
  const before = contentsOf(sourceFolder);

  const names = [...documents.keys()].map((name) => name.replace(/\.PDF$/, '.pdf'));
  const other = new OtherProgram(destFolder, names);
  const isAtWork = other.work();
  const reports = await Promise.all(
    Object.entries(WORKFLOWS).map(async ([workflowId, { steps, mode }]) => {
      const report = await window.run({ workflowId, steps, mode, sourceFolder, destFolder });
      expectEach(report, documents, workflowId);
      return { report, workflowId };
    }),
  );
  const othersFiles = other.end();
  await isAtWork;

  const results = reports.flatMap(({ report }) => report.documents.flatMap(({ outputPaths }) => outputPaths));
  const found = readdirSync(destFolder).map((name) => join(destFolder, name));
  expectEqual('files in the results folder', found.sort(), [...results, ...othersFiles].sort());
  expectEqual('documents after the runs', contentsOf(sourceFolder), before);
  await window.cleanedUp();
  for (const { report, workflowId } of reports) await expectResults(report, workflowId);
  return results.length;
}

/** Does the same while the page constantly saves its workflows. The runs must not lose their access token by that. */
export async function runWhileSaving(window: RunWindow, folder: string): Promise<{ results: number; saves: number }> {
  const cloud = connectControl(issuer);
  const tokensBefore = (await cloud.requests('identity.token')).length;
  const saving = window.saveWorkflowsFor(SAVING_MS);
  const results = await runMixedFolder(window, folder);
  const saves = await saving;
  expectEqual('requests for a token', (await cloud.requests('identity.token')).length, tokensBefore);
  return { results, saves };
}

/** Checks that the run has reported each document once with the right outcome, and that its entry in History agrees. */
function expectEach({ documents: reported, row }: RunReport, documents: Documents, workflowId: string): void {
  const outcomes = [...documents].map(([name, kind]) => `${name}: ${OUTCOMES[kind]}`);
  expectEqual(workflowId, reported.map(({ name, outcome }) => `${name}: ${outcome}`).sort(), outcomes.sort());
  const count = (outcome: string) => reported.filter((document) => document.outcome === outcome).length;
  const { filesProcessed, succeeded, failed, skipped, workflowName, stepResults } = row ?? {};
  expectEqual(
    `History's row of ${workflowId}`,
    { workflowName, filesProcessed, succeeded, failed, skipped, steps: stepResults?.length },
    {
      workflowName: workflowId,
      filesProcessed: documents.size,
      succeeded: count('succeeded'),
      failed: count('failed'),
      skipped: count('skipped'),
      steps: WORKFLOWS[workflowId]?.steps.length,
    },
  );
}

async function expectResults({ documents }: RunReport, workflowId: string): Promise<void> {
  const { password, shows } = WORKFLOWS[workflowId] ?? {};
  const expectResult = async ({ name, outcome, outputPaths }: DocumentReport) => {
    expectEqual(`results of ${name}`, outputPaths.length, outcome === 'succeeded' ? 1 : 0);
    for (const path of outputPaths) {
      const opened = await openPdf(path, password);
      expectEqual(path, { ...opened, ...shows, pages: 2 }, opened);
      if (!opened.text.includes(titleOf(name))) throw new Error(`${path} is not what became of ${name}`);
    }
  };
  await Promise.all(documents.map(expectResult));
}

function contentsOf(folder: string): string[] {
  const files = readdirSync(folder, { withFileTypes: true }).filter((entry) => entry.isFile());
  return files.map(({ name }) => {
    const content = readFileSync(join(folder, name));
    return `${name} ${createHash('sha256').update(content).digest('hex')}`;
  });
}

export function expectEqual(what: string, found: unknown, expected: unknown): void {
  if (isDeepStrictEqual(found, expected)) return;
  throw new Error(`${what}: expected ${JSON.stringify(expected)}, found ${JSON.stringify(found)}`);
}
