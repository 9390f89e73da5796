import type { ElementRef } from '@angular/core';
import {
  ChangeDetectionStrategy,
  Component,
  afterRenderEffect,
  computed,
  input,
  signal,
  viewChild,
} from '@angular/core';
import type { FileRunState, FileRunStatus } from '@orvend/core-utils';
import { IconComponent, SpinnerComponent } from '@orvend/shared-ui';
import {
  FaToSvgIconPipe,
  faChevronDown,
  faChevronUp,
  faCircleCheckOutline,
  faCircleExclamationOutline,
  faCircleMinusOutline,
  faCircleXmarkOutline,
  faClockOutline,
} from '@orvend/shared-utils';
import type { PagedList } from '@orvend/workflow-utils';
import { FileRows } from './file-rows';

/** In pixels; must equal the height of `li` in the style sheet. */
const ROW_HEIGHT = 28;
const LIST_HEIGHT = 200;
/** How many rows are drawn above and below those in sight. */
const SPARE_ROWS = 10;

const LOOKS: Readonly<Record<FileRunStatus, { tone: string; detail: (file: FileRunState) => string }>> = {
  pending: { tone: 'neutral', detail: () => 'Waiting' },
  processing: { tone: 'info', detail: ({ currentStep }) => currentStep || 'Processing' },
  succeeded: { tone: 'success', detail: () => 'Done' },
  failed: { tone: 'error', detail: ({ error }) => error || 'Failed' },
  skipped: { tone: 'warning', detail: ({ skipReason }) => skipReason || 'Skipped — no output produced' },
  excluded: { tone: 'neutral', detail: () => 'Excluded in review — no output produced' },
};

const ICONS: Readonly<Partial<Record<FileRunStatus, typeof faClockOutline>>> = {
  pending: faClockOutline,
  succeeded: faCircleCheckOutline,
  failed: faCircleXmarkOutline,
  skipped: faCircleExclamationOutline,
  excluded: faCircleMinusOutline,
};

/** What happens to each file of a live run. However many there are, only those in sight are drawn. */
@Component({
  selector: 'orvend-file-progress-panel',
  templateUrl: './file-progress-panel.component.html',
  styleUrl: './file-progress-panel.component.scss',
  imports: [FaToSvgIconPipe, IconComponent, SpinnerComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class FileProgressPanelComponent {
  readonly fileStates = input.required<PagedList<FileRunState>>();

  protected readonly icons = { up: faChevronUp, down: faChevronDown };
  protected readonly expanded = signal(true);

  private readonly files = computed(() => new FileRows(this.fileStates()));
  protected readonly total = computed(() => this.files().total);
  protected readonly completed = computed(() => this.files().count('succeeded', 'failed', 'skipped', 'excluded'));
  protected readonly problems = computed(() =>
    [
      { word: 'failed', tone: 'error', count: this.files().count('failed') },
      { word: 'skipped', tone: 'warning', count: this.files().count('skipped') },
      { word: 'excluded', tone: 'warning', count: this.files().count('excluded') },
    ].filter(({ count }) => count > 0),
  );

  private readonly list = viewChild<ElementRef<HTMLElement>>('list');
  /** Until somebody scrolls, the list goes on with the run. */
  private readonly follows = signal(true);
  /** Where the list has scrolled itself to. */
  private ownPlace = 0;

  private readonly topRow = signal(0);
  private readonly start = computed(() => Math.max(0, this.topRow() - SPARE_ROWS));
  private readonly end = computed(() =>
    Math.min(this.total(), this.topRow() + Math.ceil(LIST_HEIGHT / ROW_HEIGHT) + SPARE_ROWS),
  );
  protected readonly rows = computed(() =>
    this.files()
      .slice(this.start(), this.end())
      .map((file, i) => ({
        place: this.start() + i,
        name: file.fileName,
        icon: ICONS[file.status],
        tone: LOOKS[file.status].tone,
        detail: LOOKS[file.status].detail(file),
      })),
  );
  /** The list's padding in place of the rows that aren't drawn, so that the scroll bar fits the whole list. */
  protected readonly room = computed(
    () => `${this.start() * ROW_HEIGHT}px ${(this.total() - this.end()) * ROW_HEIGHT}px`,
  );

  constructor() {
    afterRenderEffect(() => {
      const list = this.list()?.nativeElement;
      const unfinished = this.files().find('pending', 'processing');
      if (!list || unfinished < 0 || !this.follows()) return;
      list.scrollTop = unfinished * ROW_HEIGHT;
      this.ownPlace = list.scrollTop;
    });
  }

  protected onToggle(): void {
    this.expanded.update((expanded) => !expanded);
    this.topRow.set(0);
    this.follows.set(true);
  }

  protected onScroll(list: HTMLElement): void {
    if (list.scrollTop !== this.ownPlace) this.follows.set(false);
    this.topRow.set(Math.floor(list.scrollTop / ROW_HEIGHT));
  }
}
