import { Injectable, inject } from '@angular/core';
import { Router } from '@angular/router';
import { AnalyticsService } from '@orvend/bridge-data-access';
import { AnalyticsEventName } from '@orvend/core-utils';
import { SettingsStore } from '@orvend/settings-data-access';
import { WorkflowManagerService } from '@orvend/shared-utils';

interface FirstWishes {
  /** Replaces the default documents folder. */
  readonly sourceFolder?: string;
  /** The first message to the assistant. */
  readonly prompt?: string;
}

/** Begins a workflow without steps in the person's default folders, and shows it in the builder. */
@Injectable({ providedIn: 'root' })
export class BlankStartService {
  private readonly workflows = inject(WorkflowManagerService);
  private readonly settings = inject(SettingsStore).settings;
  private readonly analytics = inject(AnalyticsService);
  private readonly router = inject(Router);

  start({ sourceFolder = this.settings().sourceFolder, prompt }: FirstWishes = {}): void {
    const folders = { sourceFolder, destFolder: this.settings().destFolder };
    const { workflowId, librarySizeAfter, inheritedFolders } = this.workflows.createBlank(folders);
    // Set after `createBlank`, which clears it.
    if (prompt) this.workflows.pendingAssistantPrompt.set(prompt);
    this.analytics.track(AnalyticsEventName.WorkflowCreated, {
      workflow_id: workflowId,
      library_size_after: librarySizeAfter,
      inherited_folders: inheritedFolders,
    });
    void this.router.navigate(['/build']);
  }
}
