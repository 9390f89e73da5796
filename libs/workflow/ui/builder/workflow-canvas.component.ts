import {
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  afterRenderEffect,
  computed,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  viewChild,
  viewChildren,
} from '@angular/core';
import type { FileRunState, RunFixAction, RunSummary, StepRunState, WorkflowIssue } from '@orvend/core-utils';
import { AppBannerComponent, IconComponent, PageComponent, SectionComponent } from '@orvend/shared-ui';
import type { WorkflowMode } from '@orvend/shared-utils';
import { FaToSvgIconPipe, faPlus } from '@orvend/shared-utils';
import type {
  OpenedStep,
  PagedList,
  RunBannerView,
  RunCheckWorkflow,
  RunProgressState,
  StepFixCallout,
} from '@orvend/workflow-utils';
import { INITIAL_RUN_STATE, describeDocumentsFolder, describeResultsFolder } from '@orvend/workflow-utils';
import { bannerView } from './banner-view';
import { FolderCardComponent } from './folder-card.component';
import type { LaneCard, LaneItem, StepsReordered } from './lane-items';
import { fanOutLabels, laneItems, moveItem } from './lane-items';
import type { BlockDropped } from './library-drop.directive';
import { LibraryDropDirective } from './library-drop.directive';
import { LiveRunComponent } from './live-run.component';
import { RunModeCardComponent } from './run-mode-card.component';
import { SortableLaneDirective } from './sortable-lane.directive';
import { StepFixComponent } from './step-fix.component';
import type { StepDirection } from './workflow-step-card.component';
import { WorkflowStepCardComponent } from './workflow-step-card.component';

const NO_ISSUES: readonly WorkflowIssue[] = [];
/** Half of what a window shows, and few enough to be drawn between two frames. */
const ITEMS_AT_ONCE = 4;

/** Shows one workflow from top to bottom: documents folder, steps, results folder. It scrolls below the header. */
@Component({
  selector: 'orvend-workflow-canvas',
  templateUrl: './workflow-canvas.component.html',
  styleUrl: './workflow-canvas.component.scss',
  imports: [
    AppBannerComponent,
    FaToSvgIconPipe,
    FolderCardComponent,
    IconComponent,
    LibraryDropDirective,
    LiveRunComponent,
    PageComponent,
    RunModeCardComponent,
    SectionComponent,
    SortableLaneDirective,
    StepFixComponent,
    WorkflowStepCardComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class WorkflowCanvasComponent {
  readonly steps = input<readonly OpenedStep[]>([]);
  /** Problems found before running, by the step's index. */
  readonly issues = input<ReadonlyMap<number, readonly WorkflowIssue[]>>(new Map());
  /** What to say about steps in the wrong place, by the step's index. */
  readonly stepFixCallouts = input<ReadonlyMap<number, StepFixCallout>>(new Map());
  readonly selectedIndex = input(-1);
  readonly sourceFolder = input('');
  readonly destFolder = input('');
  /** Null or absent until the folder was looked at, like `destExists` and `destReadable`. */
  readonly sourceScan = input<RunCheckWorkflow['sourceScan']>();
  readonly destExists = input<boolean | null>();
  readonly destReadable = input<boolean | null>();
  readonly stepRunStates = input<readonly StepRunState[]>([]);
  readonly runSummary = input<RunSummary | null>();
  readonly runProgress = input<RunProgressState | null>();
  readonly fileStates = input<PagedList<FileRunState>>(INITIAL_RUN_STATE.fileStates);
  /** The library is open. */
  readonly toolPanelOpen = input(false);
  /** How many placeholders to show for steps that the assistant is about to add. */
  readonly pendingStepCount = input(0);
  /** The step that was just added without its settings window. */
  readonly highlightedStepId = input<string | null>();
  /** A step that has to be in sight, wherever the page is scrolled to. */
  readonly shownStepId = input<string | null>();
  /** True during a run, when nothing can be changed. */
  readonly readonly = input(false);
  /** Rows of the data file; 0 without one. */
  readonly fanOutRowCount = input(0);
  readonly runMode = input<WorkflowMode>('manual');
  readonly watchEnabled = input(false);
  /** Watching is on, and held back by the execution mode. */
  readonly watchPaused = input(false);
  readonly runBanner = input<RunBannerView | null>();
  /** What the last run saved, such as "30 files saved". */
  readonly savedNote = input('');

  readonly stepSelected = output<number>();
  readonly stepFix = output<RunFixAction>();
  readonly stepRemoved = output<number>();
  readonly stepsReordered = output<StepsReordered>();
  readonly blockDropped = output<BlockDropped>();
  /** The place for a new step, from 0. */
  readonly insertAt = output<number>();
  readonly addFirstStep = output();
  readonly describeToAssistant = output();
  readonly sourceFolderBrowse = output();
  readonly destFolderBrowse = output();
  readonly openSourceFolder = output();
  readonly openOutputFolder = output();
  readonly dismissSummary = output();
  readonly runModeChanged = output<WorkflowMode>();
  /** What the run of the banner has saved: a folder or one file. */
  readonly openResults = output();
  readonly seeDetails = output();
  readonly bannerFix = output<RunFixAction>();
  readonly orvendAccepted = output();
  readonly orvendDismissed = output();

  protected readonly plusIcon = faPlus;
  protected readonly noIssues = NO_ISSUES;

  protected readonly banner = computed(() => {
    const run = this.runBanner();
    return run && bannerView(run);
  });
  protected readonly documents = computed(() =>
    describeDocumentsFolder(this.sourceFolder(), this.sourceScan() ?? undefined, this.runMode() === 'auto'),
  );
  protected readonly results = computed(() =>
    describeResultsFolder(this.destFolder(), this.destExists() ?? undefined, this.destReadable() ?? undefined),
  );

  protected readonly items = computed(() => laneItems(this.steps()));
  /** How many items are drawn: the first few at once, the rest bit by bit, so that a long workflow opens fast. */
  private readonly drawnCount = linkedSignal<readonly LaneItem[], number>({
    source: this.items,
    computation: (items, before) => {
      const known = new Set(before?.source.map(({ step }) => step.id));
      return before && items.some(({ step }) => known.has(step.id)) ? before.value : ITEMS_AT_ONCE;
    },
  });
  protected readonly drawnItems = computed(() => this.items().slice(0, this.drawnCount()));
  protected readonly fanOut = computed(() => fanOutLabels(this.steps(), this.fanOutRowCount()));
  protected readonly awaited = computed(() => Array.from({ length: this.pendingStepCount() }, (_, i) => i));
  protected readonly announcement = signal('');

  /** Index of the card that Tab leads to; `tabStop` corrects it when there are fewer steps. */
  private readonly focusedIndex = signal(0);
  protected readonly tabStop = computed(() => (this.focusedIndex() < this.steps().length ? this.focusedIndex() : 0));
  private readonly cards = viewChildren(WorkflowStepCardComponent);
  private readonly addStep = viewChild.required<ElementRef<HTMLElement>>('addStep');
  private readonly bannerElement = viewChild<AppBannerComponent, ElementRef<HTMLElement>>(AppBannerComponent, {
    read: ElementRef,
  });
  private readonly injector = inject(Injector);
  private lastShownId: string | undefined;
  /** The step whose card gets the focus once it is drawn in its place. */
  private readonly pendingFocus = signal<string | undefined>(undefined);
  /** Id of the step that is being removed; its neighbour gets the focus afterwards, or else the button for a new one. */
  private readonly removing = signal<string | undefined>(undefined);

  protected readonly isRunning = computed(() => this.runSummary()?.phase === 'running');

  constructor() {
    afterRenderEffect((onCleanup) => {
      if (this.drawnCount() >= this.items().length) return;
      const timer = setTimeout(() => this.drawnCount.update((count) => count + ITEMS_AT_ONCE));
      onCleanup(() => clearTimeout(timer));
    });
    // The banner comes into view when a run ends, and when it offers to save the rest in another results folder.
    afterRenderEffect(() => {
      this.destFolder();
      if (!this.isRunning()) this.bannerElement()?.nativeElement.scrollIntoView({ block: 'nearest' });
    });
    afterRenderEffect(() => {
      const id = this.shownStepId() ?? undefined;
      const card = this.cards().find((candidate) => candidate.step().id === id);
      // Once only: afterwards the person may scroll away from it.
      if (id === this.lastShownId || (id && !card)) return;
      this.lastShownId = id;
      card?.show();
    });
    afterRenderEffect(() => {
      const id = this.pendingFocus();
      const card = id && this.cards().find((candidate) => candidate.step().id === id);
      if (!card) return;
      this.pendingFocus.set(undefined);
      this.focusedIndex.set(card.index());
      card.focus();
    });
    afterRenderEffect(() => {
      const id = this.removing();
      if (!id || this.steps().some((step) => step.id === id)) return;
      this.removing.set(undefined);
      this.focusedIndex.update((index) => Math.max(0, Math.min(index, this.steps().length - 1)));
      if (document.activeElement !== document.body) return;
      (this.cards()[this.tabStop()] ?? this.addStep().nativeElement).focus();
    });
  }

  protected onStep(index: number): void {
    this.focusedIndex.set(index);
    this.stepSelected.emit(index);
  }

  protected onRemove(index: number): void {
    this.focusedIndex.set(index);
    this.removing.set(this.steps()[index]?.id);
    this.stepRemoved.emit(index);
  }

  protected onReorder(index: number, direction: StepDirection): void {
    if (this.readonly()) return;
    const items = this.items();
    const from = items.findIndex((item) => index >= item.index && index < item.index + item.size);
    this.commitMove(from, direction === 'up' ? from - 1 : from + 1);
  }

  /** `from` and `to` count items, in which a pair of steps is one. */
  protected commitMove(from: number, to: number): void {
    const items = this.items();
    const moved = moveItem(items, from, to);
    if (!moved) return;
    this.focus(moved.move.toIndex, items[from]?.step);
    this.announcement.set(moved.announcement);
    this.stepsReordered.emit(moved.move);
  }

  /** The pressed button disappears with the problem, so the step's card gets the focus, wherever it stands then. */
  protected onStepFix({ step, index }: LaneCard, fix: RunFixAction): void {
    this.focus(index, step);
    this.stepFix.emit(fix);
  }

  protected onAddStep(): void {
    const { length } = this.steps();
    if (length > 0) this.insertAt.emit(length);
    else this.addFirstStep.emit();
  }

  protected onNavigate(index: number, direction: StepDirection): void {
    const next = direction === 'up' ? index - 1 : index + 1;
    const step = this.steps()[next];
    this.focus(next, step);
    // Focuses a card that is already drawn at once, since the next key press may come before the next frame.
    this.cards()
      .find((card) => card.step() === step)
      ?.focus();
  }

  protected onBannerAction(id: string): void {
    const run = this.runBanner();
    if (!run) return;
    const { fix, secondary } = run;
    switch (id) {
      case 'fix':
        if (fix) this.bannerFix.emit(fix);
        break;
      case 'secondary':
        if (secondary?.kind === 'see-details') this.seeDetails.emit();
        else if (secondary) this.bannerFix.emit(secondary);
        break;
      case 'open':
        this.openResults.emit();
        break;
      case 'orvend-accept':
        this.orvendAccepted.emit();
        break;
      case 'orvend-dismiss':
        this.orvendDismissed.emit();
        afterNextRender(() => this.keepFocusInBanner(), { injector: this.injector });
    }
  }

  /** The button that dismissed the offer is gone, so the banner's first button gets the focus. */
  private keepFocusInBanner(): void {
    if (document.activeElement !== document.body) return;
    this.bannerElement()?.nativeElement.querySelector('button')?.focus();
  }

  private focus(index: number, step: OpenedStep | undefined): void {
    if (!step) return;
    this.focusedIndex.set(index);
    this.pendingFocus.set(step.id);
  }
}
