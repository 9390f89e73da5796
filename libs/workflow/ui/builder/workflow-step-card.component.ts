import { ChangeDetectionStrategy, Component, ElementRef, computed, inject, input, output } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import type { StepRunState, WorkflowIssue } from '@orvend/core-utils';
import { pausesForReview } from '@orvend/core-utils';
import { IconComponent, SpinnerComponent } from '@orvend/shared-ui';
import {
  FaToSvgIconPipe,
  faCircleCheckOutline,
  faCircleExclamationOutline,
  faCirclePauseOutline,
  faGripVertical,
  faPen,
  faTrashCan,
  faTriangleExclamationOutline,
  getBlockIcon,
} from '@orvend/shared-utils';
import type { OpenedStep } from '@orvend/workflow-utils';
import { stepName } from '@orvend/workflow-utils';
import type { StepCardFacts } from './step-card-view';
import { stepLine, stepStatus, stepTone } from './step-card-view';

export type StepDirection = 'up' | 'down';

const DIRECTIONS: Readonly<Record<string, StepDirection>> = { ArrowUp: 'up', ArrowDown: 'down' };

/** The card of one step. Projected content, such as a warning, stands below the step's row within the same border. */
@Component({
  selector: 'orvend-workflow-step-card',
  templateUrl: './workflow-step-card.component.html',
  styleUrl: './workflow-step-card.component.scss',
  host: {
    class: 'card',
    role: 'group',
    '[attr.aria-label]': 'label()',
    '[attr.aria-description]': 'line().text',
    '[attr.data-tone]': 'tone()',
    '[attr.tabindex]': 'tabIndex()',
    '[class.selected]': 'selected()',
    '[class.added]': 'highlighted()',
    '[class.paired]': 'inPair()',
    '(click)': 'clicked.emit()',
    '(keydown)': 'onKeyDown($event)',
  },
  imports: [FaToSvgIconPipe, IconComponent, MatTooltip, SpinnerComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class WorkflowStepCardComponent {
  readonly step = input.required<OpenedStep>();
  /** Counts from 0. */
  readonly index = input.required<number>();
  /** How many steps there are; 0 when nobody said. */
  readonly total = input(0);
  readonly runState = input<StepRunState>();
  readonly selected = input(false);
  /** Just added, without its settings window. */
  readonly highlighted = input(false);
  readonly inPair = input(false);
  /** Shown in place of the step's own summary. */
  readonly summary = input<string>();
  readonly issues = input<readonly WorkflowIssue[]>([]);
  /** How often the step runs, if it runs once per row of a data file. */
  readonly fanOutLabel = input<string>();
  /** 0 for the one card in the list that Tab reaches, together with its buttons. */
  readonly tabIndex = input(-1);
  /** True during a run, when nothing can be changed. */
  readonly readonly = input(false);

  readonly clicked = output();
  readonly edited = output();
  readonly removed = output();
  readonly reorder = output<StepDirection>();
  readonly navigate = output<StepDirection>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  protected readonly icons = {
    delete: faTrashCan,
    edit: faPen,
    grip: faGripVertical,
    pause: faCirclePauseOutline,
    success: faCircleCheckOutline,
    warning: faTriangleExclamationOutline,
    failed: faCircleExclamationOutline,
  };

  private readonly facts = computed((): StepCardFacts => ({
    step: this.step(),
    issues: this.issues(),
    runState: this.runState(),
    summary: this.summary(),
  }));
  protected readonly line = computed(() => stepLine(this.facts()));
  protected readonly status = computed(() => stepStatus(this.facts(), this.line()));
  protected readonly tone = computed(() => stepTone(this.facts()));

  protected readonly name = computed(() => stepName(this.step()));
  protected readonly label = computed(() => {
    const place = this.total() > 0 ? `${this.index() + 1} of ${this.total()}` : this.index() + 1;
    return `Step ${place}: ${this.name()}`;
  });
  protected readonly icon = computed(() => {
    const { block } = this.step();
    return getBlockIcon(block?.id ?? '', block?.toolCategory);
  });
  protected readonly pauses = computed(() => pausesForReview(this.step()));
  protected readonly isRunning = computed(() => this.runState()?.status === 'running');
  /** In percent; undefined while the step reports no progress. */
  protected readonly progress = computed(() => {
    const share = this.runState()?.progress;
    return share === undefined ? undefined : Math.round(Math.min(1, Math.max(0, share)) * 100);
  });

  focus(): void {
    this.element.focus();
    // The card may have moved out of sight together with the focus.
    this.show();
  }

  show(): void {
    this.element.scrollIntoView({ block: 'nearest' });
  }

  protected onButton(event: MouseEvent, pressed: 'edited' | 'removed'): void {
    event.stopPropagation();
    // The second half of a double click on "Delete" isn't meant for the step that has moved up.
    if (pressed === 'edited' || event.detail < 2) this[pressed].emit();
  }

  protected onKeyDown(event: KeyboardEvent): void {
    const direction = DIRECTIONS[event.key];
    if (!direction || this.index() === (direction === 'up' ? 0 : this.total() - 1)) return;
    const isMove = event.altKey || event.ctrlKey || event.metaKey;
    if (isMove && this.readonly()) return;
    event.preventDefault();
    (isMove ? this.reorder : this.navigate).emit(direction);
  }
}
