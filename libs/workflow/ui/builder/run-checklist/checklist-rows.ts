import type { RunFixAction } from '@orvend/core-utils';
import type { RunCheckIcon, RunCheckItem, RunChecks, RunCheckSeverity } from '@orvend/workflow-utils';

/** One line of the checklist. */
export interface ChecklistRow {
  /** The check's; with ":alt" for the line that leaves everything as it is. */
  readonly id: string;
  readonly severity: RunCheckSeverity;
  readonly icon: RunCheckIcon;
  readonly blockId?: string;
  readonly title: string;
  readonly explanation: string;
  /** Absent: there is nothing to press. */
  readonly action?: RunFixAction;
}

/** What stops a run, then what it asks. What is only worth checking isn't told: it stops nothing. */
export function checklistRows({ blockers, choices }: RunChecks): readonly ChecklistRow[] {
  return [...blockers, ...choices].flatMap(rowsOf);
}

function rowsOf({ id, severity, icon, blockId, title, explanation, fix, alt }: RunCheckItem): ChecklistRow[] {
  const about = { severity, icon, ...(blockId !== undefined && { blockId }) };
  const row = { ...about, id, title, explanation, ...(fix && { action: fix }) };
  return alt ? [row, { ...about, id: `${id}:alt`, title: alt.label, explanation: title, action: alt }] : [row];
}

/** Where a key moves the focus among the lines that can be pressed; `index` is -1 while it is on none of them. */
export function nextRowIndex(key: string, index: number, count: number): number | undefined {
  if (count === 0) return undefined;
  switch (key) {
    case 'ArrowDown':
      return (index + 1) % count;
    case 'ArrowUp':
      return index <= 0 ? count - 1 : index - 1;
    case 'Home':
      return 0;
    case 'End':
      return count - 1;
    default:
      return undefined;
  }
}
