import { ChangeDetectionStrategy, Component, inject, viewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Router } from '@angular/router';
import { KeyboardShortcutsService } from '@orvend/shared-utils';
import { WorkflowStore } from '@orvend/workflow-data-access';
import {
  MergeOrderReviewComponent,
  ReviewModalComponent,
  StepLibraryDialogComponent,
  StepSettingsDialogComponent,
  WorkflowCanvasComponent,
  WorkflowToolbarComponent,
} from '@orvend/workflow-ui';
import { AssistantAtWork } from './assistant-at-work';
import { DataFile } from './data-file';
import { FinishedRun } from './finished-run';
import { FixActions } from './fix-actions';
import { OpenWorkflow } from './open-workflow';
import { RecordedRuns } from './recorded-runs';
import { RunAnswers } from './run-answers';
import { RunBanner } from './run-banner';
import { RunControl } from './run-control';
import { RunMode } from './run-mode';
import { RunPreflight } from './run-preflight';
import { RunReadiness } from './run-readiness';
import { RunReviews } from './run-reviews';
import { StepAdding } from './step-adding';
import { StepEditing } from './step-editing';
import { WATERMARK_IMAGE_PARAMETER, WatermarkImage } from './watermark-image';
import { WorkflowFacts } from './workflow-facts';
import { WorkflowFolders } from './workflow-folders';
import { WorkflowMenu } from './workflow-menu';
import { WorkflowPersistence } from './workflow-persistence';

/** The page on which a workflow is built and run. It only connects its components with the services behind them. */
@Component({
  selector: 'orvend-build-page',
  templateUrl: './build-page.component.html',
  // The header and the canvas are laid out by the window's own column.
  styles: ':host { display: contents; }',
  host: { '(window:focus)': 'onWindowFocus()', '(window:beforeunload)': 'onWindowClose()' },
  imports: [
    MergeOrderReviewComponent,
    ReviewModalComponent,
    StepLibraryDialogComponent,
    StepSettingsDialogComponent,
    WorkflowCanvasComponent,
    WorkflowToolbarComponent,
  ],
  providers: [
    AssistantAtWork,
    DataFile,
    FinishedRun,
    FixActions,
    OpenWorkflow,
    RecordedRuns,
    RunAnswers,
    RunBanner,
    RunControl,
    RunMode,
    RunPreflight,
    RunReadiness,
    RunReviews,
    StepAdding,
    StepEditing,
    WatermarkImage,
    WorkflowFacts,
    WorkflowFolders,
    WorkflowMenu,
    WorkflowPersistence,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class BuildPageComponent {
  // Injected first, so that the opened workflow is loaded before other services act on it.
  protected readonly persistence = inject(WorkflowPersistence);
  protected readonly workflow = inject(OpenWorkflow);
  protected readonly facts = inject(WorkflowFacts);
  protected readonly editing = inject(StepEditing);
  protected readonly adding = inject(StepAdding);
  protected readonly folders = inject(WorkflowFolders);
  protected readonly mode = inject(RunMode);
  protected readonly readiness = inject(RunReadiness);
  protected readonly answers = inject(RunAnswers);
  protected readonly control = inject(RunControl);
  protected readonly reviews = inject(RunReviews);
  protected readonly banner = inject(RunBanner);
  protected readonly fixes = inject(FixActions);
  protected readonly menu = inject(WorkflowMenu);
  protected readonly assistant = inject(AssistantAtWork);
  protected readonly watermark = inject(WatermarkImage);
  protected readonly isValid = inject(WorkflowStore).isValid;
  private readonly dataFile = inject(DataFile);
  private readonly router = inject(Router);
  private readonly settingsWindow = viewChild(StepSettingsDialogComponent);

  constructor() {
    inject(KeyboardShortcutsService)
      .shortcuts.pipe(takeUntilDestroyed())
      .subscribe((action) => {
        if (action === 'deselect') this.workflow.selectedIndex.set(-1);
      });
  }

  protected onWorkflows(): void {
    void this.router.navigate(['/workflows']);
  }

  protected onAutomationAccepted(): void {
    this.banner.withdrawOffer();
    this.mode.set('auto');
  }

  /** The window stays open beside the picker, and may show another step by the time a file is picked. */
  protected async onFileAsked(parameterName: string): Promise<void> {
    const step = this.editing.opened();
    const window = this.settingsWindow();
    const path = await this.editing.pickFile(parameterName);
    // The picked file may be the one that couldn't be read before, and is readable only since it was picked.
    this.dataFile.retry();
    if (path === undefined || window !== this.settingsWindow() || step !== this.editing.opened()) return;
    window?.setValue(parameterName, path);
    if (parameterName === WATERMARK_IMAGE_PARAMETER) void this.watermark.show(path);
  }

  /** Folders and files may have changed in another application. */
  protected onWindowFocus(): void {
    void this.folders.look();
    this.answers.forgetSizes();
    this.dataFile.retry();
  }

  /** A name that is still being typed counts once its field loses the focus. */
  protected onWindowClose(): void {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    this.persistence.save();
  }
}
