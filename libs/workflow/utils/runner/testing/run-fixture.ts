/*
 * Sets up the folders, documents and host that a runner test needs, and turns the event stream of
 * a run into one object to compare. A test file calls useRunFixture once at its top; the hooks
 * registered there reset the fixture before each test and check afterwards that no temporary
 * folder is left. A run goes from step ids and file names through request to a new runner over the
 * current host, and its events are gathered until the stream ends.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { ParameterValues, RunEvent, RunEventType, WorkflowStep } from '@orvend/core-utils';
import { getBlockById } from '@orvend/core-utils';
import { afterEach, beforeEach, expect } from 'vitest';
import { useTempFolder } from '../../../../../host/testing/temp-folder';
import type { RunRequest } from '../workflow-runner.service';
import { createWorkflowRunner } from '../workflow-runner.service';
import { RunHost } from './run-host';

/** Block ids, with the values that a step needs. */
export type Steps = readonly (string | readonly [id: string, values: ParameterValues])[];

export function workflow(steps: Steps): WorkflowStep[] {
  return steps.map((step, i) => {
    // A bare id is a step without values; an unknown id throws here, before anything runs.
    const [id, parameterValues] = typeof step === 'string' ? [step, {}] : step;
    const block = getBlockById(id);
    if (!block) throw new Error(`There is no block "${id}"`);
    return { id: `step-${i}`, block, parameterValues };
  });
}

export interface Ending {
  readonly events: readonly RunEvent[];
  /** What the stream failed with. */
  readonly error: string | undefined;
  /** Succeeded, failed, skipped, excluded. */
  readonly counts: readonly (number | undefined)[];
  /** Kind and reason of each failure. */
  readonly failures: readonly string[];
}

/**
 * The type guard narrows the events, so that callers can read the fields of that one type without
 * a cast.
 */
export function only<Type extends RunEventType>(events: readonly RunEvent[], type: Type) {
  return events.filter((event): event is Extract<RunEvent, { type: Type }> => event.type === type);
}

/** A documents folder "in", a results folder "out", and runs from one to the other. */
export class RunFixture {
  /**
   * Only a placeholder: reset puts a new host here before each test, so that no script or record
   * passes from one test to the next.
   */
  host = new RunHost('');

  constructor(readonly at: (...names: string[]) => string) {}

  reset(): void {
    for (const folder of ['in', 'out']) mkdirSync(this.at(folder), { recursive: true });
    this.host = new RunHost(this.at('temp'));
  }

  /** Makes documents whose content is their name without its ending. */
  sources(...names: string[]): string[] {
    return names.map((name) => {
      const path = this.at('in', name);
      // A document that exists keeps its content, so runs can share names. The content ends at the
      // first dot: "a.pdf" holds "a".
      if (!existsSync(path)) writeFileSync(path, basename(name).replace(/\..*/, ''));
      return path;
    });
  }

  /** Every file below a folder, with its content. */
  contentOf(folder: string): Record<string, string> {
    const root = this.at(folder);
    const files = readdirSync(root, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
    const paths = files.map(({ parentPath, name }) => join(parentPath, name)).sort();
    // Keys are paths relative to the folder, in sorted order, so that equal trees compare as
    // equal.
    return Object.fromEntries(paths.map((path) => [path.slice(root.length + 1), readFileSync(path, 'utf8')]));
  }

  /**
   * The given fields are spread last and replace the defaults, so a test can name its own destDir
   * or cancelToken.
   */
  request(steps: Steps, names: readonly string[], request: Partial<RunRequest> = {}): RunRequest {
    return {
      steps: workflow(steps),
      sourceFiles: this.sources(...names),
      destDir: this.at('out'),
      baseUrl: 'https://api.test/',
      accessToken: '',
      ...request,
    };
  }

  /** Follows a run to its end. */
  async run(steps: Steps, names: readonly string[], request?: Partial<RunRequest>): Promise<Ending> {
    const events: RunEvent[] = [];
    const stream = createWorkflowRunner(...this.host.capabilities).run(this.request(steps, names, request));
    // Resolves on failure as well, so that a test can look at the events that came before the
    // error.
    const error = await new Promise<string | undefined>((resolve) => {
      stream.subscribe({
        next: (event) => events.push(event),
        error: (caught: unknown) => resolve(caught instanceof Error ? caught.message : String(caught)),
        complete: () => resolve(undefined),
      });
    });
    const end = only(events, 'runCompleted').at(0);
    // If the run reported its end, nothing may follow that event; without one, the last event is
    // compared with itself and passes.
    expect(events.at(-1)).toEqual(end ?? events.at(-1));
    // Without a runCompleted event, counts is empty rather than four zeros, which tells a failed
    // stream from a run that finished nothing.
    return {
      events,
      error,
      counts: end ? [end.succeededFiles, end.failedFiles, end.skippedFiles, end.excludedFiles] : [],
      failures: only(events, 'stepFailed').map(({ failureKind, reasonId }) => `${failureKind} ${reasonId}`),
    };
  }
}

export function useRunFixture(): RunFixture {
  const fixture = new RunFixture(useTempFolder());
  beforeEach(() => fixture.reset());
  // Whatever happens to a run, it leaves nothing behind.
  afterEach(() => {
    // The folder exists only if a run asked for one. A failure here belongs to the test that has
    // just ended, which must wait for its clean-up.
    if (existsSync(fixture.at('temp'))) expect(readdirSync(fixture.at('temp'))).toEqual([]);
  });
  return fixture;
}
