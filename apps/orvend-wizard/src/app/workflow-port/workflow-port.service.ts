import { Injectable, inject } from '@angular/core';
import { MatDialog, MatDialogConfig } from '@angular/material/dialog';
import { Router } from '@angular/router';
import { BridgeService, DialogService } from '@orvend/bridge-data-access';
import { NotificationStore } from '@orvend/core-data-access';
import { exportFailedMessage, getBlockByMethod, getFileName, fileNameOf } from '@orvend/core-utils';
import { WorkflowManagerService } from '@orvend/shared-utils';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import { StructureReports } from '@orvend/workflow-data-access';
import type { WorkflowPortDialogConfig } from '@orvend/workflow-ui';
import { fromPersistedSteps, importRenameNotice, passwordStepNames, serializeWorkflow } from '@orvend/workflow-utils';
import type { WorkflowFilePreview, WorkflowImportError } from '@orvend/workflow-utils';
import { firstValueFrom } from 'rxjs';
import { previewFile, previewText } from './preview-file';

/** Loaded when needed: the dialogs bring the whole builder along, which the first page doesn't need. */
const workflowWindows = () => import('@orvend/workflow-ui');

const WORKFLOW_FILTERS = [{ name: 'Workflow files', extensions: ['json'] }];
/** Characters that one system or another doesn't allow in a file name. */
// eslint-disable-next-line no-control-regex
const UNSAFE_FILE_NAME_CHARS = /[\\/:*?"<>|\u0000-\u001f]/g;
/** The detail may quote a name from the file, which may be as long as the file. */
const MAX_LOGGED_DETAIL = 300;

/** Writes workflows to files and adds those of files. Neither way ever fails: every problem is told. */
@Injectable({ providedIn: 'root' })
export class WorkflowPortService {
  private readonly bridge = inject(BridgeService);
  private readonly pickers = inject(DialogService);
  private readonly windows = inject(MatDialog);
  private readonly workflows = inject(WorkflowManagerService);
  private readonly notifications = inject(NotificationStore);
  private readonly structures = inject(StructureReports);
  private readonly router = inject(Router);

  /** `failureToast` is the toast about the failed attempt that this one repeats. */
  async exportWorkflow(entry: SavedWorkflowEntry, failureToast?: string): Promise<void> {
    // Much may have been saved since the attempt that is repeated.
    const { name, document } = this.workflows.savedWorkflows().find(({ id }) => id === entry.id) ?? entry;
    if (!document) {
      this.notifications.notify('warning', 'This workflow has no saved content to export.');
      return;
    }
    const content = serializeWorkflow(document);
    const preview = previewText(content);
    if (!preview.ok && preview.error.problem === 'not-a-workflow') {
      // Somebody may want to keep the file in place of the workflow.
      this.notifications.notify('warning', `“${name}” is too large for a file: nobody could import it again.`);
      return;
    }
    const { isWorkflowExportAccepted } = await workflowWindows();
    const answer = await this.ask({ mode: 'export', fileName: workflowFileName(name) }, '.port-file-name');
    if (!isWorkflowExportAccepted(answer)) return;
    try {
      const defaultPath = workflowFileName(answer.fileName);
      const filePath = await this.pickers.saveFile({ defaultPath, filters: WORKFLOW_FILTERS });
      if (!filePath) return;
      await this.bridge.invoke('file:write-text', { filePath, content });
    } catch (error) {
      const toast: string = this.notifications.notify('error', exportFailedMessage(name, error), {
        action: { label: 'Try again', run: () => void this.exportWorkflow(entry, toast) },
      });
      return;
    }
    if (failureToast !== undefined) this.notifications.dismiss(failureToast);
    this.notifications.notify('success', 'Exported workflow');
  }

  async importWorkflow(): Promise<void> {
    let wantsAnother = true;
    while (wantsAnother) {
      const paths = await this.pickWorkflowFiles();
      const [path] = paths;
      if (path === undefined) return;
      const result = await previewFile(this.bridge, path);
      if (result.ok) {
        await this.offerImport(getFileName(path), result.preview, paths.length > 1);
        return;
      }
      wantsAnother = await this.showRefusal(getFileName(path), result.error);
    }
  }

  private async pickWorkflowFiles(): Promise<readonly string[]> {
    try {
      return await this.pickers.openFiles(WORKFLOW_FILTERS);
    } catch {
      // Without a picker nothing is picked; the main process has logged why.
      return [];
    }
  }

  /** Whether the person wants to choose another file. */
  private async showRefusal(fileName: string, { problem, message, detail }: WorkflowImportError): Promise<boolean> {
    if (detail !== undefined) {
      const data = detail.slice(0, MAX_LOGGED_DETAIL);
      this.bridge.invoke('log:line', { level: 'warn', message: `Import rejected: ${problem}`, data }).catch(() => {
        // The person is told either way.
      });
    }
    return (await this.ask({ mode: 'import', fileName, error: message })) === 'choose-another';
  }

  private async offerImport(fileName: string, { document, steps }: WorkflowFilePreview, hasMore: boolean) {
    const isTaken = this.workflows.savedWorkflows().some(({ name }) => name === document.name);
    const name = isTaken ? `${document.name} (imported)` : document.name;
    const renameNotice = importRenameNotice(name, document.name);
    const answer = await this.ask({ mode: 'import', fileName, workflowName: document.name, steps, renameNotice });
    if (answer !== true) return;

    const { workflowId } = this.workflows.createFromTemplate({ ...document, name });
    this.structures.report(workflowId, fromPersistedSteps(document.steps, getBlockByMethod));
    void this.router.navigate(['/build']);
    this.notifications.notify('success', `Imported "${name}"`);
    const protectedSteps = passwordStepNames(steps);
    if (protectedSteps) {
      const message = `${protectedSteps} needs its password — passwords aren't saved in workflow files.`;
      this.notifications.notify('warning', message);
    }
    if (hasMore) {
      const message = 'Workflows are imported one file at a time — import the others again.';
      this.notifications.notify('warning', message);
    }
  }

  private async ask(config: WorkflowPortDialogConfig, firstFocus = '.button.primary'): Promise<unknown> {
    const { WorkflowPortDialogComponent } = await workflowWindows();
    const window = this.windows.open(
      WorkflowPortDialogComponent,
      Object.assign(new MatDialogConfig<never>(), { width: '460px', maxWidth: '92vw', autoFocus: firstFocus }),
    );
    window.componentInstance.init(config);
    return firstValueFrom(window.afterClosed());
  }
}

/** A name that every system takes. */
function workflowFileName(name: string): string {
  const safe = name
    .replace(/\.json$/i, '')
    .replace(UNSAFE_FILE_NAME_CHARS, '')
    .trim();
  return fileNameOf(safe || 'workflow', '.json');
}
