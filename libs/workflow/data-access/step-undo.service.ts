import { Injectable, inject, signal } from '@angular/core';
import type { OpenedStep } from '@orvend/workflow-utils';
import { WorkflowStore } from './workflow-store';

export interface StepUndoEntry {
  readonly id: string;
  /** What was changed, in the words of its toast or card. */
  readonly label: string;
  readonly before: readonly OpenedStep[];
  readonly after: readonly OpenedStep[];
}

/** "stale": the steps have changed since; "unknown": no such change is held any more. */
export type StepUndoResult = 'undone' | 'stale' | 'unknown';

/**
 * Takes back the last change of the builder's steps, as long as the builder shows exactly what it led to. Whether it
 * does is told by the list itself: the store makes a new one for every change of the steps and for nothing else.
 */
@Injectable({ providedIn: 'root' })
export class StepUndoService {
  private readonly store = inject(WorkflowStore);
  private readonly last = signal<StepUndoEntry | undefined>(undefined);
  private readonly undoHandlers = new Set<() => void>();

  /** Nothing when nothing was changed; the change before it can then still be undone. */
  record(label: string, before: readonly OpenedStep[], after: readonly OpenedStep[]): StepUndoEntry | undefined {
    if (after === before) return undefined;
    const entry = { id: crypto.randomUUID(), label, before, after };
    this.last.set(entry);
    return entry;
  }

  canUndo(id: string): boolean {
    const entry = this.last();
    return entry?.id === id && entry.after === this.store.builder.steps();
  }

  undo(id: string): StepUndoResult {
    const entry = this.last();
    if (entry?.id !== id) return 'unknown';
    if (!this.canUndo(id)) return 'stale';
    this.store.replaceSteps(entry.before, 'edit');
    this.clear();
    for (const handler of this.undoHandlers) handler();
    return 'undone';
  }

  /** Called after every undo, wherever it was pressed. Returns what removes the handler. */
  onUndo(handler: () => void): () => void {
    this.undoHandlers.add(handler);
    return () => this.undoHandlers.delete(handler);
  }

  clear(): void {
    this.last.set(undefined);
  }
}
