import type { RunFixAction } from '@orvend/core-utils';
import type { RunCheckIcon, RunCheckItem, RunChecks, RunCheckSeverity } from '@orvend/workflow-utils';

/** One line of the checklist. */
export interface ChecklistRow {
  /** The id of the check; with ":alt" for the line that accepts things as they are. */
  readonly id: string;
  readonly severity: RunCheckSeverity;
  readonly icon: RunCheckIcon;
  readonly blockId?: string;
  readonly title: string;
  readonly explanation: string;
  /** Without an action the line can't be pressed. */
  readonly action?: RunFixAction;
}

/** First what prevents the run, then what the person has to decide. Mere hints (`worthChecking`) are left out. */
export function checklistRows({ blockers, choices }: RunChecks): readonly ChecklistRow[] {
  return [...blockers, ...choices].flatMap(rowsOf);
}

function rowsOf({ id, severity, icon, blockId, title, explanation, fix, alt }: RunCheckItem): ChecklistRow[] {
  const about = { severity, icon, ...(blockId !== undefined && { blockId }) };
  const row = { ...about, id, title, explanation, ...(fix && { action: fix }) };
  return alt ? [row, { ...about, id: `${id}:alt`, title: alt.label, explanation: title, action: alt }] : [row];
}

/** The line that a key moves the focus to, among those that can be pressed; `index` is -1 while none has the focus. */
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
