import { logger } from './logger';
import { redactedMessage } from './redact';
import { isRecord, isText } from './shapes';

/** What the page tells of a finished automatic run. */
export interface RunFinishedNotice {
  runId: string;
  /** May be empty. */
  workflowName: string;
  total: number;
  succeeded: number;
  /** Skipped documents are not failures. */
  failed: number;
  outputFolderName?: string;
  /** Why the run saved nothing: one sentence with its full stop. */
  reasonLine?: string;
  /** The page shows this run already. */
  visible: boolean;
}

export interface RunNotificationText {
  title: string;
  body: string;
}

export interface RunNotificationDeps {
  /** The person's setting. */
  enabled(): boolean;
  windowFocused(): boolean;
  openRun(runId: string): void;
  /** Shows one system notification; false where the system has none. */
  present(text: RunNotificationText, onClick: () => void): boolean;
}

/** The longest text of the page that a notification carries. */
const MAX_TEXT = 120;

/** Null for what is no usable notice: without a run, a click would open nothing. */
export function parseRunFinishedNotice(value: unknown): RunFinishedNotice | null {
  if (!isRecord(value)) return null;
  const text = (name: string): string => (isText(value[name]) ? value[name].trim().slice(0, MAX_TEXT) : '');
  const count = (name: string): number => {
    const given = value[name];
    return typeof given === 'number' && Number.isFinite(given) && given > 0 ? Math.floor(given) : 0;
  };
  const runId = text('runId');
  if (!runId) return null;
  const outputFolderName = text('outputFolderName');
  const reasonLine = text('reasonLine');
  return {
    runId,
    workflowName: text('workflowName'),
    total: count('total'),
    succeeded: count('succeeded'),
    failed: count('failed'),
    ...(outputFolderName && { outputFolderName }),
    ...(reasonLine && { reasonLine }),
    visible: value['visible'] === true,
  };
}

export function runNotificationText(notice: RunFinishedNotice): RunNotificationText {
  const { total, succeeded, failed, outputFolderName, reasonLine } = notice;
  const name = notice.workflowName || 'Workflow';
  if (succeeded === 0) {
    return { title: `${name} · Run failed`, body: [reasonLine, 'Click to see the run.'].filter(Boolean).join(' ') };
  }
  if (failed > 0) {
    return {
      title: `${name} · ${succeeded} of ${total} processed, ${failed} failed`,
      body: 'Click to see what failed.',
    };
  }
  return {
    title: `${name} · ${succeeded} ${succeeded === 1 ? 'document' : 'documents'} processed`,
    body: `${outputFolderName ? `Saved to ${outputFolderName}. ` : ''}Click to see the run.`,
  };
}

/** Answers whether a notification was shown. One that can't be shown disturbs nobody. */
export function showRunNotification(notice: RunFinishedNotice, deps: RunNotificationDeps): boolean {
  if (!deps.enabled()) return false;
  // Only a person who looks at this very run needs no word of it.
  if (notice.visible && deps.windowFocused()) return false;
  try {
    return deps.present(runNotificationText(notice), () => deps.openRun(notice.runId));
  } catch (error) {
    logger.warn('Run notification failed to show', { error: redactedMessage(error) });
    return false;
  }
}
