import type { RunFixAction } from './run-fix-action';

/** Why the application itself switched a workflow's watching off. Stored until watching goes back on. */
export const WATCH_STOP_REASONS = [
  'results-in-watched-folder',
  'results-come-back',
  'folder-missing',
  'watch-failed',
] as const;
export type WatchStopReason = (typeof WATCH_STOP_REASONS)[number];

export interface WatchStopFacts {
  readonly workflowName: string;
  /** As the folder cards show it, not a path. */
  readonly watchedFolderName?: string;
  /** Names of the workflows through which results would come back, if they are known. */
  readonly wayBack?: readonly string[] | null | undefined;
}

export interface WatchStopView {
  readonly title: string;
  readonly body: string;
  readonly fix?: RunFixAction;
}

const chooseFolder = (target: 'output' | 'source'): RunFixAction => ({
  kind: 'choose-folder',
  label: 'Choose another folder',
  target,
});

const STOPS: Readonly<Record<WatchStopReason, (folder: string, wayBack: string) => Omit<WatchStopView, 'title'>>> = {
  'results-in-watched-folder': (folder) => ({
    body:
      `Results were set to ${folder}, the folder it watches, so every result would be processed again. ` +
      'Choose another results folder, then switch it back on.',
    fix: chooseFolder('output'),
  }),
  'results-come-back': (folder, wayBack) => ({
    body:
      `${wayBack || 'Other automatic workflows'} would bring its results back to ${folder}, so every result would be processed again. ` +
      'Choose another results folder, then switch it back on.',
    fix: chooseFolder('output'),
  }),
  'folder-missing': (folder) => ({
    body: `Can't find ${folder}. It may have been moved or renamed. Choose another documents folder, then switch it back on.`,
    fix: chooseFolder('source'),
  }),
  'watch-failed': (folder) => ({ body: `Ostrel Orvend couldn't watch ${folder}. Switch it back on to try again.` }),
};

export function describeWatchStop(reason: WatchStopReason, facts: WatchStopFacts): WatchStopView {
  const workflow = facts.workflowName.trim() || 'This workflow';
  const folder = facts.watchedFolderName?.trim() || 'the folder it watches';
  return {
    title: `${workflow} stopped running automatically.`,
    ...STOPS[reason](folder, facts.wayBack?.join(' and ') ?? ''),
  };
}

/** `wayBack`: the workflows through which results would come back to the watched folder. */
export function endlessWatchReason(wayBack: readonly string[] | null) {
  if (!wayBack) return undefined;
  return wayBack.length === 0 ? 'results-in-watched-folder' : 'results-come-back';
}

/** For stored values, which a newer version may have written. */
export function isWatchStopReason(value: unknown): value is WatchStopReason {
  return WATCH_STOP_REASONS.some((reason) => reason === value);
}
