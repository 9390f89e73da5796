import { runStoppably } from '@orvend/platform-tools';
import type { EndSigns } from '@orvend/platform-tools';
import { Piscina } from 'piscina';
import { refusal } from '../errors';
import { reasonOf } from '../full-disk';
import type { Operation } from '../operation';
import type { OutputFile, UploadedFile } from '../upload';

/** What a worker thread gets to do. */
export interface EngineTask {
  operation: Operation;
  files: UploadedFile[];
  /** Results are written here. */
  folder: string;
}

/** Failures of a document are values: a thread can't hand over an error with a type. */
export type EngineResult = { files: OutputFile[]; several: boolean } | { problem: { type: string; detail: string } };

export type EngineOutcome = Exclude<EngineResult, { problem: unknown }>;

/** The PDF library in threads of its own, so that the services answer while documents are in work. */
export class Engine {
  readonly #threads = new Piscina<EngineTask & { endSigns: EndSigns }, EngineResult>({
    filename: new URL('./engine-worker.js', import.meta.url).href,
    minThreads: 0,
    maxThreads: 3,
    // The library's memory never shrinks; a thread that rests gives it back.
    idleTimeout: 30_000,
    // A thread that runs out of memory ends alone only while few young objects survive at once, hence the small space
    // for them; otherwise it takes all services along.
    resourceLimits: { maxOldGenerationSizeMb: 2048, maxYoungGenerationSizeMb: 24 },
  });

  readonly #closing = new AbortController();

  async run(task: EngineTask, signal: AbortSignal): Promise<EngineOutcome> {
    const result = await runStoppably(AbortSignal.any([signal, this.#closing.signal]), (endSigns, stopped) =>
      this.#threads.run({ ...task, endSigns }, { signal: stopped }),
    ).catch((error: unknown): EngineResult => {
      signal.throwIfAborted();
      if (!this.#closing.signal.aborted) console.error('cloud: the PDF library stopped:', error);
      return { problem: { type: 'EngineStopped', detail: 'The PDF library stopped during the work.' } };
    });
    if ('problem' in result) {
      const { type, detail } = result.problem;
      throw await reasonOf(refusal(422, type, 'The document could not be processed', detail), task.folder);
    }
    return result;
  }

  close(): Promise<void> {
    this.#closing.abort();
    return this.#threads.close();
  }
}
