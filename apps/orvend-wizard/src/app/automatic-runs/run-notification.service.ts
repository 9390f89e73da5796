import { DestroyRef, Injectable, inject } from '@angular/core';
import { Router } from '@angular/router';
import { BridgeService } from '@orvend/bridge-data-access';
import type { RunFinishedNotice } from '@orvend/bridge-data-access';
import { ConnectivityStore } from '@orvend/core-data-access';
import type { RunHistoryEntry } from '@orvend/core-utils';
import { countRunDocuments, leadingRunFailureGroup, pathSegments } from '@orvend/core-utils';
import { WorkflowManagerService } from '@orvend/shared-utils';
import { LostConnectionService } from './lost-connection.service';

const OFFLINE_REASON_LINE = "Couldn't reach Ostrel.";

/** Has the system tell of every automatic run that has ended; the main process decides whether it really does. */
@Injectable({ providedIn: 'root' })
export class RunNotificationService {
  private readonly lostConnections = inject(LostConnectionService);
  private readonly bridge = inject(BridgeService);
  private readonly connectivity = inject(ConnectivityStore);
  private readonly workflows = inject(WorkflowManagerService);
  private readonly router = inject(Router);
  private readonly destroyRef = inject(DestroyRef);

  start(): void {
    this.destroyRef.onDestroy(this.lostConnections.onRunSettled((entry) => this.announce(entry)));
    this.destroyRef.onDestroy(
      this.bridge.on('run:open', (runId) => {
        if (runId) void this.router.navigate(['/history', runId]);
      }),
    );
  }

  private announce(entry: RunHistoryEntry): void {
    // Whoever started a run by hand sees it end.
    if (entry.trigger !== 'watch' || entry.attempt) return;
    const { saved, failed } = countRunDocuments(entry);
    const notice: RunFinishedNotice = {
      runId: entry.id,
      workflowName: entry.workflowName,
      total: entry.filesProcessed,
      succeeded: saved,
      failed,
      outputFolderName: pathSegments(entry.destFolder).at(-1) ?? '',
      ...(saved === 0 && { reasonLine: this.reasonLine(entry) }),
      visible: this.isShowing(entry),
    };
    this.bridge.invoke('notification:run-finished', notice).catch(() => {
      // The run is in History, with or without a notice.
    });
  }

  /** Why nothing was saved. The connection comes first: it accounts for all files together. */
  private reasonLine(entry: RunHistoryEntry): string {
    // A run of one file has lost no more than one request, too few to call the window "offline".
    if (this.connectivity.strikes() > 0) return OFFLINE_REASON_LINE;
    const title = leadingRunFailureGroup(entry.fileResults, entry)?.title ?? '';
    return title === '' || title.endsWith('.') ? title : `${title}.`;
  }

  /** Only the builder shows a run as it ends. */
  private isShowing({ workflowId }: RunHistoryEntry): boolean {
    return this.router.url.startsWith('/build') && this.workflows.isActive() && this.workflows.id() === workflowId;
  }
}
