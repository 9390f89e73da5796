import type { BridgeService } from '@orvend/bridge-data-access';
import { NOT_A_WORKFLOW_MESSAGE, previewWorkflowFile } from '@orvend/workflow-utils';
import type { WorkflowFileResult } from '@orvend/workflow-utils';

/** The most characters that a workflow file may have. */
export const MAX_IMPORT_BYTES = 1_000_000;
/** What one of those characters takes at most in a file. */
const BYTES_PER_CHARACTER = 3;

const UNREADABLE = refusal('This file could not be read, so it can’t be imported.');

/** What importing the file at this path would add, or why it can't be imported. */
export async function previewFile(bridge: BridgeService, filePath: string): Promise<WorkflowFileResult> {
  try {
    // Checked before reading: somebody may have picked a film by mistake.
    const size = await bridge.invoke('file:size', filePath);
    if (size > MAX_IMPORT_BYTES * BYTES_PER_CHARACTER) return tooLong(size, 'bytes');
    const content = await bridge.invoke('file:read-text', filePath);
    return content ? previewText(content) : UNREADABLE;
  } catch {
    // The main process has logged why.
    return UNREADABLE;
  }
}

/** The same for the text of a file. */
export const previewText = (content: string): WorkflowFileResult =>
  content.length > MAX_IMPORT_BYTES ? tooLong(content.length, 'characters') : previewWorkflowFile(content);

const tooLong = (length: number, unit: string) =>
  refusal(NOT_A_WORKFLOW_MESSAGE, `The file has ${length} ${unit}; ${MAX_IMPORT_BYTES} characters are the most`);

function refusal(message: string, detail?: string): WorkflowFileResult {
  return { ok: false, error: { problem: 'not-a-workflow', message, ...(detail !== undefined && { detail }) } };
}
