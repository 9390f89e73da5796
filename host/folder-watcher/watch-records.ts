import type { WatchFolderConfig, WatchTriggeredEvent } from '@orvend/bridge-contract';
import * as z from 'zod';

const text = z.string().catch('');
const WATCH = z.object({
  id: z.string().min(1),
  watchPath: z.string().min(1),
  workflowId: text,
  workflowName: text,
  destPath: text,
  enabled: z.boolean().catch(false),
  debounceMs: z.number().min(0).catch(3_000),
  createdAt: text,
});

/** Null for a record without an id or a folder. The seen files are read by `WatchList`. */
export const readWatch = (value: unknown): WatchFolderConfig | null => WATCH.safeParse(value).data ?? null;

export const toEvent = (watch: WatchFolderConfig, files: readonly string[]): WatchTriggeredEvent => ({
  configId: watch.id,
  watchPath: watch.watchPath,
  workflowId: watch.workflowId,
  workflowName: watch.workflowName,
  destPath: watch.destPath,
  files,
});
