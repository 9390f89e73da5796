/*
 * Builds a home folder of a chosen size on disk: source and results folders, empty PDF files, and
 * one `settings.json` with workflows, history, chats and watched folders. The constructor makes
 * the folders, which `fill` needs for its files. Everything is derived from running numbers, so
 * the same index links a workflow, its name, its folders and its watch entry. Dates are counted
 * back from the present, so they keep their age whenever the home is built.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { version } from '../../package.json';
import { inSlices } from '../../host/tools/in-slices';
import type { AssistantConversation } from '../../libs/assistant/utils/conversation';
import type { PersistedStep, RunHistoryEntry } from '../../libs/core/utils';

const HOUR = 60 * 60_000;
const ago = (hours: number): string => new Date(Date.now() - hours * HOUR).toISOString();
/**
 * Calls `make` with 0 to `count - 1`. A fraction in `count` is dropped, so 3.3 gives three items.
 */
const times = <T>(count: number, make: (index: number) => T): T[] => Array.from({ length: count }, (_, at) => make(at));

/**
 * `files` is the total over all folders, not the number in each. `watches` also counts the folders
 * run by hand, so `byHand` can't be larger. With any workflows, `watches` must be at least 1,
 * because they are spread over the folders by remainder.
 */
export interface Size {
  readonly workflows: number;
  readonly runs: number;
  readonly chats: number;
  readonly watches: number;
  readonly files: number;
  /** How many of the folders aren't watched, since their workflows are run by hand. */
  readonly byHand?: number;
}

export const FIRST_DAY: Size = { workflows: 1, runs: 0, chats: 0, watches: 1, files: 10 };
/**
 * This gives 5000 files in each of 20 folders. The first 20 workflows have a folder of their own,
 * and the other 280 share these folders in turn.
 */
export const HUNDREDTH_DAY: Size = { workflows: 300, runs: 200, chats: 20, watches: 20, files: 100_000 };

/** The folders and settings of a person who has used the application for some time. */
export class UsedHome {
  readonly documents: readonly string[];
  /** Each watched folder has its own results folder, since automatic runs can't share one. */
  readonly results: readonly string[];

  constructor(
    home: string,
    private readonly size: Size,
    /** The parent of the watched folders, if they are on another disk. */
    incoming = join(home, 'documents'),
  ) {
    this.results = times(size.watches, (index) => join(home, `results/${index}`));
    this.documents = times(size.watches, (index) => join(incoming, `Incoming ${index}`));
    for (const folder of [...this.results, ...this.documents]) mkdirSync(folder, { recursive: true });
  }

  /** Creates the folders, the settings, and files that count as already processed. */
  async fill(dataFolder: string, debounceMs: number): Promise<void> {
    const { workflows, runs, chats, watches, files } = this.size;
    // One list of full paths for each folder. The lists stay separate because each becomes the
    // `seenFiles` of its own watch entry, while `flat` joins them only for writing.
    const namesIn = times(watches, (watch) => times(files / watches, (index) => this.#file(watch, index)));
    // Each slice is awaited before the next one, so that 100,000 writes aren't all started at
    // once.
    for await (const some of inSlices(namesIn.flat(), 500)) {
      await Promise.all(some.map((file) => writeFile(file, '')));
    }
    const settings = {
      schemaVersion: 12,
      lastAppVersion: version,
      onboardingCompleted: true,
      savedWorkflows: times(workflows, (index) => this.#workflow(index)),
      runHistory: times(runs, (index) => this.#run(index)),
      assistantConversations: times(chats, chat),
      watchFolders: namesIn.slice(0, this.#automatic).map((seenFiles, index) => ({
        id: `w${index}`,
        watchPath: this.documents[index],
        workflowId: `w${index}`,
        workflowName: nameOf(index),
        destPath: this.results[index],
        enabled: true,
        debounceMs,
        createdAt: ago(2400),
        seenFiles,
      })),
    };
    mkdirSync(dataFolder, { recursive: true, mode: 0o700 });
    writeFileSync(join(dataFolder, 'settings.json'), JSON.stringify(settings, null, 2));
  }

  /**
   * Folders run by hand are the last ones: with 20 watches and 5 by hand, `w0` to `w14` are
   * automatic, and folders 15 to 19 get files but no watch entry. `fill` and `#workflow` must use
   * the same limit, or a workflow's mode would contradict the watch entries.
   */
  get #automatic(): number {
    return this.size.watches - (this.size.byHand ?? 0);
  }

  #file(watch: number, index: number): string {
    return join(this.documents[watch] ?? '', `Scan from reception, invoice ${index}.pdf`);
  }

  #workflow(index: number) {
    const watch = index % this.size.watches;
    // With 20 watches, workflow 45 uses folder 5 and has six steps, while workflows 0 to 19 have
    // two. Automatic workflows are among the latter, so they always have the short list.
    const steps = index < this.size.watches ? CHECK : [...CHECK, ...CHECK, ...CHECK];
    const id = `w${index}`;
    const name = nameOf(index);
    // Workflow 5 was changed 5 hours ago. Up to 2400 workflows, no change is dated before the
    // creation.
    const changed = ago(index);
    return {
      id,
      name,
      sourceFolder: this.documents[watch],
      destFolder: this.results[watch],
      stepCount: steps.length,
      lastSavedAt: changed,
      ...(index < this.#automatic ? { mode: 'auto', watchEnabled: true } : { mode: 'manual' }),
      document: { id, name, description: '', steps, schemaVersion: 3, createdAt: ago(2400), updatedAt: changed },
    };
  }

  /** An entry in History of the largest possible size, with a list of files. */
  #run(index: number): RunHistoryEntry {
    const destFolder = this.results[0] ?? '';
    // Has to be even: the halves below are then whole numbers and agree with the file list, where
    // every odd index failed.
    const documents = 100;
    const failure = {
      stepIndex: 1,
      stepName: 'Set PDF properties',
      kind: 'cloud_api',
      error: 'x'.repeat(300),
    } as const;
    // Run 0 is 12 hours old and run 199 is 2400 hours old, as old as the watch entries. Only the
    // 25 newest runs list their 100 files; the others have just the totals and 20 output paths.
    return {
      id: `run ${index}`,
      workflowId: `w${index % this.size.workflows}`,
      workflowName: nameOf(index % this.size.workflows),
      startedAt: ago(12 * index + 12),
      completedAt: ago(12 * index + 12),
      durationMs: 60_000,
      sourceFolder: this.documents[0] ?? '',
      destFolder,
      filesProcessed: documents,
      succeeded: documents / 2,
      failed: documents / 2,
      creditsEstimate: 0,
      logPath: '',
      trigger: 'watch',
      stepResults: CHECK.map(({ blockName: stepName }, stepIndex) => {
        return { stepIndex, stepName, succeeded: documents / 2, failed: stepIndex * (documents / 2), skipped: 0 };
      }),
      outputPaths: times(20, (at) => join(destFolder, `Old ${index} ${at}.pdf`)),
      outputCount: documents / 2,
      ...(index < 25 && {
        fileResults: times(documents, (fileIndex) => ({
          fileIndex,
          fileName: `Old ${index} ${fileIndex}.pdf`,
          ...(fileIndex % 2 > 0
            ? { outcome: 'failed', outputPaths: [], failure }
            : { outcome: 'saved', outputPaths: [join(destFolder, `Old ${index} ${fileIndex}.pdf`)] }),
        })),
      }),
    };
  }
}

/** The steps of every automatic workflow. */
const CHECK: readonly PersistedStep[] = [
  { blockMethod: 'rotate', blockName: 'Rotate pages', parameterValues: { page_index: '-1', amount: '90' } },
  { blockMethod: 'set-properties', blockName: 'Set PDF properties', parameterValues: { title: 'Checked' } },
];

export const nameOf = (workflow: number): string => `Invoices of customer ${workflow}`;

/** A long chat, with 1.3 MB of tool results. */
function chat(index: number): AssistantConversation {
  // Built once, but written out in full for each of the 100 tool results, since JSON can't share a
  // string. This makes up most of the chat's size.
  const listing = JSON.stringify(
    times(100, (file) => `/home/karin/Documents/Scan from reception, invoice ${file}.pdf`),
  );
  // The chat is stored twice, as displayed messages and as API messages. In both, even positions
  // belong to the user and odd ones to the assistant; API message 2, for example, holds the result
  // of call `t1` from message 1.
  return {
    id: `chat ${index}`,
    workflowId: `w${index}`,
    title: 'Rotate all scans and name them after their invoice number',
    createdAt: ago(24 * index),
    updatedAt: ago(24 * index),
    messages: times(200, (at) => ({
      id: `${index} ${at}`,
      role: at % 2 > 0 ? 'assistant' : 'user',
      parts: [{ type: 'text', text: '**Rotate** the scans, then name them after their invoice number. '.repeat(10) }],
      createdAt: ago(24 * index),
    })),
    apiMessages: times(200, (at) =>
      at % 2 > 0
        ? { role: 'assistant', content: [{ type: 'tool_use', id: `t${at}`, name: 'list_source_files', input: {} }] }
        : { role: 'user', content: [{ type: 'tool_result', tool_use_id: `t${at - 1}`, content: listing }] },
    ),
  };
}
