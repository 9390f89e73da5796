import { resolve } from 'node:path';
import { isFilledText, isRecord, isText } from '../shapes';

/** One folder watch as the settings hold it; the page's record has the same fields. */
export interface WatchFolderConfig {
  id: string;
  watchPath: string;
  workflowId: string;
  workflowName: string;
  destPath: string;
  enabled: boolean;
  /** How long the folder must be quiet after a change before it is looked at. */
  debounceMs: number;
  createdAt: string;
  /** The files that the page has been told of, or that were there before the watch. Written by this process alone. */
  seenFiles?: readonly unknown[];
}

/** New files in a watched folder, full paths. */
export interface WatchTriggeredEvent {
  configId: string;
  watchPath: string;
  workflowId: string;
  workflowName: string;
  destPath: string;
  files: string[];
}

/** Files that arrived while the application was closed. */
export type WatchCatchupItem = WatchTriggeredEvent;

type Fields = Readonly<Record<string, unknown>>;

const DEFAULT_DEBOUNCE_MS = 3_000;

/** Null for what can't be watched: a record without an id or a folder. */
export function readWatch(value: unknown): WatchFolderConfig | null {
  if (!isRecord(value)) return null;
  const { id, watchPath, debounceMs, seenFiles } = value;
  if (!isFilledText(id) || !isFilledText(watchPath)) return null;
  const text = (name: string): string => (isText(value[name]) ? value[name] : '');
  return {
    id,
    watchPath,
    workflowId: text('workflowId'),
    workflowName: text('workflowName'),
    destPath: text('destPath'),
    enabled: value['enabled'] === true,
    debounceMs: typeof debounceMs === 'number' && debounceMs >= 0 ? debounceMs : DEFAULT_DEBOUNCE_MS,
    createdAt: text('createdAt'),
    ...(Array.isArray(seenFiles) && { seenFiles }),
  };
}

export const readWatches = (stored: unknown): WatchFolderConfig[] =>
  (Array.isArray(stored) ? stored : []).map(readWatch).filter((watch) => watch !== null);

export const toEvent = (record: WatchFolderConfig, files: string[]): WatchTriggeredEvent => ({
  configId: record.id,
  watchPath: record.watchPath,
  workflowId: record.workflowId,
  workflowName: record.workflowName,
  destPath: record.destPath,
  files,
});

/** The record as the page sent it, with the baseline of the stored one as long as it watches the same folder. */
export function keepBaseline(sent: Fields, stored: Fields): Record<string, unknown> {
  const record = { ...sent };
  delete record['seenFiles'];
  const isSame =
    isText(sent['watchPath']) &&
    isText(stored['watchPath']) &&
    resolve(sent['watchPath']) === resolve(stored['watchPath']);
  return isSame && stored['seenFiles'] ? { ...record, seenFiles: stored['seenFiles'] } : record;
}
