import type { FileErrorCode } from '@orvend/bridge-contract';
import { fileErrorOf } from './reason-mapper';

export const HISTORY_SAVE_FAILED = 'Recent runs couldn’t be saved to History.';
export const FOLDER_NOT_FOUND = "Can't find that folder. It may have been moved or deleted.";
export const WORKFLOW_LIST_SAVE_FAILED = 'Your workflow list couldn’t be saved.';

const WRITE_FAILURES: Readonly<Record<FileErrorCode, string>> = {
  ENOSPC: 'There’s no space left on the disk.',
  EDQUOT: 'You’ve reached your storage limit.',
  EFBIG: 'The file is too large for that disk.',
  EACCES: 'You don’t have permission to save there.',
  EPERM: 'You don’t have permission to save there.',
  EROFS: 'That disk is read-only.',
  EBUSY: 'The file is open in another program.',
  ETXTBSY: 'The file is open in another program.',
  ENOENT: 'That folder no longer exists.',
};

/** What an error's text picks up on its way from the main process. */
const BRIDGE_WRAPPER = /^Error invoking remote method '[^']*':\s*/;

/** A main-process error may arrive with its own prefix inside the wrapper; more layers than this are its own text. */
const MAX_LAYERS = 4;

/** The innermost text of an error: still technical, for places that have nothing better. */
export function cleanErrorText(error: unknown): string {
  let text = (error instanceof Error ? error.message : typeof error === 'string' ? error : '').trim();
  for (let layer = 0; layer < MAX_LAYERS; layer++) {
    text = text
      .replace(BRIDGE_WRAPPER, '')
      .replace(/^Error:\s*/, '')
      .trim();
  }
  return text;
}

/** Why a file could not be written, or "" where there is no sentence for the cause. */
export function fileWriteReason(error: unknown): string {
  const code = fileErrorOf(error);
  return code ? WRITE_FAILURES[code] : '';
}

export const stepGoneMessage = (stepName: string): string => `"${stepName}" is no longer a step of this workflow.`;

export function exportFailedMessage(workflowName: string, error: unknown): string {
  return `Couldn’t export “${workflowName}”. ${fileWriteReason(error)}`.trimEnd();
}
