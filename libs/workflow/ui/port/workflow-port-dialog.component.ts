import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { MatDialogActions, MatDialogClose, MatDialogContent, MatDialogRef } from '@angular/material/dialog';
import { DialogHeaderComponent, IconComponent } from '@orvend/shared-ui';
import {
  FaToSvgIconPipe,
  faCircleExclamationOutline,
  faFileLinesOutline,
  faFileXmarkOutline,
  faTriangleExclamationOutline,
} from '@orvend/shared-utils';
import { passwordStepNames } from '@orvend/workflow-utils';
import type { WorkflowPreviewStep } from '@orvend/workflow-utils';

export interface WorkflowPortDialogConfig {
  readonly mode: 'import' | 'export';
  /** The name of the chosen file, or the proposed name of an export. */
  readonly fileName: string;
  /** The workflow's name in the chosen file. */
  readonly workflowName?: string;
  readonly steps?: readonly WorkflowPreviewStep[];
  /** Why the file can't be imported; shown in place of what is in it. */
  readonly error?: string;
  readonly renameNotice?: string;
}

/** `true` imports the file. */
export type WorkflowImportAnswer = true | 'choose-another';

export interface WorkflowExportAccepted {
  readonly fileName: string;
}

export function isWorkflowExportAccepted(answer: unknown): answer is WorkflowExportAccepted {
  return typeof answer === 'object' && answer !== null && 'fileName' in answer;
}

/** Asks for the name of an export, or shows what is in a file before it is imported. */
@Component({
  selector: 'orvend-workflow-port-dialog',
  templateUrl: './workflow-port-dialog.component.html',
  styleUrl: './workflow-port-dialog.component.scss',
  imports: [DialogHeaderComponent, FaToSvgIconPipe, IconComponent, MatDialogActions, MatDialogClose, MatDialogContent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class WorkflowPortDialogComponent {
  private readonly dialog =
    inject<MatDialogRef<WorkflowPortDialogComponent, WorkflowImportAnswer | WorkflowExportAccepted>>(MatDialogRef);

  protected readonly icons = {
    file: faFileLinesOutline,
    refused: faFileXmarkOutline,
    error: faCircleExclamationOutline,
    warning: faTriangleExclamationOutline,
  };

  protected readonly config = signal<WorkflowPortDialogConfig>({ mode: 'import', fileName: '' });
  protected readonly typedName = signal('');

  protected readonly stepSummary = computed(() => {
    const names = this.config().steps?.map(({ name }) => name) ?? [];
    return `${names.length} ${names.length === 1 ? 'step' : 'steps'}: ${names.join(', ')}`;
  });

  protected readonly opensAs = computed(() => {
    const { fileName, workflowName } = this.config();
    return workflowName === fileName.replace(/\.json$/i, '') ? undefined : workflowName;
  });

  protected readonly notes = computed(() => {
    const { renameNotice, steps = [] } = this.config();
    const names = passwordStepNames(steps);
    const passwordNote = names && `${names} will ask for its password — passwords aren't saved in workflow files.`;
    return [renameNotice, passwordNote].filter(Boolean);
  });

  init(config: WorkflowPortDialogConfig): void {
    this.config.set(config);
    this.typedName.set(config.fileName);
  }

  protected answer(answer: WorkflowImportAnswer): void {
    this.dialog.close(answer);
  }

  protected onKeyDown(event: KeyboardEvent): void {
    // While an input method composes a word, Enter belongs to it.
    if (event.key !== 'Enter' || event.isComposing) return;
    // Without animations the dialog is gone at once, and the key would press what has the focus then.
    event.preventDefault();
    this.export();
  }

  protected export(): void {
    const fileName = this.typedName().trim();
    if (fileName) this.dialog.close({ fileName });
  }
}
