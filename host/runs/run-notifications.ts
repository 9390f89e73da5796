import type { RunFinishedNotice } from '@orvend/bridge-contract';
import * as z from 'zod';
import { logger } from '../tools/logger';
import { redactedMessage } from '../secrets/redact';

export interface RunNotificationText {
  title: string;
  body: string;
}

export interface RunNotificationDeps {
  /** Whether the person wants notifications. */
  enabled(): boolean;
  windowFocused(): boolean;
  openRun(runId: string): void;
  /** Shows one system notification; false where the system has none. */
  present(text: RunNotificationText, onClick: () => void): boolean;
}

/** The longest text of the page that a notification carries. */
const MAX_TEXT = 120;

const text = z
  .string()
  .catch('')
  .transform((value) => value.trim().slice(0, MAX_TEXT));
const count = z
  .number()
  .catch(0)
  .transform((value) => Math.max(Math.floor(value), 0));
const noticeForm = z.object({
  runId: text,
  workflowName: text,
  total: count,
  succeeded: count,
  failed: count,
  outputFolderName: text,
  reasonLine: text,
  visible: z.boolean().catch(false),
});

/** Null for an unusable notice, such as one without a run, which a click couldn't open. */
export function parseRunFinishedNotice(value: unknown): RunFinishedNotice | null {
  const { data } = noticeForm.safeParse(value);
  if (!data?.runId) return null;
  const { outputFolderName, reasonLine, ...notice } = data;
  return { ...notice, ...(outputFolderName && { outputFolderName }), ...(reasonLine && { reasonLine }) };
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

/** Answers whether a notification was shown; never fails. */
export function showRunNotification(notice: RunFinishedNotice, deps: RunNotificationDeps): boolean {
  if (!deps.enabled()) return false;
  // A person who is looking at this run sees its end anyway.
  if (notice.visible && deps.windowFocused()) return false;
  try {
    return deps.present(runNotificationText(notice), () => deps.openRun(notice.runId));
  } catch (error) {
    logger.warn('Run notification failed to show', { error: redactedMessage(error) });
    return false;
  }
}
